/*
 * Shows a merge in preparation: the target governor, two places for donors and, once both are
 * filled, what would come of it. GovernorDonorsPreview keeps the target, the click listeners and
 * the observer; its two subclasses decide how donors are found, removed, asked for and merged, one
 * to add a trait and one to raise the degree of a trait. The click handlers do not call Refresh; a
 * changed component of the target does so through the observer. Refresh therefore rebuilds the
 * view from the target's present state.
 */
#include "game/screens/governors/GovernorMergePreviews.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/BalanceData.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/governors/MergeSelection.h"
#include "game/screens/governors/GovernorTexts.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

GameMetaStateContext& Meta() { return *Contexts::sharedInstance().gameMetaState; }

/// "Early Riser - Gifted (x4)"
std::string TraitAt(const std::string& traitId, int degree) {
    return Format("<color={0}>{1} - {2} (x{3})</color>", GovernorTexts::DegreeColorTag(degree),
                  GovernorTraitExt::GetTraitName(traitId), GovernorTexts::DegreeName(degree),
                  BalanceTools::GovernorTraitDegreeToMultiplier(degree));
}

}  // namespace

// A donor's place

void GovernorDonorView::SetData(GameMetaStateEntity* donor, GameMetaStateEntity& target, bool canPick) {
    // In this situation a card has no marks about merges.
    card_->SetData(GovernorItemView::ViewMode::AcademySelect, donor ? donor : &target);
    // The card was filled from the target, so an empty place keeps the target's frame and class
    // icon while his portrait, traits, level and stars are taken away.
    if (!donor) card_->ClearForUpgradePreview();
    remove_->Object().SetActive(donor);
    nobody_->SetActive(!donor);
    // The invitation needs an empty place that may be filled now; a filled place can still be
    // picked again to change its donor.
    wanted_->SetActive(!donor && canPick);
    pick_->SetInteractable(canPick);
}

// What both merges share

void GovernorDonorsPreview::OnCreated() {
    for (int slot = 0; slot < static_cast<int>(donors_.size()); ++slot) {
        GovernorDonorView& place = *donors_[static_cast<size_t>(slot)];
        // The handlers capture the slot but read target_ at the click, since the target can change
        // long after they were set up.
        Listen(place.Removed(), [this, slot] {
            if (target_) RemoveDonor(*target_, slot);
        });
        // A preview that follows the situation offers removal but no picking. The flag is read
        // here once, so it has to be set before OnCreated.
        if (autoUpdateInSubview) continue;
        Listen(place.Picked(), [this, slot] {
            if (!target_) return;
            // The request goes into the shared context before the selector opens, because the
            // governor cards take the mode and the target of the merge from there.
            AskForDonor(*target_, slot);
            UiController::Instance()->ShowGovernorSubselectorViewOverGovernorView();
        });
    }
    Listen(mergeButton_->Clicked(), [this] {
        if (target_) Merge(*target_);
    });
    Listen(observer_.OnChanged, [this](GameMetaStateEntity&, int index, void*) {
        // A change of resources does not touch what is shown here; any other component may, as the
        // picks, traits and level are components of the target.
        if (index != GameMetaStateComponentsLookup::ResourceTable) Refresh();
    });
}

void GovernorDonorsPreview::OnEnabled() {
    // Has to come first, as the observer and Refresh both work with the target that it sets.
    if (autoUpdateInSubview) FollowSituation();
    observer_.SetObservationTarget(target_.Get());
    Refresh();
}

void GovernorDonorsPreview::OnDisabled() { observer_.SetObservationTarget(nullptr); }

void GovernorDonorsPreview::FollowSituation() { target_ = GovernorViewContextExt::GetTargetGovernor(); }

void GovernorDonorsPreview::SetTarget(GameMetaStateEntity* target) {
    target_ = target;
    // A hidden preview only stores the target; OnEnabled observes and draws it later, unless the
    // preview follows the situation and takes its target from there.
    if (!Object().IsActive()) return;
    observer_.SetObservationTarget(target);
    Refresh();
}

std::array<GameMetaStateEntity*, 2> GovernorDonorsPreview::ShowDonors(GameMetaStateEntity& target) {
    // The pair is fixed at two, so donors_ must not have more places than that.
    const std::array<GameMetaStateEntity*, 2> donors{DonorIn(target, 0), DonorIn(target, 1)};
    for (size_t slot = 0; slot < donors_.size(); ++slot) {
        // The places are filled in order: with no donors only the first can be picked, and the
        // second opens once the first has one.
        donors_[slot]->SetData(donors[slot], target, !autoUpdateInSubview && (slot == 0 || donors[0]));
    }
    return donors;
}

