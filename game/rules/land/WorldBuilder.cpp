/*
 * Builds the world for a run: the terrain grid, a cell entity for each known place, and the
 * buildings, shrines and resources on them. ChooseMap picks the map id, which leads either to
 * CreateTerrainData with the initial map or to MapFileWorld with a map file. MapFileWorld loads
 * and checks its file on construction; Build then makes the cells first and places the rest in a
 * fixed order, so that later things avoid cells already taken. Both ways store the finished grids
 * in the game context and end with FoundTheCastle.
 */
#include "game/rules/land/WorldBuilder.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Random.h"
#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/lib/Logger.h"
#include "game/lib/Spiral.h"
#include "game/lib/Text.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/prestige/ContentVersionManager.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/villages/VillageRules.h"

namespace game {
namespace {

using TerrainTools::EntityGrid;
using Shrine = MapDataAugmentation::MapResourcePoint;

// Stands for the world of CreateTerrainData, which uses no map file. That function also stores it
// as the map id, so the choice holds until the campaign names a next map.
constexpr int kOldMapId = -1;
constexpr HexCoord kNeverAShrine{2, 7};    // on the first map
constexpr HexCoord kAlwaysTheSame{-1, 5};  // on the third map

int Draw(int bound) { return engine::Random::Main().Below(bound); }

// Shifting rounds down below zero too: -3 gives -2, where -3 / 2 gives -1.
int FloorHalf(int value) { return value >> 1; }

/// A free cell of the same terrain less than `radius` steps away, at random; the point itself when there is none.
HexCoord RandomizeShrineOrResourcePosition(const EntityGrid& grid, HexCoord point, int radius) {
    const GameEntity* origin = GridExt::SafeGet(grid, point).Get();
    // A place outside the grid comes back unchanged, so a caller with unchecked points must look
    // the cell up with SafeGet.
    if (!origin || !origin->hasTerrain()) return point;
    std::vector<HexCoord> free;
    // The spiral includes the point itself, so radius 1 can give no other place, and radius 2
    // moves it by one step at most.
    for (const HexCoord step : GridExt::Spiral(radius)) {
        const GameEntity* cell = GridExt::SafeGet(grid, point + step).Get();
        const bool fits = cell && cell->hasTerrain() && cell->terrain().Type == origin->terrain().Type &&
                          !cell->hasBuilding() && !cell->hasClaimLandEffect() && !cell->hasRareResource();
        if (fits) free.push_back(point + step);
    }
    return free.empty() ? point : free[static_cast<size_t>(Draw(static_cast<int>(free.size())))];
}

template <class Boosts>
void SetupShrine(GameEntity& cell, const Boosts& cartBoosts, const Boosts& productionBoosts,
                 const ResourceList& additionalCost, bool cartsOfAllKinds) {
    cell.ReplaceBuilding(BuildingType::UnlockShrine);
    cell.ReplaceClaimLandEffect({}, {});
    for (const ShrineBoost& boost : cartBoosts) {
        cell.ReplaceCartCapacityBoost(boost.Multiplier, boost.BuildingType,
                                      cartsOfAllKinds ? ResourceType::Count : boost.ResourceType);
        cell.isGlobalBoost(true);
    }
    for (const ShrineBoost& boost : productionBoosts) {
        std::vector<BuildingType> kinds = boost.BuildingType;
        std::erase(kinds, BuildingType::Count);
        cell.ReplaceProductionBoost(boost.Multiplier, std::move(kinds), boost.ResourceType);
        cell.isGlobalBoost(true);
    }
    const auto isPrice = [](const ResourceList::Rse& price) { return price.V > 0; };
    // A list that holds nothing above zero leaves the cell without a cost component.
    if (std::any_of(additionalCost.begin(), additionalCost.end(), isPrice))
        cell.ReplaceResourceCost(additionalCost.Copy());
}

void SetupNeutralVillageBuilding(int mapNumber, GameEntity& cell, BuildingType type) {
    if (type == BuildingType::Castle || TechStateTools::IsBuildingNotImplementedYet(type)) return;
    // The flag keeps this tile out of the used land that UsedLandCacheExt counts.
    CellStateTools::AddCellStateFlags(cell, CellStates::AffectedByVillage);
    cell.ReplaceLevel(BalanceTools::NeutralVillageBuildingLevel(mapNumber, type));
    cell.ReplaceBuilding(type);
    const ResourceType resource = GameRules::RareResourceForBuilding(type);
    if (resource != ResourceType::Count) cell.ReplaceRareResource(resource);
    if (BalanceTools::IsGlobalResourceProvider(type)) cell.isGlobalResourceProvider(true);
}

/// The castle is built by the first frame.
void FoundTheCastle(Contexts& contexts) {
    const HexCoord place = GridEntityExt::GetCastlePos(*contexts.game);
    GridEntityExt::EnsureGridEntity(*contexts.game, place).ReplaceLockState(LockStates::Unlockable, {});
    Logger::CrashlyticsLog("Posting Buildevent");
    contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Castle, place, 1, false);
}

int GetResets(Contexts& contexts) {
    return contexts.gameMetaState->hasResets() ? contexts.gameMetaState->resets().Value : 0;
}

/// The map for this run. The first one stands in for a map that the campaign does not have; without a campaign all are
/// there.
int ChooseMap(Contexts& contexts) {
    const int current = contexts.game->hasMapVersion() ? contexts.game->mapVersion().MapId : 0;
    const int mapId =
        contexts.gameMetaState->hasMapCampaignNext() ? contexts.gameMetaState->mapCampaignNext().Data : current;
    const BalanceData& data = BalanceTools::Data();
    if (mapId == 0 || mapId == kOldMapId || data.MapCampaign.Maps.empty() || data.GetMap(mapId)) return mapId;
    Logger::Error("The campaign has no map with the id " + std::to_string(mapId));
    return 0;
}

/// Land grows over and is cleared between two runs.
TerrainType Vary(TerrainType terrain) {
    if (terrain == TerrainType::Grassland && Draw(100) > 96) return TerrainType::Forest;
    if (terrain == TerrainType::Forest && Draw(100) >= 86) return TerrainType::Grassland;
    return terrain;
}

/// Builds one map file's world.
class MapFileWorld {
public:
    // Map ids count from 0 and map files from 1, so id 4 loads map 5, which also has its castle at
    // (-2, 4) and not at the origin. A bad map throws here, before anything in the game context
    // has been replaced; CheckNextMap relies on that.
    MapFileWorld(Contexts& contexts, int mapId)
        : contexts_(contexts),
          game_(*contexts.game),
          mapId_(mapId),
          tiles_(GameData::LoadMapTileTypeMap()),
          map_(GameData::LoadNewMap(mapId + 1)),
          castle_(mapId == 4 ? HexCoord{-2, 4} : HexCoord::Zero) {
        CheckMap();
    }

