#include "game/content/Production.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// What a building can do follows from its kind, its level and the boosts on it.
class BuildingState : public testing::Test {
protected:
    BuildingState() {
        realm.Research(10);
        land.isPlayerOwned(true);
        if (land.hasLockState()) land.RemoveLockState();
    }

    void Put(BuildingType type, int level = 1) {
        land.ReplaceLevel(level);
        land.ReplaceBuilding(type);
        realm.PlayFrames(2);
    }

    Realm realm;
    GameEntity& land = realm.Shape({-1, 0}, TerrainType::Grassland);
};

TEST_F(BuildingState, EachKindHasItsParts) {
    struct Case {
        BuildingType type;
        bool isStore, hasStock, produces, converts, hasLimit, isHome;
    };
    using enum BuildingType;
    for (const Case& c :
         {Case{Settlement, false, false, false, false, false, false},
          Case{Foodgatherer, false, true, true, false, true, false}, Case{Bakery, false, true, true, true, true, true},
          Case{FoodStore, true, true, false, false, false, true},
          Case{University, false, true, false, false, false, true},
          Case{Bridge, false, false, false, false, false, false}}) {
        SCOPED_TRACE(NameOf(c.type));
        if (land.hasResourceTable()) land.RemoveResourceTable();
        Put(c.type);
        EXPECT_EQ(land.isGlobalResourceProvider(), c.isStore);
        EXPECT_EQ(land.hasResourceTable(), c.hasStock);
        EXPECT_EQ(land.hasResourceProducer(), c.produces);
        EXPECT_EQ(land.hasResourceConverter(), c.converts);
        EXPECT_EQ(land.hasResourceLimitTable(), c.hasLimit);
        EXPECT_EQ(land.hasResourceCollectorHome(), c.isHome);
    }
}

TEST_F(BuildingState, AConverterHoldsInputsForHalfAMinuteOrTwoCycles) {
    Put(BuildingType::Bakery);
    const ResourceList& limits = land.resourceLimitTable().Max;
    const double perSecond = land.resourceConverter().ConsumptionPerSecond[ResourceType::Grains];
    EXPECT_DOUBLE_EQ(limits[ResourceType::Grains], perSecond * std::max(30.0f, 2 * land.resourceProducer().CycleTime));
    EXPECT_GT(limits[ResourceType::Bread], 0);
}

TEST_F(BuildingState, ATierShortensTheCycleAndTheRunningWait) {
    Put(BuildingType::Farm, 9);
    land.isResourceProducerAutoStart(true);
    realm.PlayFrames(2);
    ASSERT_TRUE(land.isWaiting());
    const ResourceProducer before{land.resourceProducer().AmountPerSecond.Copy(), land.resourceProducer().CycleTime};
    land.ReplaceLevel(10);
    realm.PlayFrames(2);
    EXPECT_FLOAT_EQ(land.resourceProducer().CycleTime, before.CycleTime / 2);
    EXPECT_GT(land.resourceProducer().AmountPerSecond[ResourceType::Grains],
              2 * before.AmountPerSecond[ResourceType::Grains]);
    ASSERT_TRUE(land.hasTimestamp());
    EXPECT_LE(land.timestamp().Time, realm.contexts.game->currentTime().Time + before.CycleTime / 2);
}

TEST_F(BuildingState, ABoostThatGoesIsForgotten) {
    Put(BuildingType::Farm);
    const double plain = land.resourceProducer().AmountPerSecond[ResourceType::Grains];
    GameEntity* boost = realm.contexts.game->CreateEntity();
    boost->AddBoostId("AnEdict");
    boost->AddGridPosition(GridEntityExt::GetCellPosition(land));
    boost->AddProductionBoost(3, {}, ResourceType::Count);
    boost->isBoostActive(true);
    realm.PlayFrames(2);
    EXPECT_DOUBLE_EQ(land.resourceProducer().AmountPerSecond[ResourceType::Grains], 3 * plain);
    realm.contexts.game->DestroyEntity(boost);
    realm.PlayFrames(2);
    EXPECT_DOUBLE_EQ(land.resourceProducer().AmountPerSecond[ResourceType::Grains], plain);
}

}  // namespace
}  // namespace game
