#pragma once
#include "game/screens/governors/GovernorTraitLines.h"

namespace game {

/// A governor opened: who he is, what his traits do, and the choice for which the screen is open.
class GovernorInventoryExpandedInfoView final : public engine::View {
public:
    using ViewMode = GovernorItemView::ViewMode;

    void SetData(ViewMode mode, GameMetaStateEntity* governor);
    void RefreshMergeState();
    /// In wide windows he and the chosen trait stand beside all traits, else above them and between.
    void Fit(bool isWide);
    engine::Event<>& Closed() { return close_->Clicked(); }

    void OnCreated() override;

private:
    void ShowActionButton();
    void Act();
    void PickDonor(GameMetaStateEntity& governor, GameMetaStateEntity& target);

    engine::Ref<engine::Box> frame_{this};
    engine::Ref<GovernorItemView> head_{this, "head"};
    engine::Ref<engine::SceneObject> headAbove_{this, "headAbove"}, side_{this, "side"},
        headBeside_{this, "headBeside"}, detailsBeside_{this, "detailsBeside"};
    engine::Ref<engine::Button> close_{this, "head/close"}, actionButton_{this, "action"};
    engine::Ref<engine::Label> actionButtonText_{this, "action/label"};
    engine::Ref<GovernorLockButton> lockButton_{this, "lock"};
    engine::Ref<GovernorExpandedSideInfoView> sideInfoView_{this};
    GovernorObserver observer_;
    EntityRef<GameMetaStateEntity> governor_;
    ViewMode mode_ = ViewMode::Normal;
};

}  // namespace game
