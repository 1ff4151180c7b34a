#pragma once
#include <string>
#include <vector>

namespace game {

class GameMetaStateContext;
class GameMetaStateEntity;

// The donors that the player has picked for a merge. The target keeps them, also over a restart. There are two slots,
// 0 and 1; a pick that is no longer possible is dropped when somebody asks for it, and the next one moves up.

/// Donors who both have a trait that the target lacks.
namespace GovernorTraitAddMergePreselectExt {

/// Their item ids, in the order of the slots.
std::vector<int> GetMergePreselects(const GameMetaStateEntity& target);
int GetMergeSelectionCount(const GameMetaStateEntity& target);
/// None for an empty slot.
GameMetaStateEntity* GetAndValidateMergePreselect(GameMetaStateContext& meta, GameMetaStateEntity& target, int slot);

/// A third donor takes the place of the second.
void AddMergeSelection(GameMetaStateContext& meta, GameMetaStateEntity& target, const GameMetaStateEntity& donor);
void RemoveGovernorMergeSelection(GameMetaStateEntity& target, int slot);
void ClearMergePreselect(GameMetaStateEntity& target, bool notify);
/// After the merge.
void RemoveTraitAddPreselect(GameMetaStateEntity& target);

/// What both donors have and the target lacks; none as long as one is missing.
std::vector<std::string> GetPossibleTraitsWithSelectedMerges(GameMetaStateContext& meta,
                                                             const GameMetaStateEntity& target);
/// Whether he has something for the target that the first donor has, too.
bool CanAddGovernorToMerge(GameMetaStateContext& meta, const GameMetaStateEntity* candidate,
                           GameMetaStateEntity* target);
bool CanReplaceGovernorToMerge(const GameMetaStateEntity& candidate, const GameMetaStateEntity& target);
/// Whether the target could get the trait, as far as the first donor is concerned.
bool IsTraitPossibleForGovUpgradeMerging(GameMetaStateContext& meta, const GameMetaStateEntity* target,
                                         const std::string& traitId);

}  // namespace GovernorTraitAddMergePreselectExt

/// Donors who have one of the target's traits in the same degree. Each trait has its own.
namespace GovernorTraitUpgradePreselectExt {

GameMetaStateEntity* GetAndValidateMergePreselect(GameMetaStateContext& meta, GameMetaStateEntity& target, int slot,
                                                  const std::string& traitId);

void AddMergeSelection(GameMetaStateEntity& target, const std::string& traitId, const GameMetaStateEntity& donor);
void RemoveTraitMergeSelection(GameMetaStateEntity& target, int slot, const std::string& traitId);
void ClearMergePreselect(GameMetaStateEntity& target, const std::string& traitId, bool notify);
/// After a merge: of all traits.
void RemoveTraitUpgradePreselect(GameMetaStateEntity& target);

/// Whether there is also a free slot for him.
bool CanAddGovernorToMerge(GameMetaStateContext& meta, const GameMetaStateEntity& candidate,
                           GameMetaStateEntity& target, const std::string& traitId);
bool CanReplaceGovernorToMerge(const GameMetaStateEntity& candidate, const GameMetaStateEntity& target,
                               const std::string& traitId);

}  // namespace GovernorTraitUpgradePreselectExt
}  // namespace game
