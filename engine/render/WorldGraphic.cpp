#include "engine/render/WorldGraphic.h"

#include <algorithm>
#include <tuple>

#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"

namespace engine {

/// All that are active, drawn in one call.
class WorldGraphics {
public:
    static WorldGraphics& Main() {
        static WorldGraphics graphics;
        return graphics;
    }
    void Add(WorldGraphic& graphic) { entries_.push_back({&graphic}); }
    void Remove(const WorldGraphic& graphic) {
        std::erase_if(entries_, [&](const Entry& entry) { return entry.graphic == &graphic; });
    }

private:
    struct Entry {
        WorldGraphic* graphic;
        float distance = 0;
    };

    void Paint(const Camera& camera) {
        for (auto& [graphic, distance] : entries_) distance = camera.WorldToViewport(graphic->Object().Position()).z;
        std::ranges::sort(entries_, {}, [](const Entry& entry) {
            return std::tuple(entry.graphic->sortingOrder_, -entry.distance, entry.graphic);
        });
        batch_.Clear();
        for (const Entry& entry : entries_) entry.graphic->AddTo(batch_, camera);
    }
    void Draw(const PassView& view) {
        Paint(*Camera::Main());
        Interface::Draw(batch_, view);
    }
    void LookForChanges() {
        if (const Camera* camera = Camera::Main()) Paint(*camera);
        const auto bytes = std::as_bytes(batch_.Vertices());
        if (std::ranges::equal(bytes, drawn_)) return;
        drawn_.assign(bytes.begin(), bytes.end());
        Renderer::Touch();
    }

    std::vector<Entry> entries_;
    PaintBatch batch_;
    std::vector<std::byte> drawn_;
    Subscription drawing_ = Renderer::Join(Pass::World, [this](const PassView& view) { Draw(view); });
    Subscription looking_ = Renderer::LooksForChanges().Subscribe([this] { LookForChanges(); });
};

void WorldGraphic::OnEnabled() { WorldGraphics::Main().Add(*this); }
void WorldGraphic::OnDisabled() { WorldGraphics::Main().Remove(*this); }

}  // namespace engine
