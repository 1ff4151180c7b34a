#pragma once
#include <vector>

#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameEntity;

enum class TransportMode {
    NormalTransport,
    InsufficientTransport,  // more could flow if there were more carts
    BoostLink,
};

/// One stretch of the way of goods, between two buildings, or a building's link to a village.
struct TransportRoute {
    HexCoord Source, Dest;
    double Amount = 0;  // per second
    TransportMode Mode = TransportMode::NormalTransport;
    int Depth = 0;  // bridges, tunnels and stores between the building and this stretch
};

/// Where the goods of a building come from and go to in the last solve, past bridges, tunnels and trading posts. The
/// longest stretches come first.
std::vector<TransportRoute> FindTransportRoutes(Contexts& contexts, GameEntity& building);

}  // namespace game