    // Runs once per object, because the grids are moved out at the end.
    void Build() {
        const int radius = Radius();
        // One shape serves both grids, so CreateTerrainGridsFromEntities can tell later that they
        // belong together.
        const auto storage = TerrainTools::CreateStorage(radius);
        terrain_ = Grid2<TerrainType>(storage);
        cells_ = EntityGrid(storage);
        game_.ReplaceMapVersion(1, mapId_);
        // CreateCell depends on this and on the resets: found collectibles are not placed again,
        // and terrain varies only after a reset.
        found_ = TransactionTools::GetCurrentCollectiblesState(*contexts_.gameMetaState, false);
        resets_ = GetResets(contexts_);

        for (const HexCoord point : GridExt::Spiral(radius)) {
            const int index = WorldBuilder::GetMapIndex(map_, point);
            if (index < 0 || !IsKnown(point, index)) {
                terrain_[point] = TerrainType::Count;
            } else {
                CreateCell(point, index);
            }
        }
        // Buildings come first, then shrines, then resources: the draw for a place skips cells
        // that already have a building, a land claim or a rare resource. It also looks at the
        // cells around a point, so all of them must have been created by now.
        PlaceBuildings();
        for (const auto& [shrine, candidates] : shrines_) PlaceShrine(*shrine, candidates);
        for (const auto& [point, resource] : resources_) {
            cells_[RandomizeShrineOrResourcePosition(cells_, point, 2)]->ReplaceRareResource(resource);
        }
        game_.ReplaceTerrainData(std::move(terrain_), radius);
        game_.ReplaceTerrainEntityGrid(std::move(cells_));
    }

private:
    int MapNumber() const { return mapId_ + 1; }
    // GetMapIndex works out the same radius from the sides, and the two must agree. Sides of 41
    // and 31 give 41 / 2 + 1 = 21.
    int Radius() const { return std::max(map_.Width, map_.Height) / 2 + 1; }

