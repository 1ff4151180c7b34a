#include <algorithm>

#include "game/entities/CellStateTools.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/TerrainTools.h"

namespace game {
namespace {

bool IsListed(const std::vector<HexCoord>& list, HexCoord place) {
    return std::ranges::find(list, place) != list.end();
}

bool MayEnter(const GameEntity& cell, const FloodfillState& state) {
    if (GameRules::IsBlockerTerrain(cell)) return false;
    return cell.isPlayerOwned() || state.IgnorePlayerOwnership ||
           (state.AllowNeutralVillageTiles &&
            CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage));
}

}  // namespace

void FloodfillState::ResetState() {
    FloodFillCurrent.clear();
    FloodFillNext.clear();
    HasConnectorOnPathCurrent.clear();
    HasConnectorOnPathNext.clear();
    ExpandFrom.clear();
    FloodFillSeen.clear();
    Connectors.clear();
    ConnectorDistance.clear();
    Expansions = 0;
}

void TerrainTools::SeedFloodFill(GameContext& game, HexCoord start, FloodfillState& state,
                                 std::span<const HexCoord> extraBlackList) {
    state.BlackList.insert(state.BlackList.end(), extraBlackList.begin(), extraBlackList.end());
    state.FloodFillCurrent.push_back(start);
    state.HasConnectorOnPathCurrent.push_back(false);
    state.FloodFillSeen.insert(start);
    ExpandFloodFill(game, 0, state);
    SwapFloodFill(state);
}

void TerrainTools::ExpandFloodFill(GameContext& game, size_t index, FloodfillState& state) {
    const HexCoord from = state.FloodFillCurrent[index];
    const TerrainType terrain = game.terrainData().Data[from];
    if (GameRules::IsBlockerTerrain(terrain)) return;

    const EntityGrid& cells = game.terrainEntityGrid().Grid;
    const GameEntity* cell = cells[from].Get();
    const bool needsConnector = terrain == TerrainType::Mountain || terrain == TerrainType::Water;
    if (needsConnector && !(cell && GridEntityExt::IsLandConnector(*cell))) return;

    for (const HexCoord direction : GridExt::NEIGHBOURS) {
        const HexCoord place = from + direction;
        if (needsConnector && !CheckDestConnectorDirectionValid(*cell, direction)) continue;
        if (!cells.Contains(place) || state.FloodFillSeen.contains(place) || IsListed(state.BlackList, place)) continue;
        const GameEntity* next = cells[place].Get();
        if (!next || !MayEnter(*next, state) || !CheckDestConnectorDirectionValid(*next, direction)) continue;

        if (needsConnector && !IsListed(state.Connectors, from)) {
            state.Connectors.push_back(from);
            state.ConnectorDistance.push_back(state.Expansions);
        }
        state.FloodFillNext.push_back(place);
        state.HasConnectorOnPathNext.push_back(needsConnector || state.HasConnectorOnPathCurrent[index]);
        state.FloodFillSeen.insert(place);
    }
}

void TerrainTools::FloodFillMarkExpandFrom(size_t index, FloodfillState& state) { state.ExpandFrom.push_back(index); }

void TerrainTools::ExpandFloodFillFromMarked(GameContext& game, FloodfillState& state) {
    for (const size_t index : state.ExpandFrom) ExpandFloodFill(game, index, state);
    state.ExpandFrom.clear();
}

void TerrainTools::SwapFloodFill(FloodfillState& state) {
    state.FloodFillCurrent.clear();
    state.HasConnectorOnPathCurrent.clear();
    std::swap(state.FloodFillCurrent, state.FloodFillNext);
    std::swap(state.HasConnectorOnPathCurrent, state.HasConnectorOnPathNext);
    ++state.Expansions;
}

bool TerrainTools::CheckDestConnectorDirectionValid(const GameEntity& cell, HexCoord direction) {
    if (!GridEntityExt::IsLandConnector(cell)) return true;
    const HexCoord axis = GridEntityExt::GetLandConnectorDirection(cell);
    return direction == axis || direction == axis * -1;
}

}  // namespace game
