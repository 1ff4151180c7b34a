#include "engine/render/WorldGraphic.h"

#include <algorithm>
#include <tuple>

#include "engine/paint/Atlas.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"

namespace engine {

/// All that are active: one draw call for those in the world, one for the signs over it.
class WorldGraphics {
public:
    static WorldGraphics& Main() {
        static WorldGraphics graphics;
        return graphics;
    }
    void Add(WorldGraphic& graphic) {
        graphic.number_ = ++count_;
        entries_.push_back({&graphic});
    }
    void Remove(const WorldGraphic& graphic) {
        std::erase_if(entries_, [&](const Entry& entry) { return entry.graphic == &graphic; });
    }

private:
    struct Entry {
        WorldGraphic* graphic;
        float distance = 0;
    };

    /// What one pass of the renderer shows.
    struct Layer {
        PaintBatch batch, last;
        Subscription drawing;

        explicit Layer(Pass when) {
            drawing = Renderer::Join(when, [this](const PassView& view) { Interface::Draw(batch, view); });
        }
        void Begin() {
            std::swap(batch, last);
            batch.Clear();
        }
        bool HasChanged() const {
            return !std::ranges::equal(std::as_bytes(batch.Vertices()), std::as_bytes(last.Vertices()));
        }
    };

    void Prepare() {
        world_.Begin();
        signs_.Begin();
        if (const Camera* camera = Camera::Main()) {
            Sort(*camera);
            Paint(*camera);
        }
        if (world_.HasChanged() || signs_.HasChanged()) Renderer::Touch();
    }

    void Sort(const Camera& camera) {
        const Vector3 eye = camera.Object().Position(), ahead = camera.Object().Rotation() * Vector3{0, 0, 1};
        for (auto& [graphic, distance] : entries_) distance = Dot(graphic->Object().Position() - eye, ahead);
        std::ranges::sort(entries_, {}, [](const Entry& entry) {
            return std::tuple(entry.graphic->sortingOrder_, -entry.distance, entry.graphic->number_);
        });
    }

    /// A full atlas starts anew in the middle of painting; then all is painted once more.
    void Paint(const Camera& camera) {
        for (int rounds = 0, generation = -1; generation != atlas_.Generation() && rounds < 2; ++rounds) {
            generation = atlas_.Generation();
            world_.batch.Clear();
            signs_.batch.Clear();
            for (const Entry& entry : entries_)
                entry.graphic->AddTo(entry.graphic->sortingOrder_ > 0 ? signs_.batch : world_.batch, camera);
        }
    }

    std::vector<Entry> entries_;
    int64_t count_ = 0;                  // of all that ever appeared
    Atlas& atlas_ = Interface::Atlas();  // the interface joins the passes first, so signs stand over canvases
    Layer world_{Pass::World}, signs_{Pass::Map};
    Subscription preparing_ = Renderer::Prepares().Subscribe([this] { Prepare(); });
};

void WorldGraphic::OnEnabled() { WorldGraphics::Main().Add(*this); }
void WorldGraphic::OnDisabled() { WorldGraphics::Main().Remove(*this); }

}  // namespace engine