    [[noreturn]] void Fail(const std::string& what) const {
        throw std::runtime_error("Map" + std::to_string(MapNumber()) + ": " + what);
    }

    /// The place of a tile that the table does not have lies outside the map.
    bool IsKnown(HexCoord point, int index) const {
        const int id = map_.Map[static_cast<size_t>(index)];
        if (IsTileComplete(id)) return true;
        Logger::Error(Format("Undefined gid {0} on map @ {1}, {2}", id, point.x, point.y));
        return false;
    }

    std::string NameOfCell(size_t index) const {
        const size_t width = static_cast<size_t>(map_.Width);
        return "column " + std::to_string(index % width) + ", row " + std::to_string(index / width);
    }

    void CheckMap() const {
        constexpr int kLargestSide = 500;
        const auto isSide = [](int length) { return length >= 1 && length <= kLargestSide; };
        // Sides up to 500 give a radius of at most 251, within what CreateStorage accepts.
        if (!isSide(map_.Width) || !isSide(map_.Height)) Fail("no map has these sides");
        // Once this holds, an index from GetMapIndex that is not -1 lies within Map.
        if (map_.Map.size() != static_cast<size_t>(map_.Width) * static_cast<size_t>(map_.Height)) {
            Fail(std::to_string(map_.Map.size()) + " cells for " + std::to_string(map_.Width) + " columns and " +
                 std::to_string(map_.Height) + " rows");
        }
        const int castle = WorldBuilder::GetMapIndex(map_, castle_);
        if (castle < 0 || !IsTileComplete(map_.Map[static_cast<size_t>(castle)])) Fail("no cell for the castle");
    }

    // Says whether the tables hold all that a tile needs, so that CreateCell can cast its terrain
    // and AddBuilding can call at() without a further test. TerrainType::Count itself is let
    // through.
    bool IsTileComplete(int id) const {
        if (id < 0 || static_cast<size_t>(id) >= tiles_.TerrainType.size()) return false;
        const int terrain = tiles_.TerrainType[static_cast<size_t>(id)];
        if (terrain < 0 || terrain > static_cast<int>(TerrainType::Count)) return false;
        const BuildingType* building = tiles_.BuildingType.Find(id);
        if (!building) return true;
        return (*building != BuildingType::Collectible || tiles_.CollectibleId.contains(id)) &&
               (*building != BuildingType::VillageCenter || tiles_.VillageCenterId.contains(id));
    }

    void CreateCell(HexCoord point, int index) {
        const int id = map_.Map[static_cast<size_t>(index)];
        const BuildingType* building = tiles_.BuildingType.Find(id);
        const ResourceType* resource = tiles_.ResourceType.Find(id);
        auto terrain = static_cast<TerrainType>(tiles_.TerrainType[static_cast<size_t>(id)]);
        // Tiles with a building or a resource keep their terrain, as do the castle's cell and the
        // three rings around it.
        const bool varies = resets_ > 0 && !building && !resource && GridExt::DistanceToPoint(castle_, point) > 3 &&
                            !(MapNumber() == 3 && point == kAlwaysTheSame);
        if (varies) terrain = Vary(terrain);

        terrain_[point] = terrain;
        GameEntity& cell = TerrainTools::CreateCellEntity(game_, point, terrain_, cells_);
        if (resource) {
            // A resource listed as locked is put on its tile at once; the others wait until Build
            // draws a place for them.
            const bool stays = std::ranges::find(tiles_.IsLockedResource, id) != tiles_.IsLockedResource.end();
            if (stays) {
                cell.AddRareResource(*resource);
            } else {
                resources_.emplace_back(point, *resource);
            }
        }
        if (building) AddBuilding(cell, point, id, *building);
        FindShrine(cell, index);
    }

