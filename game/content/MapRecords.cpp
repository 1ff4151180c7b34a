/*
 * Names the fields of the map records for the schema, from the outer records down to the entries
 * nested in them. `GameData` reads the campaign maps, the tile table and the old built-in map in
 * these shapes, and writes campaign maps back in the same one. The campaign is part of the balance
 * data instead. A changed key therefore has to be changed in the content files as well.
 */
#include "game/content/MapRecords.h"

#include "game/lib/Schema.h"

namespace game {

void MapCampaign::Entry::Describe(Schema& d) {
    d.Version("1");
    d("Start", Start);
    d("PriceScale", PriceScale);
    d("PrestigeGate", PrestigeGate);
    d("GovernorBaseLevel", GovernorBaseLevel);
    d("BanditSmallCost", BanditSmallCost);
    d("BanditMediumCost", BanditMediumCost);
    d("BanditBigCost", BanditBigCost);
    d("Name", Name);
    d("BuildableTiles", BuildableTiles);
    d("VillageTileCount", VillageTileCount);
    d("VillageId", VillageId);
}

void MapCampaign::Describe(Schema& d) {
    d.Version("1");
    d("Maps", Maps);
}

// Both kinds of `MapResourcePoint` hold these boosts, so a change here reaches the shrines and the
// old built-in map alike. Unlike the other records here, it states no version.
void ShrineBoost::Describe(Schema& d) {
    d("Multiplier", Multiplier);
    // Inside this method the name means the member, which hides the enum of the same name; so does
    // `ResourceType` below.
    d("BuildingType", BuildingType);
    d("ResourceType", ResourceType);
}

// Not the type of the same name in `MapResourceFileData`: this one has a radius, the other a
// prestige boost.
void MapDataAugmentation::MapResourcePoint::Describe(Schema& d) {
    d.Version("1");
    d("Id", Id);
    d("Radius", Radius);
    d("Terrain", Terrain);
    d("Building", Building);
    d("ProdBoosts", ProdBoosts);
    d("CartBoosts", CartBoosts);
    d("AdditionalCost", AdditionalCost);
}

void MapDataAugmentation::Describe(Schema& d) {
    d.Version("1");
    d("Map", Map);
}

void NeutralVillageData::NeutralVillage::Describe(Schema& d) {
    d.Version("1");
    d("VillageCenterLevel", VillageCenterLevel);
    d("ClaimedTiles", ClaimedTiles);
    d("BuildingLevelByTier", BuildingLevelByTier);
    d("BuildingMaxTier", BuildingMaxTier);
    d("GovernorLevel", GovernorLevel);
    d("QuestDemandMapStart", QuestDemandMapStart);
    d("QuestDemandSpread", QuestDemandSpread);
}

void NeutralVillageData::Describe(Schema& d) {
    d.Version("1");
    d("NeutralVillageByMapTier", NeutralVillageByMapTier);
}

void MapResourceFileDataCompact::Describe(Schema& d) {
    d.Version("1");
    d("BalanceDataVersion", BalanceDataVersion);
    // The tile ids lie row by row in one list, so a tile's column and row can only be told with
    // the width. The keys that are not marked as required may be absent.
    d("Width", Width).Required();
    d("Height", Height).Required();
    d("Map", Map).Required();
    d("Layer2", Layer2);
    d("BuildableTiles", BuildableTiles);
    d("VillageTileCount", VillageTileCount);
    d("VillageBuildingTypeCount", VillageBuildingTypeCount);
    d("VillageId", VillageId);
}

void MapTileTypeMap::Describe(Schema& d) {
    d.Version("1");
    // Of the tables by tile id, only the terrain has to be there.
    d("TerrainType", TerrainType).Required();
    d("ResourceType", ResourceType);
    d("IsLockedResource", IsLockedResource);
    d("ShrineId", ShrineId);
    d("PortalId", PortalId);
    d("CollectibleId", CollectibleId);
    d("VillageCenterId", VillageCenterId);
    d("BuildingType", BuildingType);
}

void MapResourceFileData::MapResourcePoint::Describe(Schema& d) {
    d.Version("1");
    d("Id", Id);
    d("Terrain", Terrain);
    d("Building", Building);
    d("ProdBoosts", ProdBoosts);
    d("CartBoosts", CartBoosts);
    d("AdditionalCost", AdditionalCost);
    d("PrestigeBoost", PrestigeBoost);
}

void MapResourceFileData::Describe(Schema& d) {
    d.Version("1");
    d("Map", Map);
    // A value of the record itself, apart from the schema's version that is set above.
    d("Version", Version);
}

}  // namespace game
