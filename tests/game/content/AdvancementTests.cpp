#include <limits>

#include "game/content/BuildingCosts.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/building/CollectionAutomation.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/land/Bandits.h"
#include "game/rules/villages/VillageRules.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace BalanceTools;
using enum ResourceType;

using Advancement = Rules;

TEST_F(Advancement, ResearchCostsByItsOwnListOrByTheLevelTable) {
    data->Techtree.Data["a"].Cost = {{{Wood, 1}}, {{Wood, 2}}};
    data->Techtree.Data["b"].Cost = {{{Wood, 3}, {Science, 10}}};
    data->TechtreeBasicUpgradeData.Data = {{0, 0}, {0, 0}, {5, 1}};
    Activate();
    EXPECT_EQ(GetResearchCost("a", 2)[Wood], 2);
    EXPECT_EQ(GetResearchCost("b", 1)[Science], 10);
    EXPECT_EQ(GetResearchCost("b", 2)[Science], 50);
    EXPECT_EQ(GetResearchCost("b", 2)[Wood], 3);
    EXPECT_THROW(GetResearchCost("a", 3), std::out_of_range);
    EXPECT_THROW(GetResearchCost("b", 3), std::out_of_range);
}

TEST_F(Advancement, MultipliersFollowTheirCurves) {
    const struct {
        int level;
        float factor;
    } kUpgrades[] = {{0, 1}, {9, 1.9f}, {10, 2.2f}, {24, 6.4f}, {25, 7.3f}};
    for (const auto& [level, factor] : kUpgrades)
        EXPECT_FLOAT_EQ(PermanentUpgradeEconomyBoostFactor(level), factor) << level;
    EXPECT_NEAR(PermanentUpgradeEconomyBoostFactor(50) - PermanentUpgradeEconomyBoostFactor(49), 2.7, 1e-5);

    const struct {
        int level;
        double factor;
    } kNeighbours[] = {{1, 2.0}, {10, 2.18}, {50, 3.0}, {99, 3.85}, {100, 4}, {500, 4}};
    for (const auto& [level, factor] : kNeighbours)
        EXPECT_NEAR(GetAdjacencyBoostMultiplier(level), factor, 1e-9) << level;
}

TEST_F(Advancement, GovernorsCostMoreThanAnyoneHasBeyondTheirLastLevel) {
    data->GovernorTraitLevelCost = {{0, 0, 0}, {1, 2, 3}};
    data->CastleRadiusIncreaseLevels = {5, 10, 15};
    Activate();
    EXPECT_EQ(GovernorLevelupCost(GovernorClass::Material, 1)[Wood], 2);
    EXPECT_EQ(GovernorLevelupCost(GovernorClass::Science, 2)[Science], std::numeric_limits<double>::max());
    EXPECT_THROW(GovernorLevelupCost(GovernorClass::All, 1), std::out_of_range);
    GameMetaStateEntity* const governor = contexts.gameMetaState->CreateEntity();
    governor->AddTxProductId("Gov.F.Rnd.2");
    governor->AddLevel(0);
    EXPECT_EQ(GovernorLevelupCost(*governor)[Food], 1);

    const int kRadii[][2] = {{4, 1}, {5, 2}, {9, 2}, {15, 4}};
    for (const auto& [level, radius] : kRadii) EXPECT_EQ(CastleGovernorInfluenceRangeRadius(level), radius) << level;
}

TEST_F(Advancement, BanditsTakeWoodOrScience) {
    data->MapCampaign.Maps.resize(1);
    data->MapCampaign.Maps[0].BanditMediumCost = 10000;
    Activate();
    const auto cost = [&](BanditAttackMode mode) {
        return *BanditBattleCost(contexts, BuildingType::BanditMedium, mode);
    };
    EXPECT_FALSE(BanditBattleCost(contexts, BuildingType::BanditMedium, BanditAttackMode::Tactical)) << "no map";
    contexts.game->SetMapVersion(1, 0);
    EXPECT_DOUBLE_EQ(cost(BanditAttackMode::Outsmart)[Science], 17.5);
    EXPECT_DOUBLE_EQ(cost(BanditAttackMode::Tactical)[Science], 17.5);
    EXPECT_DOUBLE_EQ(cost(BanditAttackMode::Tactical)[Wood], 3500);
    EXPECT_DOUBLE_EQ(cost(BanditAttackMode::Overwhelm)[Wood], 10000);
}

