#include "engine/base/Random.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/economy/solver/StateCopySyncer.h"
#include "game/rules/villages/VillageTools.h"
#include "tests/game/Realm.h"
#include "tests/game/rules/economy/Kingdom.h"

namespace game {
namespace {

const EconomyResult* ResultOf(World& world) {
    ResourceCollectorsContext& collectors = *world.contexts.resourceCollectors;
    return collectors.hasResourceTransportEconomyResult() ? collectors.resourceTransportEconomyResult().Data.get()
                                                          : nullptr;
}

/// All flows, link by link.
std::vector<double> FlowsOf(World& world) {
    std::vector<double> flows;
    const EconomyResult* result = ResultOf(world);
    if (!result) return flows;
    for (const EconomyNetwork* network : {&result->WithoutBacklog, &result->WithBacklog}) {
        for (const EconomyNetworkNode& node : network->Buildings) {
            for (const SourceLink& link : node.Sources) flows.push_back(link.Amount);
        }
    }
    return flows;
}

TEST(EconomyOrchestratorTests, TheGameFollowsItsEconomyAndRunsRepeatExactly) {
    std::vector<std::vector<double>> runs;
    for (int run = 0; run < 2; ++run) {
        engine::Random::Main() = engine::Random(7);
        Realm realm;
        BuildRandomKingdom(realm, 60, 3);
        realm.Play(1);
        std::vector<double>& seen = runs.emplace_back();
        for (int i = 0; i < 3; ++i) {
            const std::vector<double> flows = FlowsOf(realm);
            ASSERT_TRUE(std::ranges::any_of(flows, [](double flow) { return flow > 0; }));
            seen.insert(seen.end(), flows.begin(), flows.end());
            realm.Play(17);
        }
    }
    EXPECT_EQ(runs[0], runs[1]);
}

TEST(EconomyOrchestratorTests, ANewSolveIsAskedForWhenFlowsMayChange) {
    using enum BuildingType;
    Realm realm;
    BuildRandomKingdom(realm, 30, 3);
    realm.PlayFrames(5);

    int asked = 0;
    const engine::Subscription counting =
        realm.contexts.resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceCollectionScheduleDirty)
            ->OnEntityAdded.Subscribe([&](auto&&...) { ++asked; });
    const auto asksAfter = [&](const std::function<void()>& change) {
        asked = 0;
        change();
        realm.PlayFrames(1);
        return asked;
    };
    const auto firstWhere = [&](const auto& fits) -> GameEntity& {
        for (GameEntity* cell : realm.contexts.game->GetGroup(GameMatcher::Building)->GetEntities()) {
            if (cell->isPlayerOwned() && fits(*cell)) return *cell;
        }
        throw std::runtime_error("no such building");
    };
    const auto select = [&](const GameEntity& cell) {
        realm.contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(cell));
    };
    GameEntity& producer = firstWhere([](const GameEntity& cell) {
        return GridEntityExt::IsProductionBuilding(cell) && !GridEntityExt::IsResourceConverter(cell) &&
               cell.isResourceCollectorTarget();
    });

    EXPECT_EQ(asksAfter([] {}), 0);
    EXPECT_EQ(asksAfter([&] { producer.ReplaceResourceTable(producer.resourceTable()); }), 0);
    EXPECT_EQ(asksAfter([&] { producer.ReplaceLevel(producer.level().Data + 1); }), 1);
    EXPECT_EQ(asksAfter([&] { select(producer); }), 0);
    EXPECT_EQ(asksAfter([&] { select(realm.Castle()); }), 1) << "a building with carts";
    EXPECT_EQ(asksAfter([&] { TechStateTools::StartResearch(realm.contexts, TechStateTools::TECH_TRADINGPOST_ID); }),
              1);

