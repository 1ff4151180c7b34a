/*
 * Fills a governor's card and its smaller parts: the stars, the level bar and the lock button.
 * Data enters through SetData, which remembers mode and governor, points an observer at him and
 * fills the parts that the template has; later changes of his traits, lock or grid position take
 * the same path again. The merge marks and the dark overlay also depend on the shared view context
 * and the cache of possible actions, which the observer does not watch, so RefreshMergeState has
 * to be called when those change. The clearing methods belong after SetData, since it can switch
 * the cleared parts on again.
 */
#include "game/screens/governors/GovernorItemView.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/governors/MergeSelection.h"
#include "game/rules/governors/PossibleGovernorActions.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/widgets/MiscAssetProvider.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using ViewMode = GovernorItemView::ViewMode;

// Optional parts may be absent from a template, so a missing one is skipped.
void Switch(const engine::Ref<engine::SceneObject>& part, bool shown) {
    if (part) part->SetActive(shown);
}

/// Half of all governors look to the other side.
bool IsMirrored(int seed) {
    if (seed <= 0) return true;
    // The last digit counts twice, in the seed and among the digits, so it drops out of the parity
    // and only the digits before it decide. Seed 21 gives 21 + 1 + 2 = 24, mirrored; 12 gives 12 +
    // 2 + 1 = 15, not mirrored; 1 to 9 are all mirrored. The sum has 64 bits because a seed near
    // the top of int would overflow with its digits added.
    int64_t sum = seed;
    for (int rest = seed; rest > 0; rest /= 10) sum += rest % 10;
    return sum % 2 == 0;
}

/// The sign over a governor that cannot be picked for the merge, or has been; none over the others.
const SpriteAndColorAsset* MergeSign(ViewMode mode, GameMetaStateEntity& governor, GameMetaStateEntity& target) {
    const MiscAssetProvider& signs = *MiscAssetProvider::Instance();
    // The lock is tested before the mode, so a locked governor shows it even if he is already
    // picked.
    if (governor.isLockMark()) return &signs.Locked;
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    if (mode == ViewMode::TraitAddMerge) {
        if (GovernorViewContextExt::IsPreselectedInActiveTraitAddMerge(&governor)) return &signs.Checkmark;
        const bool fits = GovernorTraitAddMergePreselectExt::CanAddGovernorToMerge(meta, &governor, &target);
        return fits ? nullptr : &signs.Blocked;
    }
    if (mode == ViewMode::TraitUpgradeMerge) {
        if (GovernorViewContextExt::IsPreselectedInActiveTraitUpgradeMerge(&governor)) return &signs.Checkmark;
        const bool fits = GovernorTraitUpgradePreselectExt::CanAddGovernorToMerge(
            meta, governor, target, GovernorViewContextExt::GetTargetTrait());
        return fits ? nullptr : &signs.Blocked;
    }
    return nullptr;
}

}  // namespace

// Parts of a card

void GovernorTierStarView::SetTier(int tier) {
    // The index starts at 0, so tier 0 lights one star and tier 2 lights three; a tier beyond the
    // last star lights them all.
    for (size_t i = 0; i < stars_.size(); ++i) stars_[i]->SetActive(static_cast<int>(i) <= tier);
}

void GovernorLevelAndXpView::OnCreated() {
    Listen(observer_.OnChanged, [this](auto&&...) { UpdateData(); });
}

// OnDisabled drops the observer's target, so the stored governor is set again here, which also
// catches up on changes made while the view was hidden.
void GovernorLevelAndXpView::OnEnabled() { SetData(governor_.Get()); }

void GovernorLevelAndXpView::SetData(GameMetaStateEntity* governor) {
    governor_ = governor;
    UpdateData();
    // A hidden view only keeps the governor and his figures; OnEnabled starts the observation
    // later.
    observer_.SetObservationTarget(Object().IsActive() ? governor : nullptr);
}

