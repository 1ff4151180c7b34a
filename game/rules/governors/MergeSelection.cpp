#include "game/rules/governors/MergeSelection.h"

#include <algorithm>

#include "game/entities/GameMetaStateContext.h"

namespace game {
namespace {

constexpr size_t kSlots = 2;

using Donors = std::vector<int>;

/// A copy: each change puts another component in the place of the one that the target keeps.
GovernorUpgradePreselect SelectionOf(const GameMetaStateEntity& target) {
    return target.hasGovernorUpgradePreselect() ? target.governorUpgradePreselect() : GovernorUpgradePreselect{};
}

/// Everybody who watches the target is told.
void Keep(GameMetaStateEntity& target, GovernorUpgradePreselect selection) {
    target.ReplaceGovernorUpgradePreselect(std::move(selection.GovernorUpgradeMergeItemIds),
                                           std::move(selection.ChosenMergeTrait),
                                           std::move(selection.TraitMergeItemIds));
}

/// Those of one upgrade, or those for a new trait when no upgrade is named.
Donors DonorsOf(const GameMetaStateEntity& target, const std::string* upgrade) {
    const GovernorUpgradePreselect selection = SelectionOf(target);
    return upgrade ? selection.TraitMergeItemIds.ValueOr(*upgrade, {}) : selection.GovernorUpgradeMergeItemIds;
}

void RemoveDonor(GameMetaStateEntity& target, int slot, const std::string* upgrade) {
    Donors donors = DonorsOf(target, upgrade);
    if (slot < 0 || slot >= static_cast<int>(donors.size())) return;
    donors.erase(donors.begin() + slot);
    GovernorUpgradePreselect selection = SelectionOf(target);
    selection.ChosenMergeTrait.clear();
    if (!upgrade) {
        selection.GovernorUpgradeMergeItemIds = std::move(donors);
    } else if (donors.empty()) {
        selection.TraitMergeItemIds.erase(*upgrade);
    } else {
        selection.TraitMergeItemIds[*upgrade] = std::move(donors);
    }
    Keep(target, std::move(selection));
}

template <class IsValid>
GameMetaStateEntity* FindValidDonor(GameMetaStateContext& meta, GameMetaStateEntity& target, int slot,
                                    const std::string* upgrade, const IsValid& isValid) {
    for (;;) {
        const Donors donors = DonorsOf(target, upgrade);
        if (slot < 0 || slot >= static_cast<int>(donors.size())) return nullptr;
        GameMetaStateEntity* const donor = meta.GetEntityWithItemId(donors[static_cast<size_t>(slot)]);
        const bool isFree = donor && donor != &target && !donor->isLockMark() && !donor->isItemConsumed();
        if (isFree && isValid(*donor)) return donor;
        RemoveDonor(target, slot, upgrade);
    }
}

/// A third one takes the place of the second.
void Add(Donors& donors, const GameMetaStateEntity& donor) {
    const int id = donor.itemId().Value;
    if (std::ranges::find(donors, id) == donors.end()) donors.push_back(id);
    if (donors.size() > kSlots) donors.erase(donors.begin() + 1);
}

bool HasTrait(const GameMetaStateEntity& governor, const std::string& traitId) {
    return governor.hasGovernorTraits() && governor.governorTraits().Roll.contains(traitId);
}

/// What a donor has and the target lacks, in the donor's order.
std::vector<std::string> NewTraits(const GameMetaStateEntity& donor, const GameMetaStateEntity& target) {
    std::vector<std::string> ids;
    if (!donor.hasGovernorTraits()) return ids;
    for (const auto& [id, roll] : donor.governorTraits().Roll) {
        if (!HasTrait(target, id)) ids.push_back(id);
    }
    return ids;
}

/// The same for two donors; none as long as there is one.
std::vector<std::string> CommonTraits(GameMetaStateContext& meta, const Donors& donors,
                                      const GameMetaStateEntity& target) {
    if (donors.size() != kSlots) return {};
    const GameMetaStateEntity* const first = meta.GetEntityWithItemId(donors[0]);
    const GameMetaStateEntity* const second = meta.GetEntityWithItemId(donors[1]);
    if (!first || !second) return {};
    std::vector<std::string> ids = NewTraits(*first, target);
    std::erase_if(ids, [&](const std::string& id) { return !HasTrait(*second, id); });
    return ids;
}

}  // namespace

// One more trait

std::vector<int> GovernorTraitAddMergePreselectExt::GetMergePreselects(const GameMetaStateEntity& target) {
    return DonorsOf(target, nullptr);
}

int GovernorTraitAddMergePreselectExt::GetMergeSelectionCount(const GameMetaStateEntity& target) {
    return static_cast<int>(GetMergePreselects(target).size());
}

GameMetaStateEntity* GovernorTraitAddMergePreselectExt::GetAndValidateMergePreselect(GameMetaStateContext& meta,
                                                                                     GameMetaStateEntity& target,
                                                                                     int slot) {
    return FindValidDonor(meta, target, slot, nullptr, [&](const GameMetaStateEntity& donor) {
        return CanReplaceGovernorToMerge(donor, target) &&
               donor.governorTraits().GetTier() == target.governorTraits().GetTier();
    });
}

void GovernorTraitAddMergePreselectExt::AddMergeSelection(GameMetaStateContext& meta, GameMetaStateEntity& target,
                                                          const GameMetaStateEntity& donor) {
    GovernorUpgradePreselect selection = SelectionOf(target);
    Donors& donors = selection.GovernorUpgradeMergeItemIds;
    Add(donors, donor);
    if (donors.size() == kSlots) {
        const std::vector<std::string> possible = CommonTraits(meta, donors, target);
        selection.ChosenMergeTrait = possible.empty() ? "" : possible.front();
    }
    Keep(target, std::move(selection));
}

void GovernorTraitAddMergePreselectExt::RemoveGovernorMergeSelection(GameMetaStateEntity& target, int slot) {
    RemoveDonor(target, slot, nullptr);
}

void GovernorTraitAddMergePreselectExt::ClearMergePreselect(GameMetaStateEntity& target, bool notify) {
    if (GetMergeSelectionCount(target) == 0) return;
    target.governorUpgradePreselect().GovernorUpgradeMergeItemIds.clear();
    if (notify) Keep(target, {{}, {}, SelectionOf(target).TraitMergeItemIds});
}

void GovernorTraitAddMergePreselectExt::RemoveTraitAddPreselect(GameMetaStateEntity& target) {
    GovernorUpgradePreselect selection = SelectionOf(target);
    if (!selection.TraitMergeItemIds.empty()) return Keep(target, {{}, {}, std::move(selection.TraitMergeItemIds)});
    if (target.hasGovernorUpgradePreselect()) target.RemoveGovernorUpgradePreselect();
}

std::vector<std::string> GovernorTraitAddMergePreselectExt::GetPossibleTraitsWithSelectedMerges(
    GameMetaStateContext& meta, const GameMetaStateEntity& target) {
    return CommonTraits(meta, GetMergePreselects(target), target);
}

bool GovernorTraitAddMergePreselectExt::CanAddGovernorToMerge(GameMetaStateContext& meta,
                                                              const GameMetaStateEntity* candidate,
                                                              GameMetaStateEntity* target) {
    if (!candidate || !target) return false;
    const std::vector<std::string> traits = NewTraits(*candidate, *target);
    const GameMetaStateEntity* const first = GetAndValidateMergePreselect(meta, *target, 0);
    return std::ranges::any_of(traits, [first](const std::string& id) { return !first || HasTrait(*first, id); });
}

bool GovernorTraitAddMergePreselectExt::CanReplaceGovernorToMerge(const GameMetaStateEntity& candidate,
                                                                  const GameMetaStateEntity& target) {
    return !NewTraits(candidate, target).empty();
}

bool GovernorTraitAddMergePreselectExt::IsTraitPossibleForGovUpgradeMerging(GameMetaStateContext& meta,
                                                                            const GameMetaStateEntity* target,
                                                                            const std::string& traitId) {
    if (!target || !target->hasGovernorTraits() || HasTrait(*target, traitId)) return false;
    const Donors donors = GetMergePreselects(*target);
    const GameMetaStateEntity* const first = donors.empty() ? nullptr : meta.GetEntityWithItemId(donors.front());
    return !first || HasTrait(*first, traitId);
}

// A higher degree

GameMetaStateEntity* GovernorTraitUpgradePreselectExt::GetAndValidateMergePreselect(GameMetaStateContext& meta,
                                                                                    GameMetaStateEntity& target,
                                                                                    int slot,
                                                                                    const std::string& traitId) {
    return FindValidDonor(meta, target, slot, &traitId, [&](const GameMetaStateEntity& donor) {
        return CanReplaceGovernorToMerge(donor, target, traitId);
    });
}

void GovernorTraitUpgradePreselectExt::AddMergeSelection(GameMetaStateEntity& target, const std::string& traitId,
                                                         const GameMetaStateEntity& donor) {
    GovernorUpgradePreselect selection = SelectionOf(target);
    Add(selection.TraitMergeItemIds[traitId], donor);
    Keep(target, std::move(selection));
}

void GovernorTraitUpgradePreselectExt::RemoveTraitMergeSelection(GameMetaStateEntity& target, int slot,
                                                                 const std::string& traitId) {
    RemoveDonor(target, slot, &traitId);
}

void GovernorTraitUpgradePreselectExt::ClearMergePreselect(GameMetaStateEntity& target, const std::string& traitId,
                                                           bool notify) {
    if (DonorsOf(target, &traitId).empty()) return;
    target.governorUpgradePreselect().TraitMergeItemIds.erase(traitId);
    if (!notify) return;
    GovernorUpgradePreselect selection = SelectionOf(target);
    selection.ChosenMergeTrait.clear();
    Keep(target, std::move(selection));
}

void GovernorTraitUpgradePreselectExt::RemoveTraitUpgradePreselect(GameMetaStateEntity& target) {
    GovernorUpgradePreselect selection = SelectionOf(target);
    if (!selection.GovernorUpgradeMergeItemIds.empty()) {
        selection.TraitMergeItemIds.clear();
        return Keep(target, std::move(selection));
    }
    if (target.hasGovernorUpgradePreselect()) target.RemoveGovernorUpgradePreselect();
}

bool GovernorTraitUpgradePreselectExt::CanAddGovernorToMerge(GameMetaStateContext& meta,
                                                             const GameMetaStateEntity& candidate,
                                                             GameMetaStateEntity& target, const std::string& traitId) {
    return CanReplaceGovernorToMerge(candidate, target, traitId) &&
           (!GetAndValidateMergePreselect(meta, target, 0, traitId) ||
            !GetAndValidateMergePreselect(meta, target, 1, traitId));
}

bool GovernorTraitUpgradePreselectExt::CanReplaceGovernorToMerge(const GameMetaStateEntity& candidate,
                                                                 const GameMetaStateEntity& target,
                                                                 const std::string& traitId) {
    return HasTrait(candidate, traitId) && HasTrait(target, traitId) &&
           candidate.governorTraits().Degree.ValueOr(traitId, 0) == target.governorTraits().Degree.ValueOr(traitId, 0);
}

}  // namespace game
