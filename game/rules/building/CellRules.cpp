#include "game/rules/building/CellRules.h"

#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"

namespace game {

bool GridEntityExt::IsResourceConverter(const GameEntity& cell) {
    return cell.hasBuilding() && BalanceTools::IsConverter(cell.building().Data);
}
bool GridEntityExt::IsCollectorBuilding(const GameEntity& cell) {
    return BalanceTools::IsCollectorBuilding(GetBuildingType(&cell));
}
bool GridEntityExt::IsProductionBuilding(const GameEntity& cell) {
    return BalanceTools::ProducedResource(GetBuildingType(&cell)) != ResourceType::Count;
}
bool GridEntityExt::IsBandit(const GameEntity& cell) { return BalanceTools::IsBandit(GetBuildingType(&cell)); }

bool GridEntityExt::WantsOverloadTest(const GameEntity& cell) {
    if (IsLandConnector(cell) || BalanceTools::IsGlobalResourceProvider(GetBuildingType(&cell))) return true;
    return IsResourceConverter(cell) && cell.hasResourceConverter() &&
           cell.resourceConverter().ConsumptionPerSecond.Count() > 1;
}

}  // namespace game