void GovernorLevelAndXpView::UpdateData() {
    const GameMetaStateEntity* const governor = governor_.Get();
    // Without a governor, or without a level component, the text shows level 1.
    const int level = governor && governor->hasLevel() ? governor->level().Data : 1;
    if (levelText_) levelText_->SetText(T("Label/Level") + " " + std::to_string(level));
    slider_->SetSize(GovernorTools::GetLevelupTrainingProgress(governor));
}

void GovernorLockButton::OnCreated() {
    Listen(button_->Clicked(), [this] {
        if (governor_) {
            governor_->isLockMark(!governor_->isLockMark());
            ContextsExt::NotePlayersAct(Contexts::sharedInstance());
        }
        // This view has no observer, so it redraws its sign itself after a click.
        ShowLock();
    });
}

void GovernorLockButton::SetData(GameMetaStateEntity* governor) {
    governor_ = governor;
    ShowLock();
}

void GovernorLockButton::ShowLock() { lockImage_->SetGrey(!governor_ || !governor_->isLockMark()); }

// The card

void GovernorItemView::OnCreated() {
    Listen(observer_.OnChanged, [this](GameMetaStateEntity& governor, int index, void*) {
        using Lookup = GameMetaStateComponentsLookup;
        // A change of level is left to GovernorLevelAndXpView, which has an observer of its own.
        if (index == Lookup::GovernorTraits || index == Lookup::LockMark || index == Lookup::GridPosition)
            SetData(mode_, &governor);
    });
}

void GovernorItemView::SetData(ViewMode mode, GameMetaStateEntity* governor) {
    // A governor whose entity is no longer enabled counts as none, so that none of his components
    // are read below.
    if (governor && !governor->isEnabled()) governor = nullptr;
    mode_ = mode;
    governor_ = governor;
    observer_.SetObservationTarget(governor);

    const GovernorTraits* const traits =
        governor && governor->hasGovernorTraits() ? &governor->governorTraits() : nullptr;
    if (traitIcons_) traitIcons_->SetData(traits);
    if (tierView_) {
        tierView_->Object().SetActive(governor);
        tierView_->SetTier(traits ? traits->GetTier() : 1);
    }
    if (levelAndXpView_) {
        // Switched before its SetData, because the level view observes a governor only while it is
        // active.
        levelAndXpView_->Object().SetActive(governor && mode != ViewMode::WelcomeBackAcademyProgress);
        levelAndXpView_->SetData(governor);
    }
    Switch(lockIcon_, governor && governor->isLockMark());
    // Reads governor_ and mode_, so both have to be set by now.
    RefreshMergeState();
    governor ? ShowGovernor(*governor) : ShowEmptyPlace();
}

// Needs a governor with a product id and a seed, which are read without a check; traits and level
// may be missing.
void GovernorItemView::ShowGovernor(const GameMetaStateEntity& governor) {
    const GovernorClass kind = TxProductIdExt::GetGovernorClass(governor.txProductId().Data);
    for (const auto* box : {&frame_, &gradient_, &classIconBackground_})
        if (*box) (*box)->SetVariant(ClassVariant(kind));
    if (classIconBackground_) classIconBackground_->Object().SetActive(true);
    if (classIcon_) classIcon_->SetSprite(Res::ResTypeToSprite(GovernorClassExt::ClassToResource(kind)));
    if (portrait_) {
        portrait_->Object().SetActive(true);
        portrait_->SetGrey(false);
        portrait_->SetSprite(GovernorAssetProvider::Instance()->FaceOf(governor));
        // The scale is written for both directions, so a card that passes to another governor does
        // not keep the mirroring of the last one.
        portrait_->Object().SetLocalScale({IsMirrored(governor.txSeed().Seed) ? -1.0f : 1.0f, 1, 1});
    }
    ShowPlace(governor);
}

