#pragma once
#include <optional>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;

/// How the player could come to land that is not his.
struct Access {
    LockStates state = LockStates::Locked;
    std::optional<HexCoord> from;  // his neighbouring tile, on which a bridge or tunnel may be missing
};

/// The best way from any of the six neighbours. There is none to what lies under the fog.
Access FindAccess(Contexts& contexts, HexCoord land);

}  // namespace game
