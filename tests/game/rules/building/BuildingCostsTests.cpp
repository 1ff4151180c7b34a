/*
 * Checks the arithmetic behind tiers, prices, building counts and affordable levels against small
 * tables with easily traced numbers. The tests in Costs first write their figures into the balance
 * data, then call Activate and ask for prices. Cells are put straight into the game context, so no
 * map, stores or running systems take part, and whatever a price depends on has to be set up by
 * the test itself.
 */
#include "game/content/LevelTierBoosts.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/BuildingPrices.h"
#include "tests/game/Content.h"
#include "tests/game/Rules.h"

using testing::ElementsAre;

namespace game {
namespace {

using enum BuildingType;
using namespace BalanceTools;

TEST(LevelTiers, AreReachedAtTheirLevels) {
    const GameContent content;
    using namespace LevelTierBoosts;
    // Past the final tier the next one stays at that tier, as 10000 for a farm at level 12000.
    // Before the first tier the last one is 0 for a farm but -1 for the castle.
    struct {
        BuildingType type;
        int level, reached, next, last;
    } const cases[] = {
        {Farm, 9, 0, 10, 0},
        {Farm, 10, 1, 25, 10},
        {Farm, 24, 1, 25, 10},
        {Farm, 1050, 10, 1100, 1000},
        {Farm, 12000, 22, 10000, 10000},
        {University, 100, 10, 100, 100},
        {VillageCenter, 47, 9, 50, 45},
        {Castle, 1, 0, 2, -1},
        {Castle, 6, 5, 7, 6},
    };
    const BalanceTools::Using before(BalanceTools::Share());
    BalanceTools::ChangeActive([](BalanceData& data) { data.Unlocks = CastleUnlocks::TableFor(data); });
    for (const auto& [type, level, reached, next, last] : cases) {
        EXPECT_EQ(GetNumberOfLevelTierBoosts(type, level), reached) << ToString(type) << level;
        EXPECT_EQ(GetNextLevelTierBoostLevel(type, level), next) << ToString(type) << level;
        EXPECT_EQ(GetLastLevelTierBoostLevel(type, level), last) << ToString(type) << level;
    }
    // The largest int means that no further tier exists, so a comparison with a real level needs
    // no special case.
    EXPECT_EQ(GetNextLevelTierBoostLevel(TradingPost, 1), std::numeric_limits<int>::max());
    // An index below the first tier gives level 1 and no error.
    EXPECT_EQ(GetLevelOfLevelTierBoost(Farm, -1), 1);
}

class Costs : public Rules {
protected:
    static double FoodOf(const ResourceList& cost) { return cost[ResourceType::Food]; }

