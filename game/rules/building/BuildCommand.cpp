#include "game/rules/building/BuildCommand.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

using State = IsBuildCommandExecutable_State;

bool BuildCommand::IsAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type, bool forceReplace) {
    if (GridEntityExt::IsBandit(cell)) return false;  // they must be fought
    const State permission = GameRules::IsBuildingAllowed(contexts, cell, type);
    if (HasAll(permission, State::ForbiddenByQuest)) return false;  // nor may anything grow there
    const bool isOccupied = permission == State::OccupiedWithOtherBuilding;
    if (!isOccupied && !HasAny(permission, State::Executable | State::Upgradable)) return false;

    const BuildingType present = GridEntityExt::GetBuildingType(&cell);
    const bool isOther = type != present;
    // Land is claimed once, with what stands there.
    const bool isSettlement = type == BuildingType::Settlement;
    if (cell.isPlayerOwned() ? isSettlement : isOther && !isSettlement) return false;
    if (isOther && TerrainTools::IsOnlyWay(*contexts.game, cell)) return false;
    if (GameRules::HasNeutralVillageBuilding(&cell) &&
        !VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false)) {
        return false;
    }
    const bool replaces = isOccupied && cell.hasBuilding() && isOther;
    return !replaces || present == BuildingType::Settlement || forceReplace;
}

bool BuildCommand::CanOffer(Contexts& contexts, const GameEntity* cell, BuildingType type) {
    return cell && GridEntityExt::GetBuildingType(cell) != type && IsAllowed(contexts, *cell, type, true);
}

bool BuildCommand::CanPlace(Contexts& contexts, const GameEntity* cell, BuildingType type) {
    if (!CanOffer(contexts, cell, type)) return false;
    const int nextLevel = EconomyUtils::DetermineNextLevel(*cell, type);
    return BalanceTools::GetPurchasableLevels(type, nextLevel, 1, contexts) > 0 &&
           EconomyUtils::CanPayFromGlobal(*contexts.game, EconomyUtils::BuildCost(*cell, type, nextLevel, 1, contexts));
}

bool BuildCommand::CanOrder(Contexts& contexts, BuildingType type) {
    const State state = contexts.input->isBuildCommandExecutable().IsExecutable.ValueOr(type, State{});
    return state == State::OccupiedWithOtherBuilding || HasAll(state, State::Executable);
}

}  // namespace game
