#pragma once
#include "engine/ui/Canvas.h"
#include "game/screens/governors/GovernorItemAreaView.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// The governors that the player has: to look at, to improve, and to choose one for what the situation asks. A second
/// one of these, the sub-selector, opens over the first to choose a donor for a merge; the first waits below it as it
/// is.
class GovernorInventoryView final : public UiViewBehaviour {
public:
    using ViewMode = GovernorItemView::ViewMode;

    /// Answers false when no governor is open.
    bool CloseExpandedSelection() { return areaView_->CloseExpandedItem(); }
    /// Also with an open governor.
    void ForceHide();

    void OnCreated() override;
    void OnFrame() override { Fit(); }
    void OnPreShow() override;
    void OnPostShow() override;
    void OnPostHide() override;
    void InternalPerformShow() override;
    void InternalPerformHide(UiViewBehaviour* nextView) override;
    bool OnBackButtonPressed() override;
    /// An open governor closes first.
    void Hide() override;

private:
    /// Wide windows have what belongs to the list beside it, others above it. Cards keep their proportions.
    void Fit();
    void ShowHeader();
    bool IsSubSelector() const { return areaView_->isSubView; }

    Ref<GovernorItemAreaView> areaView_{this};
    Ref<GovernorInventoryExpandedInfoView> details_{this, "details"};
    Ref<engine::CanvasGroup> group_{this};
    Ref<engine::Box> header_{this, "header"};
    Ref<engine::Column> content_{this, "list/content"};
    Ref<Label> title_{this, "header/title"};
    Ref<Toggle> filterButton_{this, "header/filter", kOptional};
    Ref<SceneObject> foot_{this, "foot"}, tools_{this, "tools"}, above_{this, "above"}, beside_{this, "beside"},
        besideTools_{this, "besideTools"}, filters_{this, "filters"};
    Ref<GovernorMergePreview> traitAddMergePreview_{this, "list/traitAddMergePreview", kOptional};
    Ref<GovernorTraitUpgradePreview> traitUpgradeMergePreview_{this, "list/traitUpgradeMergePreview", kOptional};
    ViewMode viewMode_ = ViewMode::Normal;
    bool waitingForSubviewToReturn_ = false;
};

}  // namespace game
