/*
 * Tells which terrain and which rare resource each kind of building needs, all from one table.
 * PlaceOf searches it by building and supplies a grassland row for kinds that are not listed, so
 * the functions that ask by building always get an answer. The reverse search by resource takes
 * the first row that matches. Whether a kind is permanent, claimable or upgradable is decided
 * apart from the table.
 */
#include "game/content/BuildingPlaces.h"

#include <algorithm>

#include "game/lib/BuildingTypeTools.h"

namespace game {

using enum BuildingType;

namespace {

struct Place {
    BuildingType building;
    TerrainType terrain;
    ResourceType rareResource = ResourceType::Count;
};
/// Whatever is not listed stands on grassland.
constexpr Place kPlaces[] = {
    {Settlement, TerrainType::Count},
    {Count, TerrainType::Count},
    {SpiceFarm, TerrainType::Grassland, ResourceType::Spices},
    {Woodcutter, TerrainType::Forest},
    {Hunter, TerrainType::Forest},
    {Shaman, TerrainType::Forest},
    {ForesterLodge, TerrainType::Forest, ResourceType::Hardwood},
    {HerbalistHut, TerrainType::Swamp, ResourceType::Herbs},
    {ClayPit, TerrainType::Swamp},
    {PaperMill, TerrainType::Swamp},
    {OutcastHovel, TerrainType::Swamp, ResourceType::Mercury},
    {FishermanHut, TerrainType::Water},
    {SquidFisher, TerrainType::Water},
    {MangroveFarm, TerrainType::Water, ResourceType::Resin},
    {WhalingPort, TerrainType::Water, ResourceType::Resin},
    {Bridge, TerrainType::Water},
    {BridgeSouthEastNorthWest, TerrainType::Water},
    {BridgeSouthWestNorthEast, TerrainType::Water},
    {SaltMine, TerrainType::Mountain, ResourceType::Salt},
    {Quarry, TerrainType::Mountain},
    {CoalMine, TerrainType::Mountain, ResourceType::Coal},
    {IronMine, TerrainType::Mountain, ResourceType::IronOre},
    {VolcanoOutpost, TerrainType::Mountain, ResourceType::Sulphur},
    {Tunnel, TerrainType::Mountain},
    {TunnelSouthEastNorthWest, TerrainType::Mountain},
    {TunnelSouthWestNorthEast, TerrainType::Mountain},
};

Place PlaceOf(BuildingType type) {
    // The fallback row leaves rareResource at Count, so an unlisted building needs nothing special
    // in its cell.
    const auto place = std::ranges::find(kPlaces, type, &Place::building);
    return place == std::end(kPlaces) ? Place{type, TerrainType::Grassland} : *place;
}

}  // namespace

TerrainType GameRules::GetTerrainForBuilding(BuildingType type) { return PlaceOf(type).terrain; }

std::vector<BuildingType> GameRules::GetBuildingsForTerrain(TerrainType terrain) {
    std::vector<BuildingType> buildings;
    // Keeps the order of BuildingTypeIter, which BalanceTools::Activate sets up with the castle's
    // unlock levels.
    std::ranges::copy_if(BuildingTypeIter::Types(), std::back_inserter(buildings),
                         [terrain](BuildingType type) { return PlaceOf(type).terrain == terrain; });
    // The settlement's own row has Count as terrain, so it matches no real terrain above and joins
    // only here. Callers can rely on at least one entry.
    if (buildings.empty()) buildings.push_back(Settlement);
    return buildings;
}

ResourceType GameRules::RareResourceForBuilding(BuildingType type) { return PlaceOf(type).rareResource; }

BuildingType GameRules::BuildingForRareResource(ResourceType resource) {
    // Must be caught before the search: rows without a rare resource hold Count as well, and the
    // first of them is the settlement.
    if (resource == ResourceType::Count) return Count;
    if (resource == ResourceType::Oil) return MangroveFarm;  // old maps have it where resin is now
    // The order of rows matters where two share a resource: resin gives MangroveFarm, because it
    // is listed before WhalingPort.
    const auto place = std::ranges::find(kPlaces, resource, &Place::rareResource);
    return place == std::end(kPlaces) ? Count : place->building;
}

bool GameRules::IsPermanentMapBuilding(BuildingType type) {
    return type == UnlockShrine || type == PortalTower || type == Castle;
}

bool GameRules::IsClaimableBuilding(BuildingType type) {
    return type == BanditSmall || type == BanditMedium || type == BanditLarge || type == Collectible;
}

bool GameRules::IsUpgradableBuilding(BuildingType type) {
    // Not the opposite of IsPermanentMapBuilding: the castle is permanent and still upgradable.
    return type != UnlockShrine && type != PortalTower && !IsClaimableBuilding(type);
}

}  // namespace game
