#include "engine/ui/Interface.h"

#include <algorithm>

#include "engine/device/Window.h"
#include "engine/paint/Atlas.h"
#include "engine/paint/PaintPass.h"
#include "engine/render/Light.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/MeshPicture.h"
#include "engine/render/Renderer.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr float kCoarsest = 0.05f;

/// What the picture of a tile shows: some have a form of their own for it.
const Mesh* MeshOfPicture(std::string_view name) {
    const Mesh* own = MeshLibrary::Find(std::string(name) + "Picture");
    return own ? own : MeshLibrary::Find(name);
}

/// What one pass of the renderer shows.
struct Layer {
    PaintBatch batch;
    Subscription drawing;

    explicit Layer(Pass when) {
        drawing = Renderer::Join(when, [this](const PassView& view) { Interface::Draw(batch, view); });
    }
};

struct State {
    Atlas atlas;
    PaintPass pass{atlas};
    Layer screen{Pass::Screen}, world{Pass::Map};
    std::vector<Canvas*> canvases;  // in drawing order
    Vector2 screenSize{720, 1280};
    Edges covered;
    bool sorted = true;
    Interface::TouchFilter touchFilter;
    int painted = 0;
    float detail = 1;  // of what is drawn into the atlas, in parts of the screen's pixels
    size_t crowd = 0;  // the vertices that were seen when the detail fell last

    State() {
        atlas.SetSource({
            .knows = [](std::string_view name) { return MeshLibrary::Find(name) != nullptr; },
            .draw = [](std::string_view name, int width,
                       int height) { return DrawMeshPicture(*MeshOfPicture(name), width, height); },
            .proportion = {5, 6},
        });
    }

    Layer& LayerOf(Canvas::Space space) { return space == Canvas::Space::Screen ? screen : world; }
};

/// Lives until the process ends, as the graphics context does.
State& Get() {
    static State& state = []() -> State& {
        if (!Input::Receiver()) Input::SetReceiver(&EventSystem::Main());
        return *new State;
    }();
    return state;
}

}  // namespace

void Interface::Enter(Canvas& canvas) {
    Get().canvases.push_back(&canvas);
    Sort();
}
void Interface::Leave(Canvas& canvas) {
    std::erase(Get().canvases, &canvas);
    Sort();
}
void Interface::Sort() { Get().sorted = false; }

void Interface::SetScreen(Vector2 pixels, Edges covered) {
    State& state = Get();
    if (pixels == state.screenSize && covered == state.covered) return;
    state.screenSize = pixels;
    state.covered = covered;
    state.detail = 1;
    for (Canvas* canvas : state.canvases) canvas->FitScreen(pixels);
}
Vector2 Interface::ScreenSize() { return Get().screenSize; }
Edges Interface::Covered() { return Get().covered; }

void Interface::Update() {
    State& state = Get();
    if (const Window& window = Window::Main(); window.Width() > 0) {
        SetScreen({static_cast<float>(window.Width()), static_cast<float>(window.Height())}, state.covered);
    }
    Layout::RebuildDirty();

    bool orderChanged = !std::exchange(state.sorted, true);
    if (orderChanged) {
        std::ranges::stable_sort(state.canvases, {}, [](const Canvas* canvas) { return canvas->SortingOrder(); });
    }
    bool changed = orderChanged;
    // A full atlas starts anew in the middle of painting; what was painted before is then painted again. When that does
    // not end, the atlas cannot hold all that is seen, and everything is drawn coarser until it can.
    int rounds = 0;
    const float detailBefore = state.detail;
    for (int generation = -1; generation != state.atlas.Generation() && state.detail > kCoarsest;) {
        if (++rounds > 3) state.detail *= 0.7f;
        generation = state.atlas.Generation();
        for (Canvas* canvas : state.canvases)
            if (canvas->IsOwnLayer()) changed |= canvas->Update(generation, state.detail);
    }
    if (!changed) return;
    Renderer::Touch();

    state.screen.batch.Clear();
    state.world.batch.Clear();
    for (const Canvas* canvas : state.canvases)
        if (canvas->IsOwnLayer()) state.LayerOf(canvas->WhereIsIt()).batch.Add(canvas->batch_);

    const size_t seen = state.screen.batch.Vertices().size() + state.world.batch.Vertices().size();
    if (state.detail < detailBefore) {
        state.crowd = seen;
    } else if (seen < state.crowd * 4 / 5) {
        state.detail = 1;  // the next frame finds out whether the atlas can hold it again
        state.crowd = 0;
    }
}

const PaintBatch& Interface::Batch(Canvas::Space space) { return Get().LayerOf(space).batch; }
Atlas& Interface::Atlas() { return Get().atlas; }
void Interface::Draw(const PaintBatch& batch, const PassView& view) {
    const Light& light = Light::Main();
    Get().pass.Draw(batch, view.toClip,
                    {view.focus, light.haze, light.hazeStart * view.sight, light.hazeEnd * view.sight});
}

CanvasPart* Interface::Hit(Vector2 pixel) {
    CanvasPart* const hit = TopmostAt(pixel);
    return Get().touchFilter ? Get().touchFilter(hit, pixel) : hit;
}

CanvasPart* Interface::TopmostAt(Vector2 pixel) {
    const auto& canvases = Get().canvases;
    for (const Canvas::Space space : {Canvas::Space::Screen, Canvas::Space::World})
        for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas) {
            if (!(*canvas)->IsOwnLayer() || (*canvas)->WhereIsIt() != space) continue;
            if (CanvasPart* hit = (*canvas)->Hit(pixel)) return hit;
        }
    return nullptr;
}

void Interface::SetTouchFilter(TouchFilter filter) { Get().touchFilter = std::move(filter); }

int Interface::PaintedCount() { return Get().painted; }
void Interface::CountPainted() { ++Get().painted; }

// Safe areas

void SafeArea::OnEnabled() { Fit(); }

void SafeArea::OnFrame() {
    const Canvas* canvas = Transform().FindCanvas();
    if (canvas && (canvas->Scale() != scale_ || !(Interface::Covered() == covered_))) Fit();
}

void SafeArea::Fit() {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas) return;
    scale_ = canvas->Scale();
    covered_ = Interface::Covered();
    Transform().SetAnchors({0, 0}, {1, 1});
    Transform().SetOffsets(Vector2{covered_.left, covered_.bottom} / scale_,
                           Vector2{-covered_.right, -covered_.top} / scale_);
}

const Registered<SafeArea> kSafeArea{"SafeArea"};

}  // namespace engine
