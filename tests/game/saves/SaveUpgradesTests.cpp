/*
 * Puts hand-written save texts of old versions through the load path and checks the entities that
 * come out. Load wraps the pieces a test gives it into a complete save, unpacks the text and
 * reloads the contexts from it. No systems are created or run here, so the tests see the state
 * exactly as the load left it.
 */
#include "game/rules/building/BuildingPrices.h"
#include "game/saves/SaveUpgrades.h"
#include "tests/game/saves/StoredGame.h"

namespace game {
namespace {

/// Loads a save of that version with these entities on the land around the castle.
void Load(Contexts& contexts, int version, const std::string& entities, const std::string& meta = "") {
    BalanceTools::InitForContext(contexts);
    // The entities carry on the Data array after its two fixed entries, so a caller's text must
    // begin with a comma. The meta text stands alone between its brackets and needs none.
    const std::string text = R"({"Version":)" + std::to_string(version) + R"(,"APV":100,"Data":[
            [{"$type":"Code.Features.MapVersion","Value":1,"MapId":0}],
            [{"$type":"Code.Features.TerrainData","Radius":5}])" +
                             entities + R"(],"GameMetaState":[)" + meta + "]}";
    GameLoadSystem::Reload(contexts, *SaveText::Unpack(text).game);
}

TEST_F(Saves, VeryOldOnesBecomeGamesOfToday) {
    Contexts contexts;
    // The first cell names no place and is looked up at (0, 0) below.
    Load(contexts, 3,
         R"(,[{"$type":"Code.Features.Position"},{"$type":"Code.Features.Terrain","Type":"Grassland"},
              {"$type":"Code.Features.Building","Data":"Village"}],
             [{"$type":"Code.Features.Position","Pos":{"x":1,"y":0,"z":0}},{"$type":"Code.Features.Terrain"},
              {"$type":"Code.Features.Building","Data":"WhalingPort"}],
             [{"$type":"Code.Features.Position","Pos":{"x":0,"y":1,"z":0}},{"$type":"Code.Features.Terrain"},
              {"$type":"Code.Features.Building","Data":"Farm"},
              {"$type":"Code.Features.ResourceProducer","AmountPerSecond":[1.0],"$version":"1"},
              {"$type":"Code.Features.ResourceTable","Amount":[4.0,5.0],"$version":"1"}],
             [{"$type":"Code.Features.ResourceCollector","Home":{"x":0,"y":0},"SpawnId":1,"$version":"1"}])",
         R"([{"$type":"Code.Features.Quests.QuestCompletedState","CompletedQuests":["NQ_END"]}],[])");

    GameContext& game = *contexts.game;
    // The result is dereferenced unchecked, so ask just for places that the save contains.
    const auto at = [&](HexCoord place) -> GameEntity& { return *GridEntityExt::GetGridEntity(game, place); };
    EXPECT_EQ(at({0, 0}).building().Data, BuildingType::Castle);
    EXPECT_EQ(at({1, 0}).building().Data, BuildingType::MangroveFarm);
    const GameEntity& farm = at({0, 1});
    EXPECT_GT(farm.resourceProducer().CycleTime, 0);
    EXPECT_TRUE(farm.isHidden() && farm.isResourceProducerAutoStart() && farm.isResourceCollectorTarget());
    // The save holds the bare list [4, 5]. The 4 in first place must arrive as food, and nothing
    // may arrive as wood.
    EXPECT_EQ(farm.resourceTable().Amount[ResourceType::Food], 4);
    EXPECT_EQ(farm.resourceTable().Amount[ResourceType::Wood], 0) << "it makes none";
    EXPECT_EQ(game.mapVersion().MapId, -1);
    // The old cart still exists after the load and merely carries the mark, as no system has run
    // to remove it.
    EXPECT_TRUE((*game.GetEntitiesWithResourceCollector({0, 0}).begin())->isDestroy());
    EXPECT_EQ(contexts.gameMetaState->contentVersion().BdValue, 25) << "the first content is no longer there";
    // Loading alone must not write a save.
    EXPECT_TRUE(SaveGameTools::GetStoredSaves().newest.empty());
}

TEST_F(Saves, CartsWithoutALoadAreBuiltAgain) {
    Contexts contexts;
    // One cart has a state but no load, the other has neither, and both must be gone.
    Load(contexts, 19,
         R"(,[{"$type":"Code.Features.ResourceCollector","Home":{"x":0,"y":0},"$version":"2"},
              {"$type":"Code.Features.FsmData","State":"Wait","Type":"ResourceCollector"}],
             [{"$type":"Code.Features.ResourceCollector","Home":{"x":0,"y":0},"$version":"2"}])");
    EXPECT_EQ(contexts.game->GetGroup(GameMatcher::ResourceCollector)->count(), 0);
}

TEST_F(Saves, ADamagedCartDoesNotCostTheGame) {
    Contexts contexts;
    // The goal is negative, R is empty beside a route of one step, and the path stands at index 7
    // without any points. The load must get through all this and keep the cart.
    Load(contexts, 19,
         R"(,[{"$type":"Code.Features.ResourceCollector","Home":{"x":0,"y":0},"CurrentGoal":-9,"$version":"2",
               "JL":{"Route":[{"x":1,"y":0}],"R":[],"A":[1.0,2.0],"$version":"1"}},
              {"$type":"Code.Features.ResourceTable"},{"$type":"Code.Features.Path","Index":7,"$version":"1"},
              {"$type":"Code.Features.FsmData","State":"GotoTarget","Type":"ResourceCollector"}])");
    EXPECT_EQ(contexts.game->GetGroup(GameMatcher::ResourceCollector)->count(), 1);
}

}  // namespace
}  // namespace game
