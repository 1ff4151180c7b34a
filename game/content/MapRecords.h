#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceList.h"

namespace game {

/// The maps of the campaign in their order; the place in the list is the map's id.
struct MapCampaign {
    struct Entry {
        int Start = 0;            // tiles that the first claim is priced as if they were owned
        float PriceScale = 0;     // growth of the price with each tile
        double PrestigeGate = 0;  // what the player must have to choose the map
        int GovernorBaseLevel = 0;
        double BanditSmallCost = 0, BanditMediumCost = 0, BanditBigCost = 0;
        std::string Name;
        int BuildableTiles = 0;
        OrderedMap<HexCoord, int> VillageTileCount, VillageId;  // by the village's centre

        void Describe(Schema& d);
    };
    std::vector<Entry> Maps;

    void Describe(Schema& d);
};

/// A boost that a shrine gives to whoever owns its tile.
struct ShrineBoost {
    double Multiplier = 1;
    std::vector<game::BuildingType> BuildingType;  // none: every building
    game::ResourceType ResourceType = game::ResourceType::Count;

    void Describe(Schema& d);
};

/// The shrines of the maps.
struct MapDataAugmentation {
    struct MapResourcePoint {
        int Id = 0;
        int Radius = 0;  // how far from its mark it may stand
        TerrainType Terrain = TerrainType::Count;
        BuildingType Building = BuildingType::Count;
        std::vector<ShrineBoost> ProdBoosts, CartBoosts;
        ResourceList AdditionalCost;  // of claiming the tile

        bool HasProdOrCartBoost() const { return !ProdBoosts.empty() || !CartBoosts.empty(); }
        void Describe(Schema& d);
    };
    OrderedMap<int, OrderedMap<int, MapResourcePoint>> Map;  // by map number (id + 1) and shrine id

    void Describe(Schema& d);
};

/// What lives in neutral villages, for each map id.
struct NeutralVillageData {
    struct NeutralVillage {
        int VillageCenterLevel = 0, ClaimedTiles = 0;
        std::vector<int> BuildingLevelByTier;
        int BuildingMaxTier = 0, GovernorLevel = 0;
        std::vector<ResourceList> QuestDemandMapStart, QuestDemandSpread;  // by village id

        void Describe(Schema& d);
    };
    std::vector<NeutralVillage> NeutralVillageByMapTier;

    void Describe(Schema& d);
};

/// The file of a campaign map.
struct MapResourceFileDataCompact {
    int BalanceDataVersion = 0;
    int Width = 0, Height = 0;
    std::vector<int> Map;              // tile ids, row by row
    OrderedMap<HexCoord, int> Layer2;  // marks, by column and row
    int BuildableTiles = 0;
    OrderedMap<HexCoord, int> VillageTileCount;
    OrderedMap<HexCoord, OrderedMap<BuildingType, int>> VillageBuildingTypeCount;
    OrderedMap<HexCoord, int> VillageId;

    void Describe(Schema& d);
};

/// What the tile ids of the map files mean.
struct MapTileTypeMap {
    std::vector<int> TerrainType;
    OrderedMap<int, game::ResourceType> ResourceType;
    std::vector<int> IsLockedResource;  // tiles whose resource stands exactly there
    OrderedMap<int, int> ShrineId, PortalId, CollectibleId, VillageCenterId;
    OrderedMap<int, game::BuildingType> BuildingType;

    void Describe(Schema& d);
};

/// The old built-in map.
struct MapResourceFileData {
    struct MapResourcePoint {
        int Id = 0;
        TerrainType Terrain = TerrainType::Count;
        BuildingType Building = BuildingType::Count;
        std::vector<ShrineBoost> ProdBoosts, CartBoosts;
        ResourceList AdditionalCost;
        float PrestigeBoost = 0;

        void Describe(Schema& d);
    };
    OrderedMap<HexCoord, MapResourcePoint> Map;
    int Version = 0;

    void Describe(Schema& d);
};

}  // namespace game
