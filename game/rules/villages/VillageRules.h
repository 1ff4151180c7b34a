#pragma once
#include "game/lib/Enums.h"

namespace game {

class GameEntity;

/// How large villages are, and how many the player may build.
namespace BalanceTools {

// Neutral villages. All are 0 where the map has none. Levels go by the number of the map's file, which begins at 1.
int NeutralVillageCenterLevel(int mapNumber);
int NeutralVillageBuildingLevel(int mapNumber, BuildingType type);
/// With the centre itself.
int NeutralVillageCenterTileCount(int mapId, const GameEntity& center);

/// How many tiles around it a village centre gives for free; without a level, the most that any gives.
int VillageCenterMaxFreeTiles();
int VillageCenterMaxFreeTiles(int level);
/// 0 for what is not the player's.
int VillageCenterMaxFreeTiles(const GameEntity& center);

constexpr int PlayerBuiltMaxUnis() { return 3; }
constexpr int PlayerBuiltMaxAcas() { return 3; }
int PlayerBuiltVillageCentersMax();

}  // namespace BalanceTools
}  // namespace game
