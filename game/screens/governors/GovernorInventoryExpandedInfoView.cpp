#include "game/screens/governors/GovernorInventoryExpandedInfoView.h"

#include "engine/ui/Registered.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/governors/MergeSelection.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/screens/governors/GovernorInventoryView.h"

namespace game {
namespace {

using ViewMode = GovernorItemView::ViewMode;

bool IsPicked(const GameMetaStateEntity& governor) {
    return GovernorViewContextExt::IsPreselectedInActiveTraitAddMerge(&governor) ||
           GovernorViewContextExt::IsPreselectedInActiveTraitUpgradeMerge(&governor);
}

/// Whether he can be a donor of the merge that is being prepared, maybe in place of another one.
bool FitsMerge(GameMetaStateEntity& governor, GameMetaStateEntity& target, ViewMode mode) {
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    if (mode == ViewMode::TraitAddMerge) {
        using namespace GovernorTraitAddMergePreselectExt;
        return CanAddGovernorToMerge(meta, &governor, &target) || CanReplaceGovernorToMerge(governor, target);
    }
    using namespace GovernorTraitUpgradePreselectExt;
    const std::string traitId = GovernorViewContextExt::GetTargetTrait();
    return CanAddGovernorToMerge(meta, governor, target, traitId) ||
           CanReplaceGovernorToMerge(governor, target, traitId);
}

}  // namespace

void GovernorInventoryExpandedInfoView::OnCreated() {
    Listen(actionButton_->Clicked(), [this] { Act(); });
    Listen(sideInfoView_->OnSelectionChanged, [this] {
        ShowActionButton();
        actionButton_->ShowAnew();  // it slides to where the trait was
    });
    Listen(observer_.OnChanged, [this](GameMetaStateEntity& governor, int index, void*) {
        using Lookup = GameMetaStateComponentsLookup;
        if (index == Lookup::GovernorTraits || index == Lookup::Level) SetData(mode_, &governor);
        if (index == Lookup::LockMark) ShowActionButton();
    });
}

void GovernorInventoryExpandedInfoView::SetData(ViewMode mode, GameMetaStateEntity* governor) {
    governor_ = governor;
    mode_ = mode;
    observer_.SetObservationTarget(governor);
    if (!governor) return;
    frame_->SetVariant(ClassVariant(TxProductIdExt::GetGovernorClass(governor->txProductId().Data)));
    head_->SetData(mode, governor);
    lockButton_->Object().SetActive(!governor->hasGovernorEphemeral());
    lockButton_->SetData(governor);
    sideInfoView_->SetData(mode, governor);
    ShowActionButton();
}

void GovernorInventoryExpandedInfoView::RefreshMergeState() {
    head_->RefreshMergeState();
    sideInfoView_->RefreshMergeState();
    ShowActionButton();
}

void GovernorInventoryExpandedInfoView::Fit(bool isWide) {
    engine::SceneObject* const place = isWide ? headBeside_ : headAbove_;
    if (head_->Object().Parent() == place) return;
    head_->Object().SetParent(place, engine::SceneObject::Keep::LocalPlacement);
    head_->Object().Get<engine::Box>()->SetSkin(isWide ? "governorBanner" : "governorHead");
    side_->SetActive(isWide);
    sideInfoView_->ShowDetailsIn(isWide ? detailsBeside_.Get() : nullptr);
}

void GovernorInventoryExpandedInfoView::ShowActionButton() {
    GameMetaStateEntity* const governor = governor_.Get();
    const auto show = [this](const std::string& text, bool works) {
        actionButton_->Object().SetActive(true);
        actionButtonText_->SetText(text);
        actionButton_->SetInteractable(works);
    };
    switch (mode_) {
        case ViewMode::Normal:
        case ViewMode::NeutralVillagePreview:
            return actionButton_->Object().SetActive(false);
        case ViewMode::AcademySelect:
            return show(T("Button/Select"), true);
        case ViewMode::VillageCastleDeploy:
            return show(T("Button/Select") + "<size=-5><br>" + T("Governor/SelectButtonHint"), true);
        case ViewMode::TraitAddMerge:
        case ViewMode::TraitUpgradeMerge: {
            const bool isLocked = governor && governor->isLockMark(), isPicked = governor && IsPicked(*governor);
            GameMetaStateEntity* const target = GovernorViewContextExt::GetTargetGovernor();
            const auto* const line = sideInfoView_->SelectedTraitLineView();
            const bool isUseless = mode_ == ViewMode::TraitAddMerge && !isPicked && (!line || line->IsStrikeoutLineVisible());
            const bool fits = governor && !isLocked && target && FitsMerge(*governor, *target, mode_);
            return show(T(isLocked ? "Label/Locked" : isPicked ? "Button/Deselect" : "Button/Select") +
                            (fits && isUseless ? "<size=-5><br>" + T("Governor/OtherTraitHint") : ""),
                        fits && !isUseless);
        }
        default:
            throw std::logic_error("A governor is not chosen in this situation");
    }
}

void GovernorInventoryExpandedInfoView::Act() {
    GameMetaStateEntity* const governor = governor_.Get();
    if (!governor) return;
    Contexts& contexts = Contexts::sharedInstance();
    GameEntity* const place =
        GridEntityExt::GetGridEntitySafe(*contexts.game, GovernorViewContextExt::GetTargetPosition());
    GovernorInventoryView* const view = Object().GetInParents<GovernorInventoryView>();
    switch (mode_) {
        case ViewMode::AcademySelect:
            if (place) GovernorTools::StartTraining(contexts, *governor, *place);
            break;
        case ViewMode::VillageCastleDeploy:
            if (place) {
                GovernorTools::DeployGovernor(contexts, *governor, *place, GovernorViewContextExt::GetTargetSlot());
            }
            break;
        case ViewMode::TraitAddMerge:
        case ViewMode::TraitUpgradeMerge:
            if (GameMetaStateEntity* target = GovernorViewContextExt::GetTargetGovernor()) PickDonor(*governor, *target);
            view->CloseExpandedSelection();
            return;
        default:
            return;
    }
    view->ForceHide();
    GovernorViewContextExt::ClearMode();
}

/// One who was picked before is let go.
void GovernorInventoryExpandedInfoView::PickDonor(GameMetaStateEntity& governor, GameMetaStateEntity& target) {
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    const std::string traitId = GovernorViewContextExt::GetTargetTrait();
    const bool isUpgrade = mode_ == ViewMode::TraitUpgradeMerge;
    if (!IsPicked(governor)) {
        if (isUpgrade) return GovernorViewContextExt::AddToOrReplaceActiveTraitUpgradeMerge(governor);
        return GovernorViewContextExt::AddToOrReplaceActiveTraitAddMerge(governor, sideInfoView_->SelectedTraitId());
    }
    for (const int slot : {1, 0}) {
        if (isUpgrade) {
            using namespace GovernorTraitUpgradePreselectExt;
            if (GetAndValidateMergePreselect(meta, target, slot, traitId) == &governor)
                RemoveTraitMergeSelection(target, slot, traitId);
        } else {
            using namespace GovernorTraitAddMergePreselectExt;
            if (GetAndValidateMergePreselect(meta, target, slot) == &governor)
                RemoveGovernorMergeSelection(target, slot);
        }
    }
}

const engine::Registered<GovernorInventoryExpandedInfoView> kExpanded{"GovernorInventoryExpandedInfoView"};

}  // namespace game
