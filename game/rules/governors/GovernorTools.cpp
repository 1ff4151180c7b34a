#include "game/rules/governors/GovernorTools.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"

namespace game {

GameMetaStateEntity* GovernorTools::GetGovernorInTraining(Contexts& contexts, const GameEntity& academy) {
    if (GridEntityExt::GetBuildingType(&academy) != BuildingType::Academy) return nullptr;
    for (GameMetaStateEntity* item :
         contexts.gameMetaState->GetEntitiesWithGridPosition(GridEntityExt::GetCellPosition(academy))) {
        if (item->hasGovernorTraits() && item->hasResourceTable() && !item->isItemConsumed()) return item;
    }
    return nullptr;
}

}  // namespace game
