#include "game/content/Automation.h"

#include "game/content/BuildingCosts.h"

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

ResourceList BalanceTools::BuildingCollectionAutomationCost(BuildingType type, int automated) {
    if (type == BuildingType::Library) return {{ResourceType::Science, 2100213.2}};
    if (type == BuildingType::Woodcutter) return {{ResourceType::Wood, 10365}};
    return automated <= 9 ? UpgradeCost(type, 30, 2) : CoreBuildCost(type, automated + 1);
}

}  // namespace game
