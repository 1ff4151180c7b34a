#pragma once
#include <optional>

#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameContext;
class GameEntity;

/// What a cart does at its stops. Nothing of it happens when the cart stands elsewhere than at its present stop.
namespace ResourceCollectorTools {

/// Of the player's own stock no more than the screens show as available.
void LoadResources(Contexts& contexts, GameEntity& cart);
/// Stores also take what is over their limit. At home the cart then gives up what no stop of its round unloads, and it
/// may be destroyed.
void UnloadResources(Contexts& contexts, GameEntity& cart);

/// Answers whether the cart may stay: its home has room for its spawn id. One that may not is marked to be destroyed.
bool CheckCollectorCanExistAndDestroyIfNot(Contexts& contexts, GameEntity& cart);

/// None for a cart without a round or without a working home.
std::optional<HexCoord> GetNextDestination(GameContext& game, const GameEntity& cart);
/// How many stops in a row, with the present one among them, lie on one cell.
int CountConsecutiveLoadUnloadJobsAtSameLocation(const GameEntity& cart);

}  // namespace ResourceCollectorTools
}  // namespace game
