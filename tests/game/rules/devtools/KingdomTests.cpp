#include "game/content/Production.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum BuildingType;

class Kingdoms : public testing::TestWithParam<int> {
protected:
    Kingdoms() {
        Kingdom::Found(realm.contexts, 150);
        realm.Play(0.2f);
        for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(game)->GetEntities()) land.push_back(cell);
    }
    bool IsNear(const GameEntity& building, int reach, auto&& isWanted) {
        const HexCoord place = GridEntityExt::GetCellPosition(building);
        return std::ranges::any_of(land, [&](const GameEntity* other) {
            return isWanted(other->building().Data) &&
                   GridExt::DistanceToPoint(place, GridEntityExt::GetCellPosition(*other)) <= reach;
        });
    }

    Realm realm{GetParam()};
    GameContext& game = *realm.contexts.game;
    std::vector<const GameEntity*> land;
};

TEST_P(Kingdoms, AreWholeAndSupplied) {
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(game), 150);
    const auto connected = TerrainTools::GetConnectedSet(game, GridEntityExt::GetCastlePos(game), HexCoord::Invalid);
    EXPECT_EQ(connected.size(), 150);

    OrderedMap<BuildingType, int> count;
    for (const GameEntity* cell : land) {
        const BuildingType type = cell->building().Data;
        ++count[type];
        const ResourceType needed = GameRules::RareResourceForBuilding(type);
        EXPECT_TRUE(needed == ResourceType::Count || cell->rareResource().Type == needed);
        if (type == Settlement || type == Castle || GameRules::IsPermanentMapBuilding(type)) continue;
        EXPECT_EQ(cell->terrain().Type, GameRules::GetTerrainForBuilding(type)) << NameOf(type);
        if (BalanceTools::ProducedResource(type) == ResourceType::Count) continue;
        EXPECT_TRUE(cell->isResourceProducerAutoStart() && cell->isResourceCollectorTarget());
    }
    for (const BuildingType type : {FoodStore, Stockpile, Library, University, Foodgatherer, Woodcutter, Sawmill})
        EXPECT_GT(count.ValueOr(type, 0), 0) << NameOf(type);
    EXPECT_TRUE(std::ranges::any_of(land, [this](const GameEntity* cell) {
        return cell->building().Data == Sawmill &&
               IsNear(*cell, 2, [](BuildingType type) { return type == Woodcutter; });
    }));
}

TEST_P(Kingdoms, HaveGovernorsOfEveryKindSomeOfThemAtWork) {
    std::set<std::pair<GovernorClass, int>> kinds;
    int inTheCastle = 0;
    const GameMetaStateEntity* learning = nullptr;
    for (const GameMetaStateEntity* governor : GovernorTools::GetLivingGovernors(*realm.contexts.gameMetaState)) {
        for (const auto& [id, degree] : governor->governorTraits().Degree)
            kinds.emplace(TxProductIdExt::GetGovernorClass(governor->txProductId().Data), degree);
        const BuildingType home =
            GridEntityExt::GetBuildingType(GovernorTools::GetDeploymentCell(realm.contexts, *governor));
        inTheCastle += home == Castle;
        if (home == Academy) learning = governor;
    }
    EXPECT_EQ(kinds.size(), 15);
    EXPECT_EQ(inTheCastle, TechStateTools::GetCastleGovernorSlots(realm.contexts));
    ASSERT_TRUE(learning);
    const auto progress = [&] { return learning->level().Data + GovernorTools::GetLevelupTrainingProgress(learning); };
    const float before = progress();
    for (int i = 0; i < 20 && progress() == before; ++i) realm.Play(10, 0.1f);  // the best goods come from afar
    EXPECT_GT(progress(), before) << "carts bring what he learns from";
}

TEST(KingdomWithoutACampaign, HasNoGovernors) {
    Realm realm(0);
    BalanceTools::ChangeActive([](BalanceData& data) { data.MapCampaign = {}; });
    Kingdom::Found(realm.contexts, 60);
    realm.Play(0.2f);
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(*realm.contexts.game), 60);
    EXPECT_TRUE(GovernorTools::GetLivingGovernors(*realm.contexts.gameMetaState).empty());
}

INSTANTIATE_TEST_SUITE_P(Maps, Kingdoms, testing::Range(0, 6));

struct Size {
    int map, tiles;
};
class KingdomsOfAllSizes : public testing::TestWithParam<Size> {};

TEST_P(KingdomsOfAllSizes, DeliverWhatTheirCountersShow) {
    Realm realm(GetParam().map);
    Kingdom::Found(realm.contexts, GetParam().tiles);
    ResourceCollectorsContext& carts = *realm.contexts.resourceCollectors;
    for (int i = 0; i < 60 && !carts.hasTotalTransportByType(); ++i) realm.Play(1, 0.1f);
    ASSERT_TRUE(carts.hasTotalTransportByType());
    realm.Play(60, 0.1f);  // the first carts are on their way

    const TotalAvailableResources& total = realm.contexts.viewModel->totalAvailableResources();
    const ResourceList before = total.NormalizedAmount.Copy();
    ResourceList shown;
    for (int second = 0; second < 600; ++second) {
        realm.Play(1, 0.1f);
        shown.AddResources(carts.totalTransportByType().Current);
    }
    for (const ResourceType type : {ResourceType::Food, ResourceType::Wood}) {
        const double delivered = total.NormalizedAmount[type] - before[type];
        EXPECT_NEAR(delivered, shown[type], 0.1 * shown[type]) << NameOf(type);
    }
    EXPECT_GT(shown.Sum(), 0);

    int working = 0, starving = 0;
    for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(*realm.contexts.game)->GetEntities()) {
        if (!cell->hasResourceConverter()) continue;
        ++working;
        starving += CellStateTools::HasAllCellStateFlags(*cell, CellStates::IngressStalled);
    }
    EXPECT_LE(starving, working / 4);
}

INSTANTIATE_TEST_SUITE_P(Sizes, KingdomsOfAllSizes,
                         testing::Values(Size{1, 5}, Size{1, 21}, Size{3, 29}, Size{4, 45}, Size{0, 60}, Size{2, 100}),
                         [](const auto& info) {
                             return "Map" + std::to_string(info.param.map) + "With" + std::to_string(info.param.tiles);
                         });

}  // namespace
}  // namespace game
