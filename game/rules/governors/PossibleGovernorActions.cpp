#include "game/rules/governors/PossibleGovernorActions.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "game/content/BalanceData.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/governors/GovernorTools.h"

namespace game {
namespace {

GovernorClass ClassOf(const GameMetaStateEntity& governor) {
    return TxProductIdExt::GetGovernorClass(governor.txProductId().Data);
}

/// Adds whoever lacks a trait that two of the others can give away.
void FindAddable(std::span<GameMetaStateEntity* const> group, OrderedSet<EntityRef<GameMetaStateEntity>>& found) {
    constexpr size_t kDonors = 2;
    if (group.size() <= kDonors) return;
    OrderedMap<std::string_view, size_t> donors;
    for (const GameMetaStateEntity* governor : group) {
        if (governor->isLockMark()) continue;
        for (const auto& [id, roll] : governor->governorTraits().Roll) ++donors[id];
    }
    for (GameMetaStateEntity* governor : group) {
        const bool isAddable = std::ranges::any_of(donors, [&](const auto& trait) {
            return trait.second >= kDonors && !governor->governorTraits().Roll.contains(std::string(trait.first));
        });
        if (isAddable) found.insert(governor);
    }
}

}  // namespace

const OrderedSet<EntityRef<GameMetaStateEntity>>& GovernorMergeUpgradeCacheBuilder::BuildCache(Contexts& contexts) {
    const auto governors = GovernorTools::GetLivingGovernors(*contexts.gameMetaState);
    contexts.cache->ReplacePossibleGovernorActionsCache(FindAddableTraits(governors), FindUpgradableTraits(governors));
    return contexts.cache->possibleGovernorActionsCache().TierUpgradable;
}

OrderedSet<EntityRef<GameMetaStateEntity>> GovernorMergeUpgradeCacheBuilder::FindAddableTraits(Governors governors) {
    std::map<std::pair<int, GovernorClass>, std::vector<GameMetaStateEntity*>> groups;
    for (GameMetaStateEntity* governor : governors) {
        const int tier = governor->governorTraits().GetTier();
        if (!governor->isItemConsumed() && tier < BalanceData::GOV_MAX_TIER)
            groups[{tier, ClassOf(*governor)}].push_back(governor);
    }
    OrderedSet<EntityRef<GameMetaStateEntity>> found;
    for (const auto& [kind, group] : groups) FindAddable(group, found);
    return found;
}

OrderedMap<EntityRef<GameMetaStateEntity>, std::vector<std::string>>
GovernorMergeUpgradeCacheBuilder::FindUpgradableTraits(Governors governors) {
    std::map<std::tuple<GovernorClass, std::string_view, int>, int> unlocked;
    const auto forEachTrait = [&](const auto& act) {
        for (GameMetaStateEntity* governor : governors) {
            const GovernorClass kind = ClassOf(*governor);
            for (const auto& [id, degree] : governor->governorTraits().Degree) {
                if (degree < BalanceData::GOV_TRAIT_MAX_DEGREE) act(*governor, id, unlocked[{kind, id, degree}]);
            }
        }
    };
    forEachTrait([](const GameMetaStateEntity& governor, const std::string&, int& count) {
        count += !governor.isLockMark();
    });
    OrderedMap<EntityRef<GameMetaStateEntity>, std::vector<std::string>> found;
    forEachTrait([&](GameMetaStateEntity& governor, const std::string& id, int count) {
        const int partners = std::min(2, count - !governor.isLockMark());
        if (partners <= 0) return;
        std::vector<std::string>& traits = found[&governor];
        traits.insert(traits.end(), static_cast<size_t>(partners), id);
    });
    return found;
}

bool PossibleGovernorActionsCacheExt::IsGovernorUpgradable(Contexts& contexts, GameMetaStateEntity& governor) {
    CacheContext& cache = *contexts.cache;
    return cache.hasPossibleGovernorActionsCache() &&
           cache.possibleGovernorActionsCache().TierUpgradable.contains(&governor);
}

int PossibleGovernorActionsCacheExt::IsGovernorTraitUpgradable(Contexts& contexts, GameMetaStateEntity& governor,
                                                               const std::string& traitId) {
    CacheContext& cache = *contexts.cache;
    if (!cache.hasPossibleGovernorActionsCache()) return 0;
    const auto* const traits = cache.possibleGovernorActionsCache().TraitUpgradable.Find(&governor);
    return traits ? static_cast<int>(std::ranges::count(*traits, traitId)) : 0;
}

}  // namespace game
