/*
 * Puts questions to the building and land rules directly, without running any systems, on a small
 * hexagonal map made by hand. The short form of Cell looks up a cell that must exist, while the
 * long form creates or resets one and makes it the player's. Answers are flags that can be
 * combined, so the tests compare the whole set of reasons for a refusal, not just whether there is
 * one.
 */
#include "game/content/GovernorTrait.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/land/MapTools.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using State = IsBuildCommandExecutable_State;
using enum BuildingType;
using GameRules::IsBuildingAllowed;

/// A small map of grassland, all of it the player's, with settlements.
class GameRulesTest : public Rules {
protected:
    GameRulesTest() {
        data->Techtree.Data["Tech.BridgeBuilding"] = {.Type = TechType::Connector, .Building = Bridge};
        // Tests go on changing data after this call, and the rules see those changes.
        Activate();
        constexpr int kRadius = 7;
        // The rectangle starts at -7 and is 2 * 7 + 1 = 15 wide, so it reaches 7 on the other side
        // and encloses the hexagon.
        const auto shape = std::make_shared<MyExplicitShape2>(
            MyHexShape{HexCoord::Zero, kRadius}, CoordRect{{-kRadius, -kRadius}, {2 * kRadius + 1, 2 * kRadius + 1}});
        contexts.game->SetTerrainEntityGrid(Grid2<EntityRef<GameEntity>>(shape));
        contexts.game->SetTerrainData(Grid2<TerrainType>(shape), kRadius);
        GameRules::CreateInitialContentLockState(*contexts.gameMetaState);
        // Comes after both grids have been set, because Cell writes into them.
        for (const HexCoord p : shape->Points()) Cell(p, TerrainType::Grassland);
    }
    GameEntity& Cell(HexCoord p) { return *GridEntityExt::GetGridEntity(*contexts.game, p); }
    GameEntity& Cell(HexCoord p, TerrainType terrain, BuildingType building = Settlement) {
        GameEntity& cell = GridEntityExt::EnsureGridEntity(*contexts.game, p);
        cell.ReplaceTerrain(terrain);
        // Terrain is held twice, on the entity and in the grid, so both are set together.
        contexts.game->terrainData().Data[p] = terrain;
        cell.ReplaceBuilding(building);
        cell.isPlayerOwned(true);
        return cell;
    }
    State Ask(const GameEntity& cell, BuildingType type) { return IsBuildingAllowed(contexts, cell, type); }
    void Unlock(BuildingType type) { ContentUnlockTools::UnlockBuilding(contexts, type); }
};

TEST_F(GameRulesTest, NewBuildingsNeedLandTerrainAndUnlocking) {
    GameEntity& cell = Cell({1, 0});
    EXPECT_EQ(Ask(cell, Foodgatherer), State::Executable);
    EXPECT_EQ(Ask(cell, Farm), State::ContentLocked);
    // Two reasons are reported at once, so a caller must test for single flags and not compare
    // with one value.
    EXPECT_EQ(Ask(cell, Tavern), State::ContentLocked | State::NotAllowed);
    Unlock(Woodcutter);
    EXPECT_EQ(Ask(cell, Woodcutter), State::InvalidTerrain);
    cell.ReplaceBuilding(Farm);
    EXPECT_EQ(Ask(cell, Woodcutter), State::OccupiedWithOtherBuilding | State::InvalidTerrain);
    cell.ReplaceBuilding(Castle);
    EXPECT_EQ(Ask(cell, Foodgatherer), State::NotAllowed);
    // Owned land without a building lacks the settlement that other buildings replace, but the
    // settlement itself may be placed.
    cell.RemoveBuilding();
    EXPECT_EQ(Ask(cell, Foodgatherer), State::MissingSettlement);
    EXPECT_EQ(Ask(cell, Settlement), State::Executable);

    // A restriction on this cell overrides what was allowed just before.
    contexts.input->SetRestrictBuildInput({{1, 0}});
    EXPECT_EQ(Ask(cell, Settlement), State::ForbiddenByQuest);

    GameEntity& hills = Cell({2, 0}, TerrainType::Mountain);
    Unlock(VolcanoOutpost);
    EXPECT_EQ(Ask(hills, VolcanoOutpost), State::RareResourceRequired);
    hills.AddRareResource(ResourceType::Sulphur);
    EXPECT_EQ(Ask(hills, VolcanoOutpost), State::Executable);
}

