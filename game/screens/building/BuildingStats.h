#pragma once
#include <string>
#include <vector>

namespace game {

class Contexts;
class GameEntity;

/// One factor of a building's output, as the player reads it.
struct BuildingStat {
    std::string text, value;
};

/// What the output of a building is made of: the base value of its kind, then what multiplies it, then the total. For a
/// store the output is what its carts carry, for a bridge or tunnel what fits over it. The castle's total is 0, since
/// it has no carts. Empty for what has no output.
std::vector<BuildingStat> GetBuildingStats(Contexts& contexts, const GameEntity& building);

}  // namespace game
