#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace game {

/// What always stands over the map: the places to go to lie along the lower edge of a high window, and on the left of a
/// wide one.
class MainScreen final : public engine::View {
public:
    void OnEnabled() override { Fit(); }
    void OnFrame() override { Fit(); }

private:
    void Fit() {
        const engine::Vector2 size = Transform().Size();
        const bool isWide = size.x > size.y;
        if (isWide == isWide_) return;
        isWide_ = isWide;
        bar_->SetActive(!isWide);
        rail_->SetActive(isWide);
        top_->SetOffsets({isWide ? kRailWidth : 0, 0}, {});
    }

    static constexpr float kRailWidth = 118;
    engine::Ref<engine::SceneObject> bar_{this, "bar"}, rail_{this, "rail"};
    engine::Ref<engine::RectTransform> top_{this, "top"};
    bool isWide_ = false;
};
const engine::Registered<MainScreen> kMainScreen{"MainScreen"};

}  // namespace game
