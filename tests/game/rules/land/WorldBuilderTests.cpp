/*
 * Checks the building of worlds, from the campaign's own maps and from small map files written by
 * the tests. A world is built from the meta state, which names the next map, the number of resets
 * and the chests already found, so these are set before CreateTerrainDataNew runs. MapFiles keeps
 * a tile table and a map in memory, and its Build writes both to a folder and builds from there.
 * Tests damage these copies to see which cells vanish or which error is thrown.
 */
#include "engine/base/Log.h"
#include "game/content/GameData.h"
#include "game/entities/CellStateTools.h"
#include "game/lib/GridExt.h"
#include "game/lib/Spiral.h"
#include "game/lib/StringSerializationApi.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/land/MapTools.h"
#include "game/rules/land/WorldBuilder.h"
#include "game/rules/stash/Chests.h"
#include "tests/game/ContentFolder.h"
#include "tests/game/Realm.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

class CampaignMap : public testing::TestWithParam<int> {};

TEST_P(CampaignMap, HoldsWhatTheCampaignPromises) {
    Realm realm(GetParam());
    GameContext& game = *realm.contexts.game;
    const MapCampaign::Entry& map = *BalanceTools::Data().GetMap(GetParam());
    EXPECT_EQ(GridEntityExt::GetCastlePos(game), GetParam() == 4 ? HexCoord(-2, 4) : HexCoord::Zero);
    EXPECT_TRUE(GridEntityExt::IsCastle(&realm.Castle()));
    EXPECT_EQ(realm.contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->count(), 0) << "the castle stands";

    const auto ids = MapTools::GetVillageIds(game);
    ASSERT_EQ(ids.size(), map.VillageId.size());
    // With equal sizes, finding each promised centre under its id proves that the two maps are the
    // same. The fallback -1 marks a centre that is absent.
    for (const auto& [center, id] : map.VillageId) EXPECT_EQ(ids.ValueOr(center, -1), id);

    int buildable = 0;
    for (const auto& [terrain, tiles] : MapTools::CountBuildableTerrain(game)) buildable += tiles;
    EXPECT_EQ(buildable, map.BuildableTiles);

    size_t shrines = 0;
    for (const GameEntity* cell : game.GetGroup(GameMatcher::ClaimLandEffect)->GetEntities()) {
        ++shrines;
        EXPECT_EQ(cell->building().Data, BuildingType::UnlockShrine);
        EXPECT_TRUE(cell->isGlobalBoost());
        EXPECT_TRUE(cell->hasResourceCost());
    }
    // The augmentations are keyed from 1 while map ids start at 0. With at, a map without an entry
    // fails here, even if it has no shrines.
    EXPECT_EQ(shrines, BalanceTools::Data().MapDataAugmentation.Map.at(GetParam() + 1).size());
}

// The end of the range is excluded, so this runs maps 0 to 5.
INSTANTIATE_TEST_SUITE_P(Maps, CampaignMap, testing::Range(0, 6));

/// The first map once more, for a player who has been there before.
TEST(WorldBuilder, ALaterRunFindsItsWoodsChangedAndItsChestsGone) {
    Realm first;
    Contexts later;
    BalanceTools::InitForContext(later);
    later.gameMetaState->SetResets(1);
    // The first number is the map and the second the chest. Only the chest of map 0 can be gone
    // from the world built here, hence the difference of one below.
    TransactionTools::CreateCollectibleChest(*later.gameMetaState, 0, 1);
    TransactionTools::CreateCollectibleChest(*later.gameMetaState, 3, 2);
    WorldBuilder::CreateTerrainDataNew(later);

    const auto countChests = [](Contexts& contexts) {
        return std::ranges::count_if(contexts.game->GetGroup(GameMatcher::Building)->GetEntities(),
                                     [](auto* cell) { return cell->building().Data == BuildingType::Collectible; });
    };
    EXPECT_EQ(countChests(later), countChests(first.contexts) - 1) << "the other one was found elsewhere";
    int changes = 0;
    for (const GameEntity* cell : later.game->GetGroup(GameMatcher::Terrain)->GetEntities()) {
        const HexCoord place = GridEntityExt::GetCellPosition(*cell);
        const TerrainType before = first.Cell(place).terrain().Type, now = cell->terrain().Type;
        if (before == now) continue;
        ++changes;
        // Land within three steps of the centre keeps its terrain, and further out only forest and
        // grassland trade places.
        EXPECT_GT(GridExt::DistanceToPoint(place, HexCoord::Zero), 3);
        EXPECT_TRUE((before == TerrainType::Forest && now == TerrainType::Grassland) ||
                    (before == TerrainType::Grassland && now == TerrainType::Forest));
    }
    EXPECT_GT(changes, 0);
}

TEST(WorldBuilder, TheOldMapAndUnknownOnesCanBePlayed) {
    Realm realm;
    // -1 is a map of its own and is kept, while other ids without a map fall back to map 0.
    for (const auto& [chosen, built] : {std::pair{-1, -1}, {77, 0}, {-5, 0}}) {
        Contexts contexts;
        BalanceTools::InitForContext(contexts);
        contexts.gameMetaState->SetMapCampaignNext(chosen);
        WorldBuilder::CreateTerrainDataNew(contexts);
        EXPECT_EQ(contexts.game->mapVersion().MapId, built);
        EXPECT_TRUE(GridEntityExt::IsUnlockable(*GridEntityExt::GetCastleCell(*contexts.game)));
    }
}