    constexpr CellStates kTarget = CellStates::ResourceCollectorOverCommitTarget;
    EXPECT_EQ(asksAfter([&] { CellStateTools::AddCellStateFlags(producer, kTarget); }), 0);
    EXPECT_EQ(asksAfter([&] {
                  CellStateTools::RemoveCellStateFlags(producer, kTarget);
                  CellStateTools::AddCellStateFlags(producer, kTarget);
              }),
              0);
    EXPECT_EQ(asksAfter([&] { CellStateTools::RemoveCellStateFlags(producer, kTarget); }), 1);
}

TEST(EconomyOrchestratorTests, TheSolverBeginsWithTheScaleOfTheSave) {
    Realm realm;
    BuildRandomKingdom(realm, 10, 3);
    for (const auto& [saved, used] : {std::pair{3.0f, 3.0f}, {0.5f, 1.0f}, {INFINITY, 1.0f}, {1e9f, 100.0f}}) {
        realm.contexts.appState->ReplaceSolverStats(saved);
        realm.contexts.gameEvents->CreateEntity()->AddGameLoadedEvent(nullptr);
        realm.contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
        realm.PlayFrames(3);
        EXPECT_EQ(realm.contexts.appState->solverStats().LastUsedSolverScale, used) << saved;
    }
}

TEST(EconomyOrchestratorTests, TheSolverSeesTheGameAsItIs) {
    Realm realm;
    BuildRandomKingdom(realm, 30, 5);
    Contexts copy;
    StateCopySyncer syncer(realm.contexts, copy);
    const auto expectTheSame = [&] {
        syncer.Update();
        for (const GameEntity* cell : realm.contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities()) {
            const GameEntity* twin = GridEntityExt::GetGridEntity(*copy.game, GridEntityExt::GetCellPosition(*cell));
            ASSERT_TRUE(twin);
            EXPECT_EQ(GridEntityExt::GetBuildingType(twin), GridEntityExt::GetBuildingType(cell));
            EXPECT_EQ(twin->isPlayerOwned(), cell->isPlayerOwned());
            EXPECT_EQ(twin->hasConstruction(), cell->hasConstruction());
            ASSERT_EQ(twin->hasResourceTable(), cell->hasResourceTable());
            if (cell->hasResourceTable()) {
                const ResourceList &stock = cell->resourceTable().Amount, &known = twin->resourceTable().Amount;
                EXPECT_NE(stock.R, known.R);
                EXPECT_TRUE(std::ranges::equal(stock, known));
            }
        }
        EXPECT_EQ(copy.game->GetGroup(GameMatcher::ResourceCollector)->count(), 0);
    };
    expectTheSame();

    GameContext& game = *realm.contexts.game;
    const auto countBoosts = [&] { return copy.game->GetGroup(GameMatcher::ProductionBoost)->count(); };
    const int boosts = countBoosts();
    GameEntity* boost = game.CreateEntity();
    boost->AddProductionBoost(2, {}, ResourceType::Count);
    GameEntity* cart = game.CreateEntity();
    syncer.Update();
    EXPECT_EQ(countBoosts(), boosts + 1);

    game.DestroyEntity(boost);
    cart->AddFsmData({}, FsmData_FsmType::ResourceCollector);
    cart->AddResourceCollector(HexCoord::Zero, 0, {}, {}, -1);
    GameEntity& farm = realm.Shape(GridEntityExt::GetCastlePos(game) + HexCoord{1, 0}, TerrainType::Grassland);
    farm.AddBuilding(BuildingType::Farm);
    const GameEntity& twin = *GridEntityExt::GetGridEntity(*copy.game, GridEntityExt::GetCellPosition(farm));
    EXPECT_EQ(VillageTools::FindNearestVillageCenter(copy, twin), nullptr);
    realm.Shape(GridEntityExt::GetCastlePos(game) + HexCoord{3, 0}, TerrainType::Grassland)
        .AddBuilding(BuildingType::VillageCenter);
    realm.Play(3);
    expectTheSame();
    EXPECT_EQ(countBoosts(), boosts);
    EXPECT_TRUE(VillageTools::FindNearestVillageCenter(copy, twin));
}

}  // namespace
}  // namespace game
