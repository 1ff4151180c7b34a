#include "game/rules/economy/network/NodeKind.h"

#include "game/content/BalanceTools.h"
#include "game/content/Transport.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"

namespace game {

NodeKind KindOf(BuildingType type) {
    if (BuildingTypeTools::IsLandConnector(type) || type == BuildingType::TradingPost) return NodeKind::Hop;
    const bool collects = BalanceTools::IsCollectorBuilding(type) || type == BuildingType::VillageCenter;
    return collects ? NodeKind::Sink : NodeKind::Producer;
}

std::vector<ResourceType> CollectedResources(const GameEntity& cell) {
    const BuildingType type = GridEntityExt::GetBuildingType(&cell);
    if (type == BuildingType::Academy || GameRules::IsNeutralVillageCenter(&cell))
        return EconomyUtils::CollectedResourcesForGovernorQuest(cell);
    return BalanceTools::CollectedResourceTypesForBuildingType(type);
}

}  // namespace game
