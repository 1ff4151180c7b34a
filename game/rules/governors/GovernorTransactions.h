#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace game {

class GameMetaStateContext;
class GameMetaStateEntity;

/// What happens to governors, as the log of transactions keeps it.
namespace TransactionTools {

/// A governor on offer becomes the player's. None for any other.
GameMetaStateEntity* MakeGovernorPermanent(GameMetaStateContext& meta, GameMetaStateEntity& governor, bool byDeveloper);

// Merges. The donors are used up. Both answer false, and change nothing, when the merge is not possible.
bool GovernorTraitAddTransaction(GameMetaStateContext& meta, GameMetaStateEntity* target, GameMetaStateEntity* donor1,
                                 GameMetaStateEntity* donor2, const std::string& traitId);
bool GovernorTraitUpgradeTransaction(GameMetaStateContext& meta, GameMetaStateEntity* target,
                                     GameMetaStateEntity* donor1, GameMetaStateEntity* donor2,
                                     const std::string& traitId);

// After a tool was applied to a governor.
void CreateRerollTransaction(GameMetaStateContext& meta, const GameMetaStateEntity& target, const std::string& traitId,
                             const GameMetaStateEntity& item, bool isMaxRoll);
void CreateRemoveTransaction(GameMetaStateContext& meta, const GameMetaStateEntity& target, const std::string& traitId,
                             const GameMetaStateEntity& item);
/// None when nobody knows.
std::optional<int> GetNumRollsSinceLastTraitMaxRoll(GameMetaStateContext& meta);

// The player's shift of the governor clock.
/// In gems; the first one is free.
int GetPriceForGovernorUserTimeShift(GameMetaStateContext& meta);
/// Nothing happens without the gems.
void CreateGovernorUserTimeOffsetTx(GameMetaStateContext& meta, int64_t startUtcSeconds, int shiftSeconds);

}  // namespace TransactionTools

/// How often tools were applied to a governor.
namespace ItemsAppliedExt {

/// The key under which an item counts; an error for any but rerolls.
std::string_view MapProductId(std::string_view productId);
int GetAppliedRerolls(const GameMetaStateEntity& governor, bool upRoll);
void IncAppliedRerolls(GameMetaStateEntity& governor, bool upRoll);
/// A governor bears one of them.
int GetAppliedUngentleRemoves(const GameMetaStateEntity& governor);
void GiveHeadache(GameMetaStateEntity& governor);

}  // namespace ItemsAppliedExt
}  // namespace game
