#include "game/rules/governors/PossibleGovernorActions.h"

#include <algorithm>
#include <array>
#include <map>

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
    constexpr int kDonors = 2;
    if (group.size() <= kDonors) return;
    OrderedMap<std::string_view, int> donors;
    for (const GameMetaStateEntity* governor : group) {
        if (governor->isLockMark()) continue;
        for (const auto& [id, roll] : governor->governorTraits().Roll) ++donors[id];
    }
    const auto offered = std::ranges::count_if(donors, [](const auto& trait) { return trait.second >= kDonors; });
    for (GameMetaStateEntity* governor : group) {
        const auto known = std::ranges::count_if(governor->governorTraits().Roll, [&](const auto& trait) {
            return donors.ValueOr(trait.first, 0) >= kDonors;
        });
        if (known < offered) found.insert(governor);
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
    constexpr size_t kClasses = 3, kDegrees = BalanceData::GOV_TRAIT_MAX_DEGREE;
    OrderedMap<std::string_view, std::array<std::array<int, kDegrees>, kClasses>> unlocked;
    const auto forEachTrait = [&](const auto& act) {
        for (GameMetaStateEntity* governor : governors) {
            const auto kind = static_cast<size_t>(ClassOf(*governor));
            for (const auto& [id, degree] : governor->governorTraits().Degree) {
                const auto place = static_cast<size_t>(degree);
                if (place < kDegrees) act(*governor, id, unlocked[id].at(kind)[place]);
            }
        }
    };
    forEachTrait(
        [](const GameMetaStateEntity& governor, const std::string&, int& count) { count += !governor.isLockMark(); });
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
