#include "engine/audio/Audio.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/building/BuildEventProcessor.h"
#include "game/rules/building/DestroyBuilding.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/InputCommandProcessor.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

bool CanDestroyBuilding(Contexts& contexts, const GameEntity& cell) {
    return cell.hasBuilding() && !cell.hasConstruction() && cell.isPlayerOwned() &&
           !GameRules::IsPermanentMapBuilding(cell) &&
           !VillageTools::IsPartOfPartiallyCapturedNeutralVillage(contexts, cell);
}

bool CanTearDown(Contexts& contexts, const GameEntity& cell, bool payForVillage) {
    if (!CanDestroyBuilding(contexts, cell)) return false;
    if (TerrainTools::IsOnlyWay(*contexts.game, cell)) return false;
    if (cell.building().Data != BuildingType::VillageCenter) return true;
    const ResourceList price = VillageTools::PriceToRepayVillage(contexts, cell).value_or(ResourceList{});
    return !(price.Sum() > 0) || (payForVillage && EconomyUtils::CanPayFromGlobal(*contexts.game, price));
}

bool CanGiveBack(Contexts& contexts, const GameEntity& cell) {
    return CanDestroyBuilding(contexts, cell) && !IsLastGrassland(*contexts.game, cell) &&
           TerrainTools::CheckConnectivity(*contexts.game, cell);
}

bool IsOpenGrassland(const GameEntity& land) {
    return land.hasTerrain() && land.terrain().Type == TerrainType::Grassland &&
           !GameRules::IsPermanentMapBuilding(land);
}

bool IsLastGrassland(GameContext& game, const GameEntity& cell) {
    int count = 0;
    for (const GameEntity* land : game.GetGroup(GameMatcher::PlayerOwned)->GetEntities())
        count += IsOpenGrassland(*land);
    return IsOpenGrassland(cell) && count == 1;
}

/// Tears buildings down to empty land, and gives empty land back. The player's land stays in one piece.
class DestroyBuildingInputCommandProcessor : public InputCommandProcessor {
public:
    explicit DestroyBuildingInputCommandProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::DestroyBuildingInputCommand), game_(*contexts.game) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            if (!command->hasPosition()) continue;
            const engine::Vector3 place = command->position().Pos;
            GameEntity* cell =
                GridEntityExt::GetGridEntitySafe(game_, {static_cast<int>(place.x), static_cast<int>(place.y)});
            if (!cell || !CanDestroyBuilding(contexts_, *cell)) continue;
            const bool isEmptyLand = cell->building().Data == BuildingType::Settlement;
            const bool done =
                isEmptyLand ? GiveBack(*cell) : TearDown(*cell, command->destroyBuildingInputCommand().PayForVillage);
            if (done) engine::Audio::Play("building_destroy");
        }
    }

    bool TearDown(GameEntity& cell, bool payForVillage) {
        if (!CanTearDown(contexts_, cell, payForVillage)) return false;
        if (cell.building().Data == BuildingType::VillageCenter) VillageTools::RepayVillage(contexts_, cell);
        BuildEventProcessorTools::ValidateResourceTable(contexts_, cell, BuildingType::Settlement);
        cell.ReplaceBuilding(BuildingType::Settlement);
        StopWork(cell);
        CellStateTools::RemoveCellStateFlags(cell, CellStates::OutputStorageFull | CellStates::IngressStalled |
                                                       CellStates::ReCheckIngress |
                                                       CellStates::ResourceCollectorOverCommitTarget);
        if (cell.hasLevel()) cell.ReplaceLevel(1);
        return true;
    }

    bool GiveBack(GameEntity& cell) {
        if (!CanGiveBack(contexts_, cell)) return false;
        cell.RemoveBuilding();
        cell.ReplaceLockState(LockStates::Unlockable, {});
        StopWork(cell);
        cell.isPlayerOwned(false);
        CellStateTools::RemoveCellStateFlags(cell, CellStates::AffectedByVillage);
        if (cell.hasLevel()) cell.RemoveLevel();
        // Its panel is another one now.
        InputContext& input = *contexts_.input;
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        if (input.hasSelectedGridCell() && input.selectedGridCell().CellPos == place)
            input.ReplaceSelectedGridCell(place);
        return true;
    }

    static void StopWork(GameEntity& cell) {
        cell.isResourceProducerAutoStart(false);
        cell.isResourceCollectorTarget(false);
    }

    GameContext& game_;
};
SYSTEM(DestroyBuildingInputCommandProcessor)

}  // namespace game
