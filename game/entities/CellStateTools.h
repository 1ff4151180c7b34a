#pragma once
#include "game/lib/Enums.h"

namespace game {

class GameEntity;

/// The flags of a cell. A cell without any has no CellState, so even no flags at all are not had by it.
namespace CellStateTools {

bool HasAllCellStateFlags(const GameEntity& cell, CellStates flags);
bool HasOneOfCellStateFlags(const GameEntity& cell, CellStates flags);
void AddCellStateFlags(GameEntity& cell, CellStates flags);
void RemoveCellStateFlags(GameEntity& cell, CellStates flags);

}  // namespace CellStateTools
}  // namespace game
