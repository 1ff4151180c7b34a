#include "game/rules/land/ClaimCommand.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

namespace {

/// The bridge or tunnel that is missing before the cell, and where; Count when there is none to build.
struct MissingConnector {
    HexCoord place;
    BuildingType type = BuildingType::Count;
};
MissingConnector FindMissingConnector(Contexts& contexts, const GameEntity& target) {
    if (!GridEntityExt::IsUnlockableWithConnector(target) || !target.lockState().MissingConnectorPos) return {};
    const HexCoord place = *target.lockState().MissingConnectorPos;
    const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, place);
    if (!cell || !cell->hasTerrain()) return {};
    return {place,
            LandConnectors::GetConnectorFromTo(cell->terrain().Type, place, GridEntityExt::GetCellPosition(target))};
}

}  // namespace

void CreateClaimCommand(Contexts& contexts, const GameEntity* targetCell) {
    if (!targetCell) return;
    const HexCoord target = GridEntityExt::GetCellPosition(*targetCell);
    BuildingType type = BuildingType::Settlement;
    int amount = 0, delay = 0;
    if (targetCell->hasBuilding() && VillageTools::IsFreelyClaimableVillageTile(contexts, targetCell, false)) {
        type = targetCell->building().Data;
    } else if (const MissingConnector missing = FindMissingConnector(contexts, *targetCell);
               missing.type != BuildingType::Count) {
        contexts.input->CreateEntity()->AddBuildInputCommand(missing.place, missing.type, 1, false, 0);
        amount = 1;
        delay = 2;  // by then the connector is being built
    }
    contexts.input->CreateEntity()->AddBuildInputCommand(target, type, amount, true, delay);
}

bool CanClaim(Contexts& contexts, const GameEntity& cell) {
    if (cell.isPlayerOwned() || cell.hasConstruction()) return false;
    const bool isFree = VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false);
    const BuildingType type = isFree && cell.hasBuilding() ? cell.building().Data : BuildingType::Settlement;
    ResourceList cost;
    if (!isFree) cost = EconomyUtils::BuildCost(cell, type, 1, 1, contexts);

    const MissingConnector missing = FindMissingConnector(contexts, cell);
    if (missing.type != BuildingType::Count) {
        const GameEntity& place = *GridEntityExt::GetGridEntity(*contexts.game, missing.place);
        const bool isOnlyCutOff = GameRules::IsBuildingAllowed(contexts, cell, type) ==
                                  IsBuildCommandExecutable_State::Locked;
        if (!isOnlyCutOff || !BuildCommand::IsAllowed(contexts, place, missing.type, false)) return false;
        cost.AddResources(EconomyUtils::BuildCost(place, missing.type, 1, 1, contexts));
    } else if (!BuildCommand::IsAllowed(contexts, cell, type, true)) {
        return false;
    }
    return EconomyUtils::CanPayFromGlobal(*contexts.game, cost);
}

}  // namespace game
