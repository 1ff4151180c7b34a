#include "engine/ui/Registered.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/widgets/UiController.h"

namespace game {

/// What always stands over the map: the places to go to lie along the lower edge of a high window, and on the left of a
/// wide one. There the counters make way for a sheet on that side, and the goals stay beside it.
class MainScreen final : public engine::View {
public:
    void OnEnabled() override { Fit(); }
    void OnFrame() override { Fit(); }

private:
    void Fit() {
        const engine::Vector2 size = Transform().Size();
        const bool isWide = size.x > size.y;
        bar_->SetActive(!isWide && HasPlaces(*bar_));
        rail_->SetActive(isWide && HasPlaces(*rail_));
        goals_->SetActive(isWide || ViewModelContextExt::GetUiMode(*Contexts::sharedInstance().viewModel) ==
                                        GameUiMode_Mode::Normal);
        const float left = isWide ? std::max(kRailWidth, SheetOnTheLeft() * size.x) : 0;
        if (left == std::exchange(left_, left)) return;
        top_->SetOffsets({left, 0}, {});
        // Beside the counters, so that the column is not too high for the window, or below them.
        side_->SetAnchoredPosition({side_->AnchoredPosition().x, isWide ? -14.0f : -188.0f});
    }

    /// The tutorial hides them all.
    static bool HasPlaces(const engine::SceneObject& side) {
        const engine::SceneObject& places = *side.Child(0);
        for (int i = 0; i < places.ChildCount(); ++i)
            if (places.Child(i)->IsActiveSelf()) return true;
        return false;
    }

    /// The share of the screen that it takes.
    float SheetOnTheLeft() const {
        const auto* ui = Object().GetInParents<UiController>();
        const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
        const auto* sheet = view ? view->Object().Get<engine::SheetPlace>() : nullptr;
        return sheet ? sheet->FreePart().x : 0;
    }

    static constexpr float kRailWidth = 118;
    engine::Ref<engine::SceneObject> bar_{this, "bar"}, rail_{this, "rail"}, goals_{this, "goals"};
    engine::Ref<engine::RectTransform> top_{this, "top"}, side_{this, "side"};
    float left_ = 0;
};
const engine::Registered<MainScreen> kMainScreen{"MainScreen"};

}  // namespace game