TEST_F(Advancement, AutomationNeedsAStoreAndGrowsWithTheTenthBuilding) {
    using enum BuildingType;
    data->BuildCostBaseTable[Farm] = {Curve(10, 1.1f, 2), {}, {}};
    data->BuildingProductionBaseTable = {{Farm, {{ResourceType::Food, 1}}}};
    Activate();
    EXPECT_EQ(BuildingCollectionAutomationCost(Farm, 9)[Food], UpgradeCost(Farm, 30, 2)[Food]);
    EXPECT_EQ(BuildingCollectionAutomationCost(Farm, 10)[Food], 10 * 2048);

    BuildingType missing;
    EXPECT_FALSE(BuildingCollectionAutomationAvailable(contexts, Farm, missing));
    EXPECT_EQ(missing, Count);
    contexts.gameMetaState->SetContentLockState({}, {});
    ContentUnlockTools::UnlockBuilding(contexts, FoodStore);
    EXPECT_FALSE(BuildingCollectionAutomationAvailable(contexts, Farm, missing));
    EXPECT_EQ(missing, FoodStore);
    GameEntity* const store = contexts.game->CreateEntity();
    store->AddBuilding(FoodStore);
    store->isGlobalResourceProvider(true);
    store->isPlayerOwned(true);
    EXPECT_TRUE(BuildingCollectionAutomationAvailable(contexts, Farm, missing));
}

TEST_F(Advancement, VillagesFollowTheMapAndTheResearchTier) {
    data->NeutralVillageData.NeutralVillageByMapTier = {
        {.VillageCenterLevel = 7, .BuildingLevelByTier = {3, 4}, .BuildingMaxTier = 2}};
    data->Techtree.Data["Farm"] = {.Type = TechType::Generator, .Building = BuildingType::Farm, .Tier = 2};
    data->Techtree.Data["Hunter"] = {.Type = TechType::Generator, .Building = BuildingType::Hunter, .Tier = 3};
    Activate();
    EXPECT_EQ(NeutralVillageCenterLevel(0), 0);
    EXPECT_EQ(NeutralVillageBuildingLevel(1, BuildingType::VillageCenter), 7);
    EXPECT_EQ(NeutralVillageBuildingLevel(1, BuildingType::Farm), 4);
    EXPECT_EQ(NeutralVillageBuildingLevel(1, BuildingType::Hunter), 0) << "above the map's tiers";
    EXPECT_EQ(NeutralVillageBuildingLevel(1, BuildingType::Library), 0) << "without research";
    EXPECT_EQ(NeutralVillageBuildingLevel(2, BuildingType::Farm), 0);

    const int kTiles[][2] = {{0, 1}, {4, 1}, {5, 2}, {84, 17}, {85, 18}, {200, 18}};
    for (const auto& [level, tiles] : kTiles) EXPECT_EQ(VillageCenterMaxFreeTiles(level), tiles) << level;
}

TEST(TxProductId, SaysWhatTheItemIs) {
    using namespace TxProductIdExt;
    const struct {
        const char* id;
        ProductIdType type;
        int tier;
    } kCases[] = {
        {"Tb.Prd.All.1", ProductIdType::TimedBooster, 1},
        {"Tx", ProductIdType::Unknown, -1},
        {"Reroll.v1.2.F.AllT", ProductIdType::TraitReroll, -1},
        {"Remove.v1.S.3", ProductIdType::TraitRemove, 3},
        {"Rest", ProductIdType::Unknown, -1},
        {"Lc.Blue.2", ProductIdType::LootChest, 2},
        {"", ProductIdType::Unknown, -1},
    };
    for (const auto& [id, type, tier] : kCases) {
        EXPECT_EQ(GetIdType(id), type) << id;
        EXPECT_EQ(GetTier(id), tier) << id;
    }
    EXPECT_EQ(GetGovernorClass("Gov.M.Rnd.4"), GovernorClass::Material);
    EXPECT_EQ(GetGovernorClass("Remove.v1.S.3"), GovernorClass::Science);
    EXPECT_EQ(GetGovernorClass("Remove.v1.1.F.2"), GovernorClass::Food);
    EXPECT_THROW(GetGovernorClass("Gov"), std::out_of_range);
    EXPECT_EQ(GetGovernorMaxMap("Gov.M.Rnd.4"), 4);
    for (const char* id : {"Gov.F.1.1", "Gov.F.1.Rnd.4", "Gov.F.Rnd.4a"}) EXPECT_EQ(GetGovernorMaxMap(id), -1) << id;
    EXPECT_EQ(CreateGovernorId(GovernorClass::Food, 3), "Gov.F.Rnd.3");

    const RerollParms parms = GetRerollParmsFromProductId("Uproll.v1.3.A.AllT.2");
    EXPECT_EQ(GetProductIdForReroll(parms), "Uproll.v1.3.A.AllT");
    EXPECT_THROW(GetRerollParmsFromProductId("Remove.v1.S.3"), std::invalid_argument);
}

}  // namespace
}  // namespace game