// A new trait

void GovernorMergePreview::OnCreated() {
    GovernorDonorsPreview::OnCreated();
    Listen(traitSelectButton_->Clicked(), [this] {
        GameMetaStateEntity* const target = Target();
        // ChooseTrait reads this component without a check, so a target that has no picks yet
        // stops here.
        if (!target || !target->hasGovernorUpgradePreselect()) return;
        const auto possible = GovernorTraitAddMergePreselectExt::GetPossibleTraitsWithSelectedMerges(Meta(), *target);
        // Step 1 moves on to the next trait. The replaced component then reaches Refresh through
        // the observer, which draws the new choice.
        if (!possible.empty()) ChooseTrait(*target, possible, 1);
    });
}

void GovernorMergePreview::Refresh() {
    GameMetaStateEntity* const target = Target();
    // Everything that depends on a complete merge is switched off first, so each early return
    // below leaves a preview that cannot be merged.
    mergeButton_->SetInteractable(false);
    for (engine::SceneObject* part : {&traitSelectButton_->Object(), newTraitLine_.Get(), multipleTraitHint_.Get()})
        part->SetActive(false);
    if (!target) return;

    const GovernorClass kind = TxProductIdExt::GetGovernorClass(target->txProductId().Data);
    header_->SetText(
        T("Governor/AddTraitDesc", Res::ResTypeToRichText(GovernorClassExt::ClassToResource(kind))));
    const auto donors = ShowDonors(*target);
    if (!donors[0] || !donors[1]) return;
    const auto possible = GovernorTraitAddMergePreselectExt::GetPossibleTraitsWithSelectedMerges(Meta(), *target);
    if (possible.empty()) return;

    newTraitLine_->SetActive(true);
    // With a single possible trait there is nothing to switch between, so the button and its hint
    // stay hidden.
    traitSelectButton_->Object().SetActive(possible.size() > 1);
    multipleTraitHint_->SetActive(possible.size() > 1);
    // Step 0 keeps the player's choice while it is possible and otherwise falls back to the first
    // trait.
    ShowResult(*target, donors, ChooseTrait(*target, possible, 0));
    mergeButton_->SetInteractable(true);
}

std::string GovernorMergePreview::ChooseTrait(GameMetaStateEntity& target, const std::vector<std::string>& possible,
                                              size_t step) {
    // A copy, so that the lists of picks can be handed back while the component they came from is
    // being replaced.
    const GovernorUpgradePreselect picks = target.governorUpgradePreselect();
    const auto found = std::ranges::find(possible, picks.ChosenMergeTrait);
    const bool isPossible = found != possible.end();
    // A choice that is no longer possible leads to the first trait, whatever the step. Otherwise
    // the step wraps around: with three traits and the last one chosen, (2 + 1) % 3 gives 0.
    const auto place = isPossible ? static_cast<size_t>(found - possible.begin()) + step : 0;
    const std::string& chosen = possible[place % possible.size()];
    // Written only when it differs. Refresh calls this and is itself called on changes of the
    // target, so an unconditional write would set it off again and again.
    if (chosen != picks.ChosenMergeTrait) {
        target.ReplaceGovernorUpgradePreselect(picks.GovernorUpgradeMergeItemIds, chosen, picks.TraitMergeItemIds);
    }
    return chosen;
}

void GovernorMergePreview::ShowResult(GameMetaStateEntity& target, const std::array<GameMetaStateEntity*, 2>& donors,
                                      const std::string& traitId) {
    // Both donors must have the trait, as each is looked up for its degree and roll.
    const GovernorTraits &first = donors[0]->governorTraits(), &second = donors[1]->governorTraits();
    // The better degree and the better roll are taken separately and may come from different
    // donors: degree 2 with roll 10 and degree 1 with roll 30 give degree 2 with roll 30.
    const int degree = std::max(first.Degree.at(traitId), second.Degree.at(traitId));
    const float roll = std::max(first.Roll.at(traitId), second.Roll.at(traitId));
    const int level = target.level().Data;
    // The highest level of the three is shown as the result: a target at 5 with donors at 8 and 3
    // reads "5 -> 8".
    newGovernorLevel_->SetText(Format("{0}<br>{1} -> {2}", T("Label/Level"), level,
                                      std::max({level, donors[0]->level().Data, donors[1]->level().Data})));
    newTraitIcons_->SetData(target, traitId, degree);
    newTraitName_->SetText(Format("<color={0}>{1} ({2})</color>\n{3}: {4}", GovernorTexts::DegreeColorTag(degree),
                                  GovernorTraitExt::GetTraitName(traitId), GovernorTexts::DegreeName(degree),
                                  T("Label/BaseValue"), NumberExt::ToIdleNumShort(roll)));
}