/// Map files of the test's own.
class MapFiles : public Rules {
protected:
    MapFiles() {
        tiles = GameData::LoadMapTileTypeMap();
        map.Width = 10;
        map.Height = 6;
        // Width times height must equal the number of cells, 10 * 6 = 60; a differing size is
        // refused.
        map.Map.assign(60, 0);
    }
    void Build() {
        ContentFolder folder;
        folder.Write("TileIdInfo.json", StringSerializationApi::Serialize(tiles, true));
        // File names count from 1, so these are the maps 0, 1 and 4, all with the same content.
        for (const char* name : {"Map1.json", "Map2.json", "Map5.json"})
            folder.Write(name, StringSerializationApi::Serialize(map, true));
        WorldBuilder::CreateTerrainDataNew(contexts);
    }

    MapTileTypeMap tiles;
    MapResourceFileDataCompact map;
};

TEST_F(MapFiles, TheFilesRowsLieInTheMiddleOfTheWorld) {
    constexpr int kSwamp = 4;
    // Index 34 is row 3, column 4 of a map with 10 columns, and this is the cell that becomes
    // Zero. Five steps east lies 39, the last cell of that row.
    map.Map[34] = kSwamp;
    contexts.gameMetaState->SetMapCampaignNext(1);
    Activate();
    Build();
    GameContext& game = *contexts.game;
    EXPECT_EQ(game.mapVersion().MapId, 1) << "also without a campaign";
    EXPECT_EQ(game.terrainData().Radius, 6);
    EXPECT_EQ(game.terrainData().Data[HexCoord::Zero], TerrainType::Swamp);
    EXPECT_EQ(WorldBuilder::GetMapIndex(map, {5, 0}), 39);
    // The map has rows 0 to 5 and Zero lies in row 3, so four rows away there is nothing.
    EXPECT_EQ(game.terrainData().Data[HexCoord(0, 4)], TerrainType::Count);
    EXPECT_FALSE(GridEntityExt::GetGridEntity(game, {0, 4})) << "outside the map";
    for (const GameEntity* cell : game.GetGroup(GameMatcher::Terrain)->GetEntities()) {
        EXPECT_TRUE(cell->isHidden());
        EXPECT_TRUE(cell->hasLockState());
    }
}

TEST_F(MapFiles, UnknownTilesLieOutsideTheMap) {
    constexpr int kChest = 22, kVillage = 31;
    // With these lists emptied, the ids for the chest and the village centre mean nothing any
    // more, just like 60 and -1.
    tiles.CollectibleId.clear();
    tiles.VillageCenterId.clear();
    const std::map<int, int> unknown{{23, 60}, {59, -1}, {5, kChest}, {6, kVillage}};
    for (const auto& [index, id] : unknown) map.Map[static_cast<size_t>(index)] = id;
    Activate();
    Build();
    for (const HexCoord point : GridExt::Spiral(6)) {
        // A negative index means that the point is off the map. Inside it only the four damaged
        // cells may be absent, so one unknown tile must not spoil its neighbours.
        const int index = WorldBuilder::GetMapIndex(map, point);
        const bool isThere = index >= 0 && !unknown.contains(index);
        EXPECT_EQ(GridEntityExt::GetGridEntity(*contexts.game, point) != nullptr, isThere) << index;
    }
}

TEST_F(MapFiles, AMapThatCannotBePlayedLeavesTheOldWorld) {
    // Five maps are needed so that the last case can choose id 4.
    data->MapCampaign.Maps.resize(5);
    Activate();
    Build();
    // A good world is built first; its number of cells shows after each failure that it was not
    // torn down.
    const int cells = contexts.game->count();
    const MapResourceFileDataCompact good = map;
    const MapTileTypeMap goodTiles = tiles;
    const struct {
        std::function<void()> damage;
        const char* message;
    } cases[] = {
        {[&] { map.Width = 0; }, "Map1: no map has these sides"},
        {[&] { map.Height = 1'000'000; }, "Map1: no map has these sides"},
        {[&] { map.Map.pop_back(); }, "Map1: 59 cells for 10 columns and 6 rows"},
        {[&] { map.Map[34] = 60; }, "Map1: no cell for the castle"},
        {[&] { tiles.TerrainType[0] = 9; }, "Map1: no cell for the castle"},
        {[&] { contexts.gameMetaState->SetMapCampaignNext(4); }, "Map5: no cell for the castle"},
    };
    // The map and the tiles are restored after each case but the chosen map is not, so the case
    // that changes it has to stay last. It fails with an intact file because the castle of map 4
    // lies at {-2, 4}, a row that this small map does not have.
    for (const auto& [damage, message] : cases) {
        damage();
        EXPECT_THAT([this] { Build(); }, ThrowsMessage<std::runtime_error>(message));
        EXPECT_EQ(contexts.game->count(), cells);
        map = good;
        tiles = goodTiles;
    }
}

}  // namespace
}  // namespace game
