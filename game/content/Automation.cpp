#include "game/content/Automation.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/content/Production.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/features/map/ContentUnlockTools.h"

namespace game {

ResourceList BalanceTools::BuildingProductionAutomationPrice(BuildingType type) {
    switch (type) {
        case BuildingType::Shaman:
            return {{ResourceType::Wood, 500'000'000}, {ResourceType::Science, 1800}};
        case BuildingType::Foodgatherer:
            return {{ResourceType::Food, 1.3}};
        case BuildingType::Woodcutter:
            return {{ResourceType::Wood, 113.35}};
        default:
            return UpgradeCost(type, 17, 2);
    }
}

bool BalanceTools::BuildingCollectionAutomationAvailable(Contexts& contexts, BuildingType type,
                                                         BuildingType& missingStore) {
    missingStore = BuildingType::Count;
    if (!contexts.gameMetaState->hasContentLockState()) return false;
    const ResourceType product = ProducedResource(type);
    for (const BuildingType store : {BuildingType::FoodStore, BuildingType::Stockpile, BuildingType::Library}) {
        if (std::ranges::find(Data().CollectedResources.at(store), product) ==
            Data().CollectedResources.at(store).end())
            continue;
        missingStore = store;
        break;
    }
    if (!ContentUnlockTools::IsUnlocked(*contexts.gameMetaState, missingStore)) return false;
    const auto stores = contexts.game->GetGroup(GameMatcher::GlobalResourceProvider)->GetEntities();
    return std::ranges::any_of(stores, [missingStore](const GameEntity* store) {
        return store->isPlayerOwned() && store->hasBuilding() && store->building().Data == missingStore;
    });
}

ResourceList BalanceTools::BuildingCollectionAutomationCost(BuildingType type, int automated) {
    if (type == BuildingType::Library) return {{ResourceType::Science, 2100213.2}};
    if (type == BuildingType::Woodcutter) return {{ResourceType::Wood, 10365}};
    return automated <= 9 ? UpgradeCost(type, 30, 2) : CoreBuildCost(type, automated + 1);
}

ResourceList BalanceTools::BuildingCollectionAutomationCost(Contexts& contexts, BuildingType type) {
    const auto automated = contexts.cache->groupCache().BuildingCollectionAutomationPriceGroup->GetEntities();
    const auto count =
        std::ranges::count_if(automated, [type](const GameEntity* cell) { return cell->building().Data == type; });
    return BuildingCollectionAutomationCost(type, static_cast<int>(count));
}

}  // namespace game