GameMetaStateEntity* GovernorMergePreview::DonorIn(GameMetaStateEntity& target, int slot) const {
    return GovernorTraitAddMergePreselectExt::GetAndValidateMergePreselect(Meta(), target, slot);
}
void GovernorMergePreview::RemoveDonor(GameMetaStateEntity& target, int slot) {
    GovernorTraitAddMergePreselectExt::RemoveGovernorMergeSelection(target, slot);
}
void GovernorMergePreview::AskForDonor(GameMetaStateEntity& target, int slot) {
    GovernorViewContextExt::SetGovernorMergeSelectMode(&target, slot);
}
void GovernorMergePreview::Merge(GameMetaStateEntity& target) { GovernorViewContextExt::ExecuteTraitAddMerge(target); }

// A better trait

void GovernorTraitUpgradePreview::SetData(GameMetaStateEntity* target, const std::string& traitId) {
    // Set before the target, because SetTarget may refresh at once and Refresh looks up this
    // trait.
    traitId_ = traitId;
    SetTarget(target);
}

void GovernorTraitUpgradePreview::FollowSituation() {
    GovernorDonorsPreview::FollowSituation();
    // The trait has to change together with the target, before OnEnabled refreshes.
    traitId_ = GovernorViewContextExt::GetTargetTrait();
}

void GovernorTraitUpgradePreview::Refresh() {
    GameMetaStateEntity* const target = Target();
    const int* const degree = target ? target->governorTraits().Degree.Find(traitId_) : nullptr;
    // Without a target, without the trait or at the highest degree there is nothing to upgrade, so
    // the whole preview hides. Refresh does not switch it on again, and hiding also ends the
    // observation.
    if (!degree || *degree >= BalanceData::GOV_TRAIT_MAX_DEGREE) return Object().SetActive(false);

    // A merge raises the trait by one degree: from 1 the title names 2 and the description names
    // 1.
    const int better = *degree + 1;
    header_->SetText(T("Governor/Trait/Upgrade", TraitAt(traitId_, better)) + "\n" +
                     T("Governor/Trait/UpgradeDesc", TraitAt(traitId_, *degree)));
    const auto donors = ShowDonors(*target);
    // The trait is fixed from the start, so two donors are enough here and no choice among traits
    // is needed.
    const bool isReady = donors[0] && donors[1];
    newTraitLine_->SetActive(isReady);
    mergeButton_->SetInteractable(isReady);
    if (!isReady) return;
    newTraitIcons_->SetData(*target, traitId_, better);
    newTraitName_->SetText(Format("<color={0}>{1}</color>", GovernorTexts::DegreeColorTag(better),
                                  GovernorTraitExt::GetTraitName(traitId_)));
    newGovernorLevel_->SetText(GovernorTexts::DegreeName(*degree) + "<br>-> " + GovernorTexts::DegreeName(better));
}

GameMetaStateEntity* GovernorTraitUpgradePreview::DonorIn(GameMetaStateEntity& target, int slot) const {
    return GovernorTraitUpgradePreselectExt::GetAndValidateMergePreselect(Meta(), target, slot, traitId_);
}
void GovernorTraitUpgradePreview::RemoveDonor(GameMetaStateEntity& target, int slot) {
    GovernorTraitUpgradePreselectExt::RemoveTraitMergeSelection(target, slot, traitId_);
}
void GovernorTraitUpgradePreview::AskForDonor(GameMetaStateEntity& target, int slot) {
    GovernorViewContextExt::SetTierMergeSelectMode(&target, slot, traitId_);
}
void GovernorTraitUpgradePreview::Merge(GameMetaStateEntity& target) {
    GovernorViewContextExt::ExecuteTraitUpgradeMerge(target, traitId_);
}

const engine::Registered<GovernorDonorView> kGovernorDonorView{"GovernorDonorView"};
const engine::Registered<GovernorMergePreview> kGovernorMergePreview{
    "GovernorMergePreview", {{"follows", &GovernorMergePreview::autoUpdateInSubview}}};
const engine::Registered<GovernorTraitUpgradePreview> kGovernorTraitUpgradePreview{
    "GovernorTraitUpgradePreview", {{"follows", &GovernorTraitUpgradePreview::autoUpdateInSubview}}};

}  // namespace game
