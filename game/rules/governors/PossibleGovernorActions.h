#pragma once
#include <span>
#include <string>
#include <vector>

#include "game/entities/framework/Entity.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;
class GameMetaStateEntity;

/// Which merges the player's governors make possible. Whoever shows them builds the cache anew with each refresh.
namespace GovernorMergeUpgradeCacheBuilder {

using Governors = std::span<GameMetaStateEntity* const>;

/// Answers the governors that could get one more trait.
const OrderedSet<EntityRef<GameMetaStateEntity>>& BuildCache(Contexts& contexts);

OrderedSet<EntityRef<GameMetaStateEntity>> FindAddableTraits(Governors governors);
/// A trait with two partners or more is listed twice.
OrderedMap<EntityRef<GameMetaStateEntity>, std::vector<std::string>> FindUpgradableTraits(Governors governors);

}  // namespace GovernorMergeUpgradeCacheBuilder

namespace PossibleGovernorActionsCacheExt {

bool IsGovernorUpgradable(Contexts& contexts, GameMetaStateEntity& governor);
/// 2 when the trait can be upgraded now, 1 when one more partner is missing, else 0.
int IsGovernorTraitUpgradable(Contexts& contexts, GameMetaStateEntity& governor, const std::string& traitId);

}  // namespace PossibleGovernorActionsCacheExt
}  // namespace game
