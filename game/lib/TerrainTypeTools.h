#pragma once
#include <string>

#include "game/lib/Enums.h"
#include "game/lib/Text.h"

namespace game::TerrainTypeTools {

/// In the player's language.
inline std::string GetName(TerrainType type) { return T("Terrain/" + ToString(type)); }

}  // namespace game::TerrainTypeTools
