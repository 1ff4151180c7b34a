#pragma once

namespace game {

class Contexts;
class GameEntity;

/// Whether the player may tear down the cell's building, or give up bare land. The land must stay in one piece besides.
bool CanDestroyBuilding(Contexts& contexts, const GameEntity& cell);

}  // namespace game
