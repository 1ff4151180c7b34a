#pragma once

namespace game {

class Contexts;
class GameEntity;

/// What each kind of boost multiplies a building's output by, for the panel that names them one by one. Multiplied,
/// they are what production uses; the two kinds of governors are added up first.
namespace BoostFactors {

enum class Kind {
    RoyalEdicts,
    CastleGovernor,
    VillageGovernor,
    Shrines,
    PermanentUpgrades,
    Research,
    Neighbours,
    MapProgress,
    Boosters,  // from the stash: these add up
    Films,
    Doubler,
    Prestige,
    Count
};

// 1 for a kind that does nothing.
double OfProduction(Contexts& contexts, const GameEntity& building, Kind kind);
double OfTransport(Contexts& contexts, const GameEntity& building, Kind kind);

/// Those of the player beside the building.
int CountPlayerOwnedNeighborsOfSameType(Contexts& contexts, const GameEntity& building);

}  // namespace BoostFactors
}  // namespace game