TEST_F(GameRulesTest, TheFirstClaimIsGrassland) {
    for (GameEntity* cell : contexts.game->GetGroup(GameMatcher::PlayerOwned)->GetEntities())
        cell->isPlayerOwned(false);
    // The centre cell is grassland too, yet owning it alone does not satisfy the rule. Adding {0,
    // 1} further down does.
    Cell({0, 0}).isPlayerOwned(true);
    GameEntity& forest = Cell({1, 0});
    forest.RemoveBuilding();
    forest.ReplaceTerrain(TerrainType::Forest);
    forest.AddLockState(LockStates::Unlockable, std::nullopt);
    EXPECT_EQ(Ask(forest, Settlement), State::GetSomeGrassland | State::ContentLocked);
    // Removes one of the two reasons and leaves the other, which shows that they are judged
    // separately.
    ContentUnlockTools::UnlockTerrain(contexts, TerrainType::Forest);
    EXPECT_EQ(Ask(forest, Settlement), State::GetSomeGrassland);
    Cell({0, 1}).isPlayerOwned(true);
    EXPECT_EQ(Ask(forest, Settlement), State::Executable);
    forest.ReplaceLockState(LockStates::Locked, std::nullopt);
    EXPECT_EQ(Ask(forest, Settlement), State::Locked);
}

TEST_F(GameRulesTest, UpgradesEndAtTheHighestLevel) {
    // Ties the farm's highest level to a technology that has not been researched, so level 3
    // already counts as the end.
    data->MaxLevelLimitedByTechCache[Farm] = "Tech.BridgeBuilding";
    GameEntity& farm = Cell({1, 0}, TerrainType::Grassland, Farm);
    farm.AddLevel(3);
    EXPECT_EQ(Ask(farm, Farm), State::Upgradable | State::MaxLevelReached)
        << "research is missing; being locked does not matter";
    // Without that entry the same farm at the same level can be upgraded.
    data->MaxLevelLimitedByTechCache.erase(Farm);
    EXPECT_EQ(Ask(farm, Farm), State::Upgradable);
}

TEST_F(GameRulesTest, SomeBuildingsAreFewAndFarBetween) {
    Unlock(University);
    Unlock(VillageCenter);
    // Three universities are the limit, so a fourth is refused wherever it is placed.
    for (int i = 0; i < 3; ++i) Cell({i, 3}, TerrainType::Grassland, University);
    EXPECT_EQ(Ask(Cell({5, 0}), University), State::NotAllowed);

    Cell({0, 0}, TerrainType::Grassland, VillageCenter);
    // Four cells away is too close to the village and five is far enough.
    EXPECT_EQ(Ask(Cell({4, 0}), VillageCenter), State::TooCloseToVillage | State::NotAllowed);
    EXPECT_EQ(Ask(Cell({5, 0}), VillageCenter), State::Executable);
    // A centre that is only being built counts as well. It lies ten cells from {5, 0}, so the
    // refusal is about the number of villages and not the distance.
    Cell({-5, 0}).AddConstruction(VillageCenter, 1, {}, {}, {}, ResourceType::Count, false, false);
    EXPECT_EQ(Ask(Cell({5, 0}), VillageCenter), State::NotAllowed);
}

TEST_F(GameRulesTest, BridgesRunStraightFromThePlayersLand) {
    using LandConnectors::Answer;
    const auto ask = [&](HexCoord p, BuildingType type = Bridge) {
        return LandConnectors::CanPlaceLandConnector(contexts, type, p);
    };
    // Four water cells in a row, with land at {0, 0} and {5, 0} at the ends.
    for (int x = 1; x < 5; ++x) Cell({x, 0}, TerrainType::Water);
    Unlock(Bridge);
    EXPECT_EQ(Ask(Cell({1, 0}), Bridge), State::Executable);
    // Along the row {2, 0} has water on both sides and no bridge to continue from.
    EXPECT_EQ(Ask(Cell({2, 0}), Bridge), State::WrongDirection);
    EXPECT_EQ(ask({2, 0}, BridgeSouthWestNorthEast), Answer::Yes) << "between the land above and below";

    Cell({1, 0}).ReplaceBuilding(Bridge);
    // The bridge at {1, 0} would serve as an anchor now, but two cells are too long without the
    // research.
    EXPECT_EQ(ask({2, 0}), Answer::TooLong);
    // Unlocking comes first, because the next line looks up the technology's entity to raise its
    // level.
    TechStateTools::UnlockTechImmediate(contexts, "Tech.BridgeBuilding");
    contexts.gameMetaState->GetEntityWithTechStateInfo("Tech.BridgeBuilding")->ReplaceLevel(30);
    EXPECT_EQ(ask({2, 0}), Answer::Yes);
    Cell({2, 0}).AddConstruction(Bridge, 1, {}, {}, {}, ResourceType::Count, false, false);
    EXPECT_EQ(ask({4, 0}), Answer::Yes) << "land to the east, and a gap";
    // Beside {3, 0} the row has only the unfinished bridge at {2, 0} and open water at {4, 0}.
    EXPECT_EQ(ask({3, 0}), Answer::NoAnchor) << "what is begun is no anchor yet";

    // The terrain to be crossed decides the connector, and Count means that none is needed.
    EXPECT_EQ(LandConnectors::GetConnectorFromTo(TerrainType::Mountain, {0, 0}, {-1, 0}), Tunnel);
    EXPECT_EQ(LandConnectors::GetConnectorFromTo(TerrainType::Grassland, {0, 0}, {-1, 0}), Count);
}

