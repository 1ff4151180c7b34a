#include "game/rules/building/CollectionAutomation.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/building/ContentUnlockTools.h"

namespace game {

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

ResourceList BalanceTools::BuildingCollectionAutomationCost(Contexts& contexts, BuildingType type) {
    const auto automated = contexts.cache->groupCache().BuildingCollectionAutomationPriceGroup->GetEntities();
    const auto count =
        std::ranges::count_if(automated, [type](const GameEntity* cell) { return cell->building().Data == type; });
    return BuildingCollectionAutomationCost(type, static_cast<int>(count));
}

}  // namespace game
