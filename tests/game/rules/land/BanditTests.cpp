/*
 * Checks orders given on land next to the player's: attacks on bandit camps and the memory of
 * recent buildings. Orders are entities or calls that the realm carries out when it plays, so
 * results are read only afterwards. The first test counts fights in the meta state, the second
 * reads the quick build history there.
 */
#include "game/rules/land/Bandits.h"
#include "game/rules/prestige/GameStatsExt.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

class BanditTests : public testing::Test {
protected:
    void SetUp() override {
        realm.Research(10);
        realm.FillTheStores();
    }
    GameEntity& PutCamp(HexCoord place) {
        GameEntity& cell = realm.Shape(place, TerrainType::Grassland);
        cell.ReplaceBuilding(BuildingType::BanditSmall);
        // A moment of play lets the game take in the camp before a test attacks it.
        realm.Play(0.1f);
        return cell;
    }
    // This only queues the order; nothing is fought until frames are played.
    void Attack(HexCoord place) {
        realm.contexts.input->CreateEntity()->AddAttackBanditInputCommand(place, BanditAttackMode::Tactical);
    }
    int Fights() { return GameStatsExt::GetBanditFights(*realm.contexts.gameMetaState); }

    Realm realm;
};

TEST_F(BanditTests, OnlyACampBesideTheLandIsFought) {
    GameEntity& camp = PutCamp(HexCoord::East);
    PutCamp({0, 8});
    // A camp away from the land, a neighbour without a camp, and a place far off.
    Attack({0, 8});
    Attack(HexCoord::West);
    Attack({1000, 1000});
    realm.PlayFrames(1);
    EXPECT_EQ(Fights(), 0);

    Attack(HexCoord::East);
    Attack(HexCoord::East);
    realm.PlayFrames(1);
    EXPECT_EQ(Fights(), 1) << "the second order comes too late";
    EXPECT_TRUE(camp.hasConstruction());
}

TEST_F(BanditTests, LandRemembersItsLastTwoBuildings) {
    using enum BuildingType;
    realm.Shape(HexCoord::East, TerrainType::Grassland);
    const auto choose = [this](BuildingType type) {
        realm.Order(HexCoord::East, type);
        // Returned by value, so each check sees the list as it was after that order. Count as the
        // resource stands for land without a rare one.
        return *realm.contexts.gameMetaState->quickBuildHistory().Data.Find(
            {TerrainType::Grassland, ResourceType::Count});
    };
    using testing::ElementsAre;
    EXPECT_THAT(choose(Farm), ElementsAre(Farm));
    EXPECT_THAT(choose(Bakery), ElementsAre(Bakery, Farm));
    // Building a known type again moves it to the front without a duplicate. Winery then pushes
    // out Bakery, the older of the two.
    EXPECT_THAT(choose(Farm), ElementsAre(Farm, Bakery));
    EXPECT_THAT(choose(Winery), ElementsAre(Winery, Farm));

    realm.Shape(HexCoord::West, TerrainType::Grassland).AddRareResource(ResourceType::Hardwood);
    // The hardwood list starts from Winery, Farm; Bakery goes in front and Farm drops out.
    realm.Order(HexCoord::West, Bakery);
    EXPECT_THAT(
        *realm.contexts.gameMetaState->quickBuildHistory().Data.Find({TerrainType::Grassland, ResourceType::Hardwood}),
        ElementsAre(Bakery, Winery))
        << "a new kind of land begins with what the plain one knows";
}

}  // namespace
}  // namespace game
