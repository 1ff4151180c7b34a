#pragma once
#include <vector>

#include "engine/time/Routine.h"
#include "game/entities/framework/Entity.h"

namespace game {

class Contexts;
class GameEntity;

/// Gives up a tile together with the land that only hangs together with the castle through it.
namespace LandRemoval {

using Tiles = std::vector<EntityRef<GameEntity>>;

/// The tiles that would be cut off, the farthest first.
Tiles TilesLostWith(Contexts& contexts, const GameEntity& cell);
/// Whether nothing stops the removal half way: a construction, a village that wants its price, the last grassland.
bool CanFinish(Contexts& contexts, const GameEntity& cell, const Tiles& lost);
/// One tile after the other, the cell itself at last. Ends early when another game begins.
engine::Routine Remove(Contexts& contexts, EntityRef<GameEntity> cell, Tiles lost);

/// Asks for the cell's building to be torn down, or for bare land to be given back.
void OrderDestruction(Contexts& contexts, const GameEntity& cell, bool payForVillage);

}  // namespace LandRemoval
}  // namespace game