TEST_F(GameRulesTest, VillagesAndLandAreCounted) {
    for (const auto& [p, building] :
         {std::pair{HexCoord{0, 0}, VillageCenter}, {{1, 0}, Farm}, {{0, -2}, Farm}, {{3, 0}, Farm}}) {
        Cell(p, TerrainType::Grassland, building).isPlayerOwned(false);
    }
    Cell({0, 0}).AddQuestTag("VC3");
    const MapTools::VillageTiles tiles = MapTools::CountVillageTiles(*contexts.game);
    // The farms at distances 1 and 2 belong to the village and the one at distance 3 does not. The
    // centre counts as a tile, which makes three tiles but two farms.
    EXPECT_EQ(tiles.TileCount.at({0, 0}), 3);
    EXPECT_EQ(tiles.BuildingTypeCount.at({0, 0}).at(Farm), 2);
    // The id is read from the number in the quest tag.
    EXPECT_EQ(MapTools::GetVillageIds(*contexts.game).at({0, 0}), 3);

    const int before = MapTools::CountBuildableTerrain(*contexts.game).at(TerrainType::Grassland);
    // A cell and its six neighbours turn to water. The middle one touches nothing but water and is
    // left out, so 6 water cells count while grassland loses 7.
    for (const HexCoord p : {HexCoord{-3, 3}, {-2, 3}, {-4, 3}, {-3, 4}, {-4, 4}, {-3, 2}, {-2, 2}})
        Cell(p, TerrainType::Water);
    const auto count = MapTools::CountBuildableTerrain(*contexts.game);
    EXPECT_EQ(count.at(TerrainType::Water), 6) << "not the one amid the sea";
    EXPECT_EQ(count.at(TerrainType::Grassland), before - 7);
}

TEST_F(GameRulesTest, ThePlayerBelongsOnTheLastMapThatIsOpen) {
    data->MapCampaign.Maps.resize(8);
    for (int i = 0; i < 8; ++i) data->MapCampaign.Maps[i].PrestigeGate = 10.0 * i;
    // Without a map version there is no current map, and the answer is no.
    EXPECT_FALSE(MapTools::IsOnMostOptimalMap(contexts));
    contexts.game->SetMapVersion(1, 0);
    EXPECT_TRUE(MapTools::IsOnMostOptimalMap(contexts));
    // This passes every gate, the highest being 70, so the first map is no longer the right one.
    contexts.gameMetaState->SetPrestige(1000);
    EXPECT_FALSE(MapTools::IsOnMostOptimalMap(contexts));
    // Index 5 is the sixth map. It is the right one although the gates of the two after it are
    // passed as well.
    contexts.game->ReplaceMapVersion(1, 5);
    EXPECT_TRUE(MapTools::IsOnMostOptimalMap(contexts)) << "the maps after the sixth do not count";
}

TEST_F(GameRulesTest, TraitsActOnWhatTheirFiltersLeave) {
    using Effect = GovernorTrait::EffectType;
    // The farm needs a product to be affected by a production trait.
    data->ProducedResourceCache[Farm] = ResourceType::Food;
    GovernorTrait trait{.Effect = Effect::Production, .BuildingFilter = {Farm, FoodStore, Farm}};
    // The filter names Farm twice and FoodStore once. The duplicate is dropped, and FoodStore
    // falls away because it produces nothing here.
    EXPECT_THAT(trait.AffectedBuildings(), testing::ElementsAre(Farm));
    trait = {.Effect = Effect::Transport, .TerrainFilter = {TerrainType::Grassland}};
    EXPECT_THAT(trait.AffectedBuildings(),
                testing::UnorderedElementsAre(FoodStore, Stockpile, Library, Castle, University, Academy, TradingPost));
    // This effect touches no buildings, whatever the filters say.
    trait.Effect = Effect::EdictPower;
    EXPECT_THAT(trait.AffectedBuildings(), testing::IsEmpty());
}

}  // namespace
}  // namespace game
