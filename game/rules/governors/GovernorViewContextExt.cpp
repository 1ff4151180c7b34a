/*
 * Keeps the governor screen's current mode as one component of the shared view model, and starts
 * the two kinds of merge. A mode is set by replacing the whole component, so nothing of an earlier
 * mode lingers. The picked donors are not in it but in the target governor's own preselect
 * component. In a merge the mode names the target, donors are then added to his picks, and the
 * execute functions hand these to TransactionTools and drop them on success. Executing does not
 * look at the mode: it works on the governor it is given.
 */
#include "game/rules/governors/GovernorViewContextExt.h"

#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/governors/MergeSelection.h"

namespace game {
namespace {

using ViewMode = GovernorViewContextExt::ViewMode;

const GovernorViewContext* Current() {
    ViewModelContext& models = *Contexts::sharedInstance().viewModel;
    // Points into the component, so do not keep it across a Set or ClearMode.
    return models.hasGovernorViewContext() ? &models.governorViewContext() : nullptr;
}

void Set(ViewMode mode, HexCoord target, GameMetaStateEntity* governor, const std::string& trait, int slot) {
    Contexts::sharedInstance().viewModel->ReplaceGovernorViewContext(mode, target, governor, trait, slot);
}

/// The donors that the player has picked for the merge in that mode; none in any other.
const std::vector<int>* PickedDonors(ViewMode mode) {
    const GovernorViewContext* const now = Current();
    if (!now || now->Mode != mode || !now->TargetGovernor || !now->TargetGovernor->hasGovernorUpgradePreselect()) {
        return nullptr;
    }
    const GovernorUpgradePreselect& picks = now->TargetGovernor->governorUpgradePreselect();
    // A governor has one list for adding a trait but a list per trait for upgrades. A trait
    // without picks gives null, which IsPicked takes as not picked.
    return mode == ViewMode::TraitAddMerge ? &picks.GovernorUpgradeMergeItemIds
                                           : picks.TraitMergeItemIds.Find(now->TargetTrait);
}

bool IsPicked(ViewMode mode, const GameMetaStateEntity* governor) {
    // Picks are kept as item ids, so a governor without one, such as one on offer, cannot be among
    // them.
    const std::vector<int>* const donors = governor && governor->hasItemId() ? PickedDonors(mode) : nullptr;
    return donors && std::ranges::find(*donors, governor->itemId().Value) != donors->end();
}

}  // namespace

// Normal is the absence of the component: no setter here writes it, and ClearMode gets back to it
// by removal. The getters below then answer with an invalid position, null, an empty trait and
// slot -1.
ViewMode GovernorViewContextExt::GetMode() { return Current() ? Current()->Mode : ViewMode::Normal; }
HexCoord GovernorViewContextExt::GetTargetPosition() { return Current() ? Current()->Target : HexCoord::Invalid; }
GameMetaStateEntity* GovernorViewContextExt::GetTargetGovernor() {
    return Current() ? Current()->TargetGovernor.Get() : nullptr;
}
std::string GovernorViewContextExt::GetTargetTrait() { return Current() ? Current()->TargetTrait : ""; }
int GovernorViewContextExt::GetTargetSlot() { return Current() ? Current()->TargetSlot : -1; }

void GovernorViewContextExt::SetAcademySelectionMode(HexCoord academy) {
    Set(ViewMode::AcademySelect, academy, nullptr, "", -1);
}
void GovernorViewContextExt::SetDeploySelectionMode(HexCoord home, int slot) {
    Set(ViewMode::VillageCastleDeploy, home, nullptr, "", slot);
}
void GovernorViewContextExt::SetNeutralVillageGovernorPreviewMode(HexCoord village) {
    Set(ViewMode::NeutralVillagePreview, village, nullptr, "", -1);
}
void GovernorViewContextExt::SetGovernorMergeSelectMode(GameMetaStateEntity* target, int slot) {
    // The target is a governor and not a place, hence the invalid position.
    Set(ViewMode::TraitAddMerge, HexCoord::Invalid, target, "", slot);
}
void GovernorViewContextExt::SetTierMergeSelectMode(GameMetaStateEntity* target, int slot, const std::string& traitId) {
    Set(ViewMode::TraitUpgradeMerge, HexCoord::Invalid, target, traitId, slot);
}
void GovernorViewContextExt::ClearMode() {
    ViewModelContext& models = *Contexts::sharedInstance().viewModel;
    if (models.hasGovernorViewContext()) models.RemoveGovernorViewContext();
}

bool GovernorViewContextExt::IsPreselectedInActiveTraitAddMerge(const GameMetaStateEntity* governor) {
    return IsPicked(ViewMode::TraitAddMerge, governor);
}
bool GovernorViewContextExt::IsPreselectedInActiveTraitUpgradeMerge(const GameMetaStateEntity* governor) {
    return IsPicked(ViewMode::TraitUpgradeMerge, governor);
}

void GovernorViewContextExt::AddToOrReplaceActiveTraitAddMerge(GameMetaStateEntity& governor,
                                                               const std::string& traitId) {
    using namespace GovernorTraitAddMergePreselectExt;
    GameMetaStateEntity* const target = GetTargetGovernor();
    if (GetMode() != ViewMode::TraitAddMerge || !target) return;
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    // A donor who does not fit with the current picks starts a new selection instead of being
    // turned down, so the add below runs in either case.
    if (!CanAddGovernorToMerge(meta, &governor, target)) ClearMergePreselect(*target, false);
    AddMergeSelection(meta, *target, governor);

    // Looked at after the donor was added, because the picks help decide which traits are
    // possible. A trait that fails is not stored, but the donor stays picked.
    if (traitId.empty() || !IsTraitPossibleForGovUpgradeMerging(meta, target, traitId)) return;
    // Only with both donors known can the trait be held against what this very pair allows.
    if (GetMergeSelectionCount(*target) == 2) {
        const std::vector<std::string> possible = GetPossibleTraitsWithSelectedMerges(meta, *target);
        if (std::ranges::find(possible, traitId) == possible.end()) return;
    }
    // A copy, since Replace overwrites the component that a reference would point into. Only the
    // trait changes; both sets of picks are written back.
    const GovernorUpgradePreselect picks = target->governorUpgradePreselect();
    target->ReplaceGovernorUpgradePreselect(picks.GovernorUpgradeMergeItemIds, traitId, picks.TraitMergeItemIds);
}

void GovernorViewContextExt::AddToOrReplaceActiveTraitUpgradeMerge(GameMetaStateEntity& governor) {
    using namespace GovernorTraitUpgradePreselectExt;
    GameMetaStateEntity* const target = GetTargetGovernor();
    if (GetMode() != ViewMode::TraitUpgradeMerge || !target) return;
    const std::string traitId = GetTargetTrait();
    // The trait comes from the view and not from the caller, as it selects which list of picks is
    // meant.
    if (!CanAddGovernorToMerge(*Contexts::sharedInstance().gameMetaState, governor, *target, traitId)) {
        ClearMergePreselect(*target, traitId, false);
    }
    AddMergeSelection(*target, traitId, governor);
}

void GovernorViewContextExt::ExecuteTraitAddMerge(GameMetaStateEntity& target) {
    Contexts& contexts = Contexts::sharedInstance();
    if (!ContextsExt::AreTransactionsPossible(contexts) || !target.hasGovernorUpgradePreselect()) return;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    // Copied, as the merge may change the target while the ids and the trait are still needed:
    // RecordMerge logs the trait after the merge has run.
    const std::vector<int> donors = target.governorUpgradePreselect().GovernorUpgradeMergeItemIds;
    const std::string traitId = target.governorUpgradePreselect().ChosenMergeTrait;
    if (donors.size() != 2) return;
    if (TransactionTools::GovernorTraitAddTransaction(meta, &target, meta.GetEntityWithItemId(donors[0]),
                                                      meta.GetEntityWithItemId(donors[1]), traitId)) {
        // Only a merge that went through clears the picks; after a refusal the player still has
        // his selection.
        GovernorTraitAddMergePreselectExt::RemoveTraitAddPreselect(target);
    }
}

void GovernorViewContextExt::ExecuteTraitUpgradeMerge(GameMetaStateEntity& target, const std::string& traitId) {
    Contexts& contexts = Contexts::sharedInstance();
    if (!ContextsExt::AreTransactionsPossible(contexts) || !target.hasGovernorUpgradePreselect()) return;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const std::vector<int>* const found = target.governorUpgradePreselect().TraitMergeItemIds.Find(traitId);
    // A trait without a list becomes an empty one, so it stops at the same test as a single donor.
    const std::vector<int> donors = found ? *found : std::vector<int>();
    if (donors.size() != 2) return;
    if (TransactionTools::GovernorTraitUpgradeTransaction(meta, &target, meta.GetEntityWithItemId(donors[0]),
                                                          meta.GetEntityWithItemId(donors[1]), traitId)) {
        GovernorTraitUpgradePreselectExt::RemoveTraitUpgradePreselect(target);
    }
}

}  // namespace game
