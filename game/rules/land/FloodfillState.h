#pragma once
#include <vector>

#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"

namespace game {

/// A walk over the land, ring by ring from its start; TerrainTools moves it on. Whoever walks often keeps one and
/// resets it, so that nothing is allocated.
class FloodfillState {
public:
    std::vector<HexCoord> BlackList;  // never entered
    bool IgnorePlayerOwnership = false;
    bool AllowNeutralVillageTiles = false;  // unowned tiles of villages too

    // The ring, the next one, and for each cell of them whether the way there leads over a bridge or through a tunnel.
    std::vector<HexCoord> FloodFillCurrent, FloodFillNext;
    std::vector<bool> HasConnectorOnPathCurrent, HasConnectorOnPathNext;
    std::vector<size_t> ExpandFrom;  // marked places of the ring
    OrderedSet<HexCoord> FloodFillSeen;

    // The bridges and tunnels that the walk went on from, and how many rings lay behind it then.
    std::vector<HexCoord> Connectors;
    std::vector<int> ConnectorDistance;
    int Expansions = 0;

    /// Leaves the flags and the black list.
    void ResetState();
    void Reset() {
        ResetState();
        BlackList.clear();
    }
};

}  // namespace game
