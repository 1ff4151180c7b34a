#pragma once
#include <vector>

#include "game/lib/Enums.h"

namespace game {

class GameEntity;

/// How a building takes part in the economy.
enum class NodeKind {
    Hop,      // bridges, tunnels and trading posts pass on what comes
    Sink,     // stores, the castle, universities, academies and village centres: what stays there is the gain
    Producer  // all others. Some use up goods to make theirs
};
NodeKind KindOf(BuildingType type);

/// What carts may bring to the building.
std::vector<ResourceType> CollectedResources(const GameEntity& cell);

}  // namespace game