    void AddBuilding(GameEntity& cell, HexCoord point, int id, BuildingType building) {
        if (building == BuildingType::Collectible) {
            const int collectible = tiles_.CollectibleId.at(id);
            // Found ones are looked up by map id and number, and the id here counts from 0. The
            // cell then stays without building and tag.
            if (std::ranges::find(found_, std::pair(mapId_, collectible)) != found_.end()) return;
            cell.AddBuilding(building);
            cell.AddQuestTag("C" + std::to_string(collectible));
            return;
        }
        if (building == BuildingType::VillageCenter) {
            cell.AddQuestTag("VC" + std::to_string(tiles_.VillageCenterId.at(id)));
        }
        buildings_.emplace_back(point, building);
    }

    void FindShrine(GameEntity& cell, int index) {
        // The second layer is keyed by column and row, not by hex coordinates. Its mark leads to a
        // shrine id, and the id to the shrine's data.
        const int* mark = map_.Layer2.Find({index % map_.Width, index / map_.Width});
        const int* id = mark ? tiles_.ShrineId.Find(*mark) : nullptr;
        const bool isRetired = id && ((MapNumber() == 2 && *id == 6) || (MapNumber() == 5 && (*id == 11 || *id == 12)));
        if (!id || isRetired) return;
        const auto* ofMap = BalanceTools::Data().MapDataAugmentation.Map.Find(MapNumber());
        const Shrine* shrine = ofMap ? ofMap->Find(*id) : nullptr;
        if (!shrine) {
            return Logger::Error("Map" + std::to_string(MapNumber()) + ": no shrine " + std::to_string(*id) + " for " +
                                 NameOfCell(static_cast<size_t>(index)));
        }
        // Cells that name the same shrine share one entry, and PlaceShrine draws one of them. The
        // key points into the balance data, which has to stay in place until Build ends.
        shrines_[shrine].push_back(GridEntityExt::GetCellPosition(cell));
    }

    void PlaceBuildings() {
        for (const auto& [point, building] : buildings_) {
            GameEntity& cell = *cells_[point];
            // Bandits are placed in any case, other buildings only where the balance data has
            // villages.
            if (BalanceTools::IsBandit(building)) {
                cell.ReplaceBuilding(building);
            } else if (BalanceTools::Data().HasVillages()) {
                SetupNeutralVillageBuilding(MapNumber(), cell, building);
            }
        }
    }

    void PlaceShrine(const Shrine& shrine, const std::vector<HexCoord>& candidates) {
        constexpr int kMostDraws = 999;
        const HexCoord mark = candidates[static_cast<size_t>(Draw(static_cast<int>(candidates.size())))];
        // Only the first map draws again, when it hits its forbidden cell; elsewhere the first
        // pass returns. If all 999 draws hit that cell, the shrine is logged and left out.
        for (int i = 0; i < kMostDraws; ++i) {
            const HexCoord target = RandomizeShrineOrResourcePosition(cells_, mark, shrine.Radius);
            if (mapId_ == 0 && target == kNeverAShrine) continue;
            if (shrine.Building != BuildingType::UnlockShrine) return;
            return SetupShrine(*cells_[target], shrine.CartBoosts, shrine.ProdBoosts, shrine.AdditionalCost, true);
        }
        Logger::Exception(std::runtime_error("Endless loop for shrineplacement " + std::to_string(shrine.Id)));
    }

    Contexts& contexts_;
    GameContext& game_;
    const int mapId_;
    const MapTileTypeMap tiles_;
    const MapResourceFileDataCompact map_;
    const HexCoord castle_;
    int resets_ = 0;
    std::vector<std::pair<int, int>> found_;  // collectibles

    Grid2<TerrainType> terrain_;
    EntityGrid cells_;
    std::vector<std::pair<HexCoord, BuildingType>> buildings_;
    std::vector<std::pair<HexCoord, ResourceType>> resources_;
    OrderedMap<const Shrine*, std::vector<HexCoord>> shrines_;  // with the cells around which it may stand
};

}  // namespace

