#pragma once

namespace game {

class Contexts;
class GameContext;
class GameEntity;

/// Whether the player may tear down the cell's building, or give up bare land. The land must stay in one piece besides.
bool CanDestroyBuilding(Contexts& contexts, const GameEntity& cell);
/// Whether a command would leave bare land of the building. A village center gives its land back for a price, which not
/// every command pays.
bool CanTearDown(Contexts& contexts, const GameEntity& cell, bool payForVillage);
/// Whether the land could go too, once it is bare. The last grassland stays.
bool CanGiveBack(Contexts& contexts, const GameEntity& cell);
/// Land that counts when the last grassland must stay.
bool IsOpenGrassland(const GameEntity& land);
bool IsLastGrassland(GameContext& game, const GameEntity& cell);

}  // namespace game