void GovernorItemView::ShowPlace(const GameMetaStateEntity& governor) {
    const GameEntity* const home = GovernorTools::GetDeploymentCell(Contexts::sharedInstance(), governor);
    const bool isOnOffer = governor.hasGovernorEphemeral();
    // An offer outranks a building: a governor with both is shown as independent and without a
    // picture.
    Switch(deploymentRoot_, isOnOffer || home);
    if (placePicture_) placePicture_->Object().SetActive(home && !isOnOffer);
    if (isOnOffer) {
        if (deploymentText_) deploymentText_->SetText(T("Governor/State/Independent"));
    } else if (home) {
        const BuildingType type = home->building().Data;
        const std::string name = BuildingTypeTools::GetName(type);
        if (deploymentText_) deploymentText_->SetText(placeTerm.empty() ? name : T(placeTerm, name));
        if (placePicture_) placePicture_->SetSprite(Res::BuildingTypeToSprite(type));
    }
}

void GovernorItemView::ShowEmptyPlace() {
    for (const auto* box : {&frame_, &gradient_})
        if (*box) (*box)->SetVariant("");
    // The class icon lies under the same template node and disappears with its background.
    if (classIconBackground_) classIconBackground_->Object().SetActive(false);
    if (portrait_) {
        portrait_->Object().SetActive(true);
        portrait_->SetSprite(GovernorAssetProvider::Instance()->GovernorSilhoutte);
    }
    Switch(deploymentRoot_, false);
}

// Frame, class icon and stars stay as SetData left them, and the governor is still observed.
void GovernorItemView::ClearPortraitAndTraits() {
    if (traitIcons_) traitIcons_->SetData(nullptr);
    if (portrait_) portrait_->Object().SetActive(false);
    if (levelAndXpView_) levelAndXpView_->Object().SetActive(false);
    for (const Part* mark : {&deploymentRoot_, &lockIcon_, &canMerge_, &canUpgrade_}) Switch(*mark, false);
}

void GovernorItemView::ClearForUpgradePreview() {
    ClearPortraitAndTraits();
    if (tierView_) tierView_->Object().SetActive(false);
}

void GovernorItemView::RefreshMergeState() {
    Contexts& contexts = Contexts::sharedInstance();
    GameMetaStateEntity* const governor = governor_.Get();
    const bool showsMarks = governor && mode_ == ViewMode::Normal && governor->hasGovernorTraits();
    const auto canUpgrade = [&](const auto& trait) {
        // The result has to reach 2; a trait that gives 1 does not light the mark.
        return PossibleGovernorActionsCacheExt::IsGovernorTraitUpgradable(contexts, *governor, trait.first) >= 2;
    };
    // In both lines showsMarks comes first, because what follows it dereferences the governor.
    Switch(canMerge_, showsMarks && PossibleGovernorActionsCacheExt::IsGovernorUpgradable(contexts, *governor));
    Switch(canUpgrade_, showsMarks && std::ranges::any_of(governor->governorTraits().Degree, canUpgrade));
    UpdateOverlayState(governor);
}

void GovernorItemView::UpdateOverlayState(GameMetaStateEntity* governor) {
    if (!darkOverlay_) return;
    const ViewMode situation = GovernorViewContextExt::GetMode();
    GameMetaStateEntity* const target = GovernorViewContextExt::GetTargetGovernor();
    const bool isMerge = situation == ViewMode::TraitAddMerge || situation == ViewMode::TraitUpgradeMerge;
    // The shared context tells whether a merge is being prepared and for whom, while the card's
    // own mode picks the rule in MergeSign. The target itself gets no sign, and a card in a mode
    // other than the two merges can get only the lock.
    const SpriteAndColorAsset* const sign =
        governor && isMerge && target && target != governor ? MergeSign(mode_, *governor, *target) : nullptr;
    darkOverlay_->SetActive(sign);
    if (sign && overlayIcon_) overlayIcon_->SetSprite(sign->Sprite);
}

const engine::Registered<GovernorTierStarView> kGovernorTierStarView{"GovernorTierStarView"};
const engine::Registered<GovernorLevelAndXpView> kGovernorLevelAndXpView{"GovernorLevelAndXpView"};
const engine::Registered<GovernorLockButton> kGovernorLockButton{"GovernorLockButton"};
const engine::Registered<GovernorItemView> kGovernorItemView{"GovernorItemView",
                                                             {{"place", &GovernorItemView::placeTerm}}};

}  // namespace game
