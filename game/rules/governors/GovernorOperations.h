#pragma once
#include <string>

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;
class MersenneTwister;

/// What changes a governor's traits. Each answers whether it was possible; if not, nothing has changed. The screens use
/// the merges of GovernorTransactions.h, which write the log.
namespace GovernorTools {

/// Rolls the trait again, or all of them, as the item says; `item` is used up.
bool ApplyRerollTraitItem(GameMetaStateContext& meta, GameMetaStateEntity& target, const std::string& traitId,
                          GameMetaStateEntity* item);
/// The best of `luck` rolls. Answers whether a plain one reached the maximum.
bool PerformTraitReroll(GameMetaStateEntity& target, const std::string& traitId, int luck, bool upRoll,
                        int rollsSinceMax, MersenneTwister& random);
bool ApplyRemoveTraitItem(GameMetaStateContext& meta, GameMetaStateEntity& target, const std::string& traitId,
                          GameMetaStateEntity* item);

/// Gives the target a trait that both donors have, the better of each.
bool AddTrait(GameMetaStateEntity& target, GameMetaStateEntity& donor1, GameMetaStateEntity& donor2,
              const std::string& traitId);
/// Raises the degree of a trait that all three have in the same.
bool UpgradeTrait(GameMetaStateEntity& target, GameMetaStateEntity& donor1, GameMetaStateEntity& donor2,
                  const std::string& traitId);

/// For developers: no governor has ever been.
void ClearGovs(Contexts& contexts);

}  // namespace GovernorTools
}  // namespace game