    // The cell gets neither a position nor a place in a grid. Count stands for no building, and
    // then the component is left out altogether.
    GameEntity* Land(TerrainType terrain, BuildingType building = Count) {
        GameEntity* cell = contexts.game->CreateEntity();
        cell->AddTerrain(terrain);
        cell->isPlayerOwned(true);
        if (building != Count) cell->AddBuilding(building);
        return cell;
    }
};

TEST_F(Costs, OfNewBuildingsGrowWithTheirNumber) {
    data->BuildCostBaseTable[Farm] = {Curve(100, 1, 1.5f, 0.1f), {}, {{{5, 2}}}};
    // The step table overrules the curve for the numbers it lists: entry 0 is empty, entry 1 asks
    // for 7 wood. Number 2 lies past its end, so the curve answers with 100 * 1.5^2 * 1.2 = 270.
    data->BuildamountCostSteptable[Farm].Cost = {{}, {{ResourceType::Wood, 7}}};
    Activate();
    EXPECT_TRUE(CoreBuildCost(Farm, 0).IsEmpty());
    EXPECT_EQ(CoreBuildCost(Farm, 1).ToString(), "[Wood:7]");
    // The surcharge is a float.
    EXPECT_EQ(CoreBuildCost(Farm, 2).ToString(), "[Food:270]");
    EXPECT_DOUBLE_EQ(FoodOf(CoreBuildCost(Farm, 2)), 100 * 2.25 * double{0.1f * 2 + 1});
    // Kiln is given no costs here and comes out as an empty price.
    EXPECT_TRUE(CoreBuildCost(Kiln, 2).IsEmpty());
}

TEST_F(Costs, OfUpgradesFollowTheCurve) {
    data->BuildCostBaseTable[Farm] = {Curve(10, 1.1f), {{{1, 1, 0, 0, 1}, {3, 4, 0, 0, 1}}}};
    data->BuildCostBaseTable[Castle] = {Curve(10, 1.1f)};
    Activate();
    const double growth = 1.1f;
    // Level n costs 10 * 1.1^n, so two levels from level 1 add up the prices of levels 2 and 3.
    EXPECT_DOUBLE_EQ(FoodOf(UpgradeCost(Farm, 1, 2)), 10 * growth * growth + 10 * growth * growth * growth);
    // Levels 2 and 3 cost one wood each. The second step takes over at level 4, so levels 4 and 5
    // cost three each.
    EXPECT_EQ(UpgradeCost(Farm, 1, 4)[ResourceType::Wood], 1 + 1 + 3 + 3);
    // Level 10 is a tier.
    EXPECT_NEAR(FoodOf(UpgradeCost(Farm, 9, 1)), 5.4 * FoodOf(UpgradeCost(Castle, 9, 1)), 1e-4);

    // No levels give a list without storage, not a list of zeros.
    EXPECT_EQ(UpgradeCost(Farm, 1, 0).R, nullptr);
    EXPECT_THROW(UpgradeCost(Farm, 1, std::numeric_limits<int>::max()), std::invalid_argument);
    // CoreBuildCost answers a type without costs with an empty price, but here it is an error, so
    // callers must know that the type can be upgraded.
    EXPECT_THROW(UpgradeCost(Kiln, 1, 1), std::out_of_range);
    // BuildCost takes the first level to be bought, not the present one. Level 1 alone is priced
    // as a new building, while two levels starting there are priced as an upgrade from 0.
    EXPECT_EQ(FoodOf(BuildCost(Farm, 1, 1, contexts)), FoodOf(CoreBuildCost(Farm, 0)));
    EXPECT_EQ(FoodOf(BuildCost(Farm, 1, 2, contexts)), FoodOf(UpgradeCost(Farm, 0, 2)));
}

TEST_F(Costs, OfLandCountTheTilesThatWereNotFree) {
    data->BuildCostBaseTable[Settlement] = {Curve(1, 1, 2)};
    data->MapCampaign.Maps.resize(2);
    data->MapCampaign.Maps[1].Start = 3;
    data->MapCampaign.Maps[1].PriceScale = 10;
    Activate();
    Land(TerrainType::Grassland);
    Land(TerrainType::Grassland);
    GameEntity* village = Land(TerrainType::Forest);
    CellStateTools::AddCellStateFlags(*village, CellStates::AffectedByVillage);
    GameEntity* claimed = contexts.game->CreateEntity();
    claimed->AddTerrain(TerrainType::Forest);
    claimed->AddConstruction(claimed->CreateConstruction());
    const auto price = [&](TerrainType terrain) { return FoodOf(BalanceTools::NextSettlementCost(contexts, terrain)); };
    // Four cells are laid out but three of them count, and the price doubles with each: 2^3 = 8.
    EXPECT_EQ(price(TerrainType::Grassland), 8);

    OrderedMap<TerrainType, int> free;
    for (const auto& [terrain, name] : EnumNames<TerrainType>::entries) free[terrain] = 0;
    free[TerrainType::Grassland] = 3;
    contexts.cache->SetFreelandCache(free);
    // Two grassland cells are in use and three are free, so the next costs nothing. One forest
    // cell counts and none is free, which makes 2^1 = 2.
    EXPECT_EQ(price(TerrainType::Grassland), 0);
    EXPECT_EQ(price(TerrainType::Forest), 2);

    contexts.game->SetMapVersion(1, 1);
    // The map's Start of 3 is added to the one forest cell, giving 2^4 = 16. Once the scale is
    // set, the map's PriceScale of 10 takes the place of the 2, giving 10^4.
    EXPECT_EQ(price(TerrainType::Forest), 16);
    SetSettlementCostScale(1);
    EXPECT_EQ(price(TerrainType::Forest), 10000);
    // A game without a campaign goes on.
    contexts.game->ReplaceMapVersion(1, 7);
    // Map 7 lies past the two that exist. No Start is added and the base becomes 1.7, so one
    // counted cell costs 1.7^1.
    SetSettlementCostScale(7);
    EXPECT_FLOAT_EQ(static_cast<float>(price(TerrainType::Forest)), 1.7f);
}

TEST_F(Costs, BuildingsAreCountedAgainAfterChanges) {
    Activate();
    GameEntity* bridge = Land(TerrainType::Water, BridgeSouthEastNorthWest);
    // A bridge that runs in another direction counts as a Bridge. Asking before and after each
    // change shows that no outdated count is handed out.
    EXPECT_EQ(ExistingAmountOfBuilding(contexts, Bridge), 1);
    EXPECT_EQ(ExistingAmountOfBuilding(contexts, Farm), 0);
    Land(TerrainType::Water, Bridge);
    EXPECT_EQ(ExistingAmountOfBuilding(contexts, Bridge), 2);
    // The building stays where it is; losing the owner alone has to lower the count.
    bridge->isPlayerOwned(false);
    EXPECT_EQ(ExistingAmountOfBuilding(contexts, Bridge), 1);
}

TEST_F(Costs, ThePlayerAffordsSoManyLevels) {
    data->BuildCostBaseTable[Farm] = {Curve(2), Curve(0), Curve(1)};
    data->BuildCostBaseTable[Castle] = {Curve(0)};
    data->Techtree.Data["Tech.Farm"].Building = Farm;
    data->Techtree.Data["Tech.Farm"].LevelUnlock = {8, 30};
    data->MinPrestigeForCastleLevel7 = 15;
    Activate();
    contexts.viewModel->SetTotalAvailableResources({}, {{ResourceType::Food, 12}, {ResourceType::Science, 100}});
    EXPECT_EQ(DetermineMaxupgradePossible(Farm, 1, contexts), 0) << "not researched";
    GameMetaStateEntity* tech = contexts.gameMetaState->CreateEntity();
    tech->AddTechStateInfo("Tech.Farm", {});
    tech->AddLevel(1);
    // A level costs 2 food, so 12 food pay for six levels from level 1. From level 5 the research,
    // which ends at level 8, leaves only three.
    EXPECT_EQ(DetermineMaxupgradePossible(Farm, 1, contexts), 6);
    EXPECT_EQ(DetermineMaxupgradePossible(Farm, 5, contexts), 3);
    EXPECT_EQ(DetermineMaxupgradePossible(Farm, 9, contexts), 0);
    // Now level 30 is allowed and money decides: levels 6 to 9 take 8 food, and the 4 that remain
    // do not pay for the tier.
    tech->ReplaceLevel(2);
    EXPECT_EQ(DetermineMaxupgradePossible(Farm, 5, contexts), 4) << "level 10 costs more";

    EXPECT_EQ(GetMaxLevelForBuildingType(Castle, contexts), 6);
    contexts.gameMetaState->SetPrestige(15);
    // Exactly the required 15 is enough to pass level 6.
    EXPECT_EQ(GetMaxLevelForBuildingType(Castle, contexts), 9);
    contexts.gameMetaState->ReplacePrestige(35);
    // The castle costs nothing here, so money sets no bound and the answer stops at a fixed
    // ceiling.
    EXPECT_EQ(DetermineMaxupgradePossible(Castle, 1, contexts), 10000);
    EXPECT_EQ(GetMaxLevelForBuildingType(TradingPost, contexts), 1);
}

}  // namespace
}  // namespace game