// Turns hex coordinates into an index of the map, which is stored row by row, or -1 outside it.
// Every two rows shift the column by one, and with an even radius odd rows move by one more. A 10
// by 10 map has radius 6: the origin falls in row 5, column 5 - 3 + 0 + 2 + 1 = 5, index 55. A 9
// by 9 map has radius 5: row 4, column 4 - 2 + 0 + 2 + 0 = 4, index 40.
int WorldBuilder::GetMapIndex(const MapResourceFileDataCompact& map, HexCoord point) {
    const int radius = std::max(map.Width, map.Height) / 2 + 1;
    const int row = map.Height / 2 + point.y;
    const int shift = radius % 2 == 0 ? row & 1 : 0;
    const int column = map.Width / 2 - radius / 2 + point.x + FloorHalf(row) + shift;
    const bool isInside = column >= 0 && column < map.Width && row >= 0 && row < map.Height;
    return isInside ? column + row * map.Width : -1;
}

void WorldBuilder::CheckNextMap(Contexts& contexts) {
    const int mapId = ChooseMap(contexts);
    // The object is made only for the checks in its constructor and then dropped; nothing is
    // built.
    if (mapId != kOldMapId) MapFileWorld(contexts, mapId);
}

void WorldBuilder::CreateTerrainDataNew(Contexts& contexts) {
    const int mapId = ChooseMap(contexts);
    if (mapId == kOldMapId) return CreateTerrainData(contexts);
    MapFileWorld(contexts, mapId).Build();
    ContentVersionManager::PersistCurrentlyLoadedContentVersion(contexts);
    FoundTheCastle(contexts);
}

void WorldBuilder::CreateTerrainData(Contexts& contexts) {
    constexpr int kRadius = 20;
    Logger::CrashlyticsLog("CreateTerrainData");
    const MapResourceFileData& map = GameData::InitialMap();
    GameContext& game = *contexts.game;

    const auto storage = TerrainTools::CreateStorage(kRadius);
    Grid2<TerrainType> terrain(storage);
    for (const auto& [point, record] : map.Map) {
        if (terrain.Contains(point)) terrain[point] = record.Terrain;
    }
    terrain[HexCoord::Zero] = TerrainType::Grassland;
    // A first run gets three fixed cells near the castle. Later runs instead vary what lies more
    // than three steps away.
    if (GetResets(contexts) == 0) {
        terrain[{0, 1}] = TerrainType::Swamp;
        terrain[{0, -1}] = TerrainType::Water;
        terrain[{-2, 3}] = TerrainType::Mountain;
    } else {
        for (const HexCoord point : GridExt::Spiral(kRadius)) {
            if (GridExt::DistanceToPoint(point, HexCoord::Zero) > 3) terrain[point] = Vary(terrain[point]);
        }
    }

    EntityGrid cells(storage);
    game.ReplaceMapVersion(map.Version, kOldMapId);
    for (const HexCoord point : GridExt::Spiral(kRadius)) TerrainTools::CreateCellEntity(game, point, terrain, cells);
    // The radius is 1 for 93 draws in 100, which keeps the point, and 2 for the other 7, which
    // allows one step. A point outside the grid comes back as it is and then finds no cell.
    for (const auto& [point, record] : map.Map) {
        GameEntity* cell =
            GridExt::SafeGet(cells, RandomizeShrineOrResourcePosition(cells, point, Draw(100) < 93 ? 1 : 2)).Get();
        if (!cell) {
            Logger::Error("Invalid position: " + std::to_string(point.x) + ", " + std::to_string(point.y));
            continue;
        }
        // Records other than shrines with a boost leave their cell as it is.
        const bool hasBoost = !record.CartBoosts.empty() || !record.ProdBoosts.empty();
        if (record.Building != BuildingType::UnlockShrine || !hasBoost) continue;
        SetupShrine(*cell, record.CartBoosts, record.ProdBoosts, record.AdditionalCost, false);
    }
    game.ReplaceTerrainData(std::move(terrain), kRadius);
    game.ReplaceTerrainEntityGrid(std::move(cells));
    contexts.gameMetaState->ReplaceContentVersion(BalanceTools::Data().DataVersion);
    FoundTheCastle(contexts);
}

}  // namespace game
