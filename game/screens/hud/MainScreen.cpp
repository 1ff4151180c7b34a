#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/widgets/UiController.h"

namespace game {

/// What always stands over the map: the places to go to lie along the lower edge of a high window, and on the left of a
/// wide one. There the counters make way for a sheet, and the goals stay beside it.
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
        const engine::Rect free = isWide ? BesideTheSheet() : engine::Rect{0, 0, 1, 1};
        const bool keepsLeft = rail_->Child(0)->IsActiveSelf() || free.width * size.x > kRailWidth + kCounters;
        const float left = isWide ? std::max(keepsLeft ? kRailWidth : 0, free.x * size.x) : 0;
        const float right = (1 - free.x - free.width) * size.x;
        const float width = size.x - left - right, room = std::min(kCounters, width - 2 * kMargin);
        const GameUiMode_Mode mode = ViewModelContextExt::GetUiMode(*Contexts::sharedInstance().viewModel);
        const bool isNormal = mode == GameUiMode_Mode::Normal;
        // In other modes nothing is beside them. Where the player picks a tile, they would lie over some of them.
        const bool isPicking = mode == GameUiMode_Mode::TradeRouteSelect || mode == GameUiMode_Mode::VillageTileSwap;
        goals_->SetActive(isWide ? !isPicking && (!isNormal || width > kGoals + kSide) : isNormal);
        if (left == left_ && right == right_ && room == room_ && size.y == height_) return;
        left_ = left;
        right_ = right;
        room_ = room;
        height_ = size.y;
        gems_->SetActive(room > kRoomForGems);
        counters_->SetWidth(room);
        changes_->SetWidth(room);
        top_->SetOffsets({left, 0}, {-right, 0});
        // Beside the counters, so that the column is not too high for the window, or below them.
        const bool isBeside = isWide && width > kCounters + kSide;
        const float above = isBeside ? 14 : 188, below = isWide ? kMargin : kBarHeight + kMargin;
        side_->SetAnchoredPosition({side_->AnchoredPosition().x, -above});
        sideFitter_->SetMostHeight(std::max(0.0f, 1 - (above + below) / size.y));
    }

    /// The tutorial hides them all.
    static bool HasPlaces(const engine::SceneObject& side) {
        const engine::SceneObject& places = *side.Child(0);
        for (int i = 0; i < places.ChildCount(); ++i)
            if (places.Child(i)->IsActiveSelf()) return true;
        return false;
    }

    /// What it leaves of the screen, in shares of it. All, when the counters would have no room beside it.
    engine::Rect BesideTheSheet() const {
        constexpr float kEnoughForCounters = 0.4f;
        const auto* ui = Object().GetInParents<UiController>();
        const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
        const auto* sheet = view ? view->Object().Get<engine::SheetPlace>() : nullptr;
        const engine::Rect all{0, 0, 1, 1}, free = sheet ? sheet->FreePart() : all;
        return free.width < kEnoughForCounters ? all : free;
    }

    static constexpr float kRailWidth = 118, kCounters = 696, kGoals = 350, kSide = 230, kMargin = 12, kBarHeight = 138,
                           kRoomForGems = 500;
    engine::Ref<engine::SceneObject> bar_{this, "bar"}, rail_{this, "rail"}, goals_{this, "goals"},
        gems_{this, "counters/gems"};
    engine::Ref<engine::RectTransform> top_{this, "top"}, side_{this, "side"};
    engine::Ref<engine::ContentFitter> sideFitter_{this, "side"};
    engine::Ref<engine::RectTransform> counters_{this, "counters"}, changes_{this, "changes"};
    float left_ = 0, right_ = 0, room_ = 0, height_ = 0;
};
const engine::Registered<MainScreen> kMainScreen{"MainScreen"};

}  // namespace game
