#pragma once
#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameEntity;

namespace BuildEventProcessorTools {

/// Before another building takes the cell: what it cannot keep goes to the castle from a store, and is lost elsewhere.
void ValidateResourceTable(Contexts& contexts, GameEntity& cell, BuildingType newType);

}  // namespace BuildEventProcessorTools
}  // namespace game
