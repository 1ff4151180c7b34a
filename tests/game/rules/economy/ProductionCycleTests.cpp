#include "game/entities/CellStateTools.h"
#include "game/entities/GameEventsContext.h"
#include "game/rules/economy/EconomyUtils.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// A building beside the castle that works by itself, with the rates that a test gives it.
class ProductionCycle : public testing::Test {
protected:
    static constexpr HexCoord kPlace{1, 0};

    /// Waits end to the frame.
    ProductionCycle() { realm.contexts.appState->isForceImmediateSystemExecution(true); }

    void Build(BuildingType type, float cycle, double rate) {
        realm.Shape(kPlace, TerrainType::Grassland);
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(type, kPlace, 1, true);
        realm.PlayFrames(2);
        product = EconomyUtils::GetProducedResource(cell);
        cell.ReplaceResourceTable(ResourceTools::CreateResourceList());
        cell.resourceLimitTable().Max.SetResource(product, 1e9);
        cell.resourceProducer() = {{{product, rate}}, cycle};
        Restart(cycle);
    }
    void Restart(float wait) {
        if (cell.isWaiting()) {
            cell.isWaiting(false);
            cell.RemoveTimestamp();
        }
        GridEntityExt::AddWaitWithTimestamp(cell, *realm.contexts.game, wait);
    }
    double Stock(ResourceType type) { return cell.resourceTable().Amount[type]; }
    bool Has(CellStates flag) { return CellStateTools::HasAllCellStateFlags(cell, flag); }

    Realm realm;
    GameEntity& cell = realm.Cell(kPlace);
    ResourceType product = ResourceType::Count;
};

TEST_F(ProductionCycle, ShortCyclesAreMadeTogether) {
    Build(BuildingType::Foodgatherer, 0.2f, 10);
    realm.Play(0.25f);
    EXPECT_FLOAT_EQ(static_cast<float>(Stock(product)), 3.5f);
    EXPECT_NEAR(cell.timestamp().Time - cell.timestamp().CreationTime, 0.35f, 1e-4f);
}

TEST_F(ProductionCycle, MissedCyclesAreMadeUpFor) {
    Build(BuildingType::Foodgatherer, 10, 2);
    realm.Play(35, 35);
    realm.PlayFrames(1);
    EXPECT_EQ(Stock(product), 60);
    EXPECT_NEAR(cell.timestamp().Time - cell.timestamp().Offset - realm.contexts.game->currentTime().Time, 5, 0.1);

    Build(BuildingType::Foodgatherer, 0, 2);
    realm.Play(35, 35);
    realm.PlayFrames(1);
    EXPECT_LT(Stock(product), 2) << "no number of cycles without a length can have been missed";
}

TEST_F(ProductionCycle, AConverterStopsAtItsFirstShortInput) {
    using enum ResourceType;
    const struct {
        double first, second, firstLeft, secondLeft, made;
        bool stalls;
    } cases[] = {{20, 20, 10, 10, 10, false}, {4, 20, 0, 16, 4, true}, {4, 2, 0, 0, 4, true}};
    for (const auto& [first, second, firstLeft, secondLeft, made, stalls] : cases) {
        Build(BuildingType::Sawmill, 10, 1);
        CellStateTools::RemoveCellStateFlags(cell, CellStates::IngressStalled);
        cell.resourceConverter().ConsumptionPerSecond = {{Food, 1}, {Science, 1}};
        cell.ReplaceResourceTable({{Food, first}, {Science, second}});
        Restart(10);
        realm.Play(10.1f);
        EXPECT_FLOAT_EQ(static_cast<float>(Stock(Food)), static_cast<float>(firstLeft));
        EXPECT_FLOAT_EQ(static_cast<float>(Stock(Science)), static_cast<float>(secondLeft));
        EXPECT_FLOAT_EQ(static_cast<float>(Stock(product)), static_cast<float>(made));
        EXPECT_EQ(Has(CellStates::IngressStalled), stalls);
        EXPECT_EQ(cell.isWaiting(), !stalls);
    }
    // A delivery that lasts for a cycle lets it go on.
    cell.ReplaceResourceTable({{Food, 10}, {Science, 9.995}});
    CellStateTools::AddCellStateFlags(cell, CellStates::ReCheckIngress);
    realm.PlayFrames(2);
    EXPECT_FALSE(Has(CellStates::IngressStalled));
    EXPECT_TRUE(cell.isWaiting());
}

TEST_F(ProductionCycle, AFullStoreStandsStillUntilThereIsRoom) {
    Build(BuildingType::Foodgatherer, 1, 10);
    cell.resourceLimitTable().Max.SetResource(product, 15);
    realm.Play(5);
    EXPECT_EQ(Stock(product), 15);
    EXPECT_TRUE(Has(CellStates::OutputStorageFull));
    EXPECT_FALSE(cell.isWaiting());
    realm.contexts.input->CreateEntity()->AddCollectInputCommand(kPlace);
    realm.Play(1.2f);
    EXPECT_EQ(Stock(product), 10);
    EXPECT_TRUE(cell.isWaiting());

    realm.Play(3);
    ASSERT_TRUE(Has(CellStates::OutputStorageFull));
    cell.resourceLimitTable().Max.SetResource(product, 100);
    cell.ReplaceResourceLimitTable(cell.resourceLimitTable());
    realm.PlayFrames(2);
    EXPECT_FALSE(Has(CellStates::OutputStorageFull)) << "a larger store has room again";
    EXPECT_TRUE(cell.isWaiting());
}

TEST_F(ProductionCycle, PrestigeCountsWhatReachesTheStores) {
    Build(BuildingType::Foodgatherer, 1000, 1);
    const auto store = [this](GameEntity& target, bool dontTrack) {
        const double before = realm.contexts.gameMetaState->totalResourcesCollectedInRun().Amount.Sum();
        EconomyUtils::TryStoreInCell(realm.contexts, target, ResourceType::Food, kPlace,
                                     GridEntityExt::GetCellPosition(target), 10, {.dontTrackForPrestige = dontTrack});
        realm.PlayFrames(1);
        return realm.contexts.gameMetaState->totalResourcesCollectedInRun().Amount.Sum() - before;
    };
    EXPECT_EQ(store(realm.Castle(), false), 10);
    EXPECT_EQ(store(realm.Castle(), true), 0);
    EXPECT_EQ(store(cell, false), 0);
}

}  // namespace
}  // namespace game
