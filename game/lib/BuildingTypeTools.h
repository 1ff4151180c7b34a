#pragma once
#include <array>
#include <functional>
#include <string>
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"

namespace game {

/// What holds for kinds of buildings on every map.
namespace BuildingTypeTools {

inline constexpr std::array BRIDGES{BuildingType::Bridge, BuildingType::BridgeSouthEastNorthWest,
                                    BuildingType::BridgeSouthWestNorthEast};
inline constexpr std::array TUNNELS{BuildingType::Tunnel, BuildingType::TunnelSouthEastNorthWest,
                                    BuildingType::TunnelSouthWestNorthEast};

/// In the player's language.
std::string GetName(BuildingType type, bool plural = false);
/// The category of resources that a building serves; Count for none.
ResourceType GetResourceGroup(BuildingType type);

/// Bridges and tunnels.
constexpr bool IsLandConnector(BuildingType type) {
    return type >= BuildingType::Bridge && type <= BuildingType::TunnelSouthWestNorthEast;
}
/// The way along which a bridge or tunnel runs; anything else is an error.
HexCoord GetLandConnectorDirection(BuildingType type);
/// The kind that stands for all directions of a bridge or tunnel; Settlement for bandits and lost chests.
BuildingType RemapBuildingVariants(BuildingType type);

}  // namespace BuildingTypeTools

namespace BuildingDesc {

/// What a building is good for, in the player's language. Empty for most.
std::string Description(BuildingType type);

}  // namespace BuildingDesc

/// The order in which buildings are offered to the player.
namespace BuildingTypeIter {

/// All that can be offered. Read by any thread.
const std::vector<BuildingType>& Types();
/// Orders the buildings by the castle level that unlocks them; -1 for none.
void Setup(const std::function<int(BuildingType)>& unlockLevel);
/// Below 0 when the first comes first, above 0 when the second does.
int BuildTypeSorter(BuildingType first, BuildingType second);

}  // namespace BuildingTypeIter
}  // namespace game
