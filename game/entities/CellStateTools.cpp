#include "game/entities/CellStateTools.h"

#include "game/entities/GameContext.h"

namespace game {

bool CellStateTools::HasAllCellStateFlags(const GameEntity& cell, CellStates flags) {
    return cell.hasCellState() && HasAll(cell.cellState().States, flags);
}

bool CellStateTools::HasOneOfCellStateFlags(const GameEntity& cell, CellStates flags) {
    return cell.hasCellState() && HasAny(cell.cellState().States, flags);
}

void CellStateTools::AddCellStateFlags(GameEntity& cell, CellStates flags) {
    if (!cell.hasCellState()) return cell.AddCellState(flags);
    if (!HasAllCellStateFlags(cell, flags)) cell.ReplaceCellState(cell.cellState().States | flags);
}

void CellStateTools::RemoveCellStateFlags(GameEntity& cell, CellStates flags) {
    if (!HasOneOfCellStateFlags(cell, flags)) return;
    const CellStates left = cell.cellState().States & ~flags;
    if (left == CellStates{}) return cell.RemoveCellState();
    cell.ReplaceCellState(left);
}

}  // namespace game
