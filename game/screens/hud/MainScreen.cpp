#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/widgets/RoomBesideSheet.h"
#include "game/widgets/UiController.h"

namespace game {

/// What always stands over the map: the places to go to lie along the lower edge of a high window, and at the side of a
/// wide one, where all that has room stays beside a sheet. What a sheet would cut off hides.
class MainScreen final : public engine::View {
public:
    void OnEnabled() override { Fit(); }
    void OnFrame() override { Fit(); }

private:
    void Fit() {
        const engine::Vector2 size = Transform().Size();
        const auto* ui = Object().GetInParents<UiController>();
        const RoomBesideSheet beside(size, ui ? ui->CurrentView() : nullptr);
        const bool isWide = beside.isWide;
        const Mode mode = ViewModelContextExt::GetUiMode(*Contexts::sharedInstance().viewModel);
        // They would lie over some of the tiles.
        const bool isPicking = HasAny(mode, kPicking);
        bar_->SetActive(!isWide && HasPlaces(*bar_));
        rail_->SetActive(beside.hasRail && !isPicking && HasPlaces(*rail_));
        const float foot = isWide ? 0 : beside.free.y * size.y;
        const auto isWhole = [&](const engine::RectTransform& part) {
            return !beside.hasSheet || part.Height() - part.AnchoredPosition().y <= size.y - foot;
        };
        goals_->Object().SetActive(isWide ? beside.hasGoals && !isPicking : mode == Mode::Normal && isWhole(*goals_));
        const bool hasSide = isWhole(*side_);
        sideGroup_->SetAlpha(hasSide ? 1 : 0);
        sideGroup_->SetBlocksTouches(hasSide);
        counters_->Object().SetActive(beside.hasCounters);
        changes_->Object().SetActive(beside.hasCounters);
        PutRail(beside.isRailOnTheRight);
        const float left = beside.free.x * size.x, width = beside.free.width * size.x, right = size.x - left - width;
        const float room = std::min(kCounters, width - 2 * kMargin);
        if (left == left_ && right == right_ && room == room_ && size.y == height_) return;
        left_ = left;
        right_ = right;
        room_ = room;
        height_ = size.y;
        gems_->SetActive(beside.hasGems);
        counters_->SetWidth(room);
        changes_->SetWidth(room);
        top_->SetOffsets({left, 0}, {-right, 0});
        // Beside the counters, so that the column is not too high for the window, or below them.
        const bool isBeside = isWide && width > kCounters + kSide;
        const float above = isBeside ? 14 : 188, below = isWide ? kMargin : beside.kBarHeight + kMargin;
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

    void PutRail(bool onTheRight) {
        const float edge = onTheRight ? 1 : 0;
        if (places_->Pivot().x == edge) return;
        places_->SetPivot({edge, places_->Pivot().y});
        places_->SetAnchors({edge, 0}, {edge, 1});
        places_->SetAnchoredPosition({});
        ground_->SetVariant(onTheRight ? "right" : "");
    }

    using Mode = GameUiMode_Mode;
    static constexpr Mode kPicking = Mode::Link | Mode::VillageTileSwap | Mode::TradeRouteSelect | Mode::MultiClaim;
    static constexpr float kCounters = 696, kSide = 230, kMargin = 12;
    engine::Ref<engine::SceneObject> bar_{this, "bar"}, rail_{this, "rail"}, gems_{this, "counters/gems"};
    engine::Ref<engine::RectTransform> places_{this, "rail/places"};
    engine::Ref<engine::Box> ground_{this, "rail/places"};
    engine::Ref<engine::RectTransform> top_{this, "top"}, side_{this, "side"}, goals_{this, "goals"};
    engine::Ref<engine::CanvasGroup> sideGroup_{this, "side"};
    engine::Ref<engine::ContentFitter> sideFitter_{this, "side"};
    engine::Ref<engine::RectTransform> counters_{this, "counters"}, changes_{this, "changes"};
    float left_ = 0, right_ = 0, room_ = 0, height_ = 0;
};
const engine::Registered<MainScreen> kMainScreen{"MainScreen"};

}  // namespace game
