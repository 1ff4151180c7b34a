#include "game/features/map/ClaimCommand.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/features/map/LandConnectors.h"
#include "game/features/villages/VillageTools.h"

namespace game {

void CreateClaimCommand(Contexts& contexts, const GameEntity* targetCell) {
    if (!targetCell) return;
    const HexCoord target = GridEntityExt::GetCellPosition(*targetCell);
    BuildingType type = BuildingType::Settlement;
    int amount = 0, delay = 0;
    if (targetCell->hasBuilding() && VillageTools::IsFreelyClaimableVillageTile(contexts, targetCell, false)) {
        type = targetCell->building().Data;
    } else if (GridEntityExt::IsUnlockableWithConnector(*targetCell) && targetCell->lockState().MissingConnectorPos) {
        const HexCoord place = *targetCell->lockState().MissingConnectorPos;
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, place);
        const BuildingType connector = cell && cell->hasTerrain()
                                           ? LandConnectors::GetConnectorFromTo(cell->terrain().Type, place, target)
                                           : BuildingType::Count;
        if (connector != BuildingType::Count) {
            contexts.input->CreateEntity()->AddBuildInputCommand(place, connector, 1, false, 0);
            amount = 1;
            delay = 2;  // by then the connector is being built
        }
    }
    contexts.input->CreateEntity()->AddBuildInputCommand(target, type, amount, true, delay);
}

}  // namespace game
