/*
 * Gives orders the way the player does, as command entities in the input context, lets the
 * simulation run and then looks at the cells. Land is first claimed by building a Settlement,
 * which other buildings then replace. An order opens a construction that draws its price from the
 * stores over time, so a single frame shows it still open and a longer Play shows it paid. Many
 * tests depend on that difference, and on the order in which cells are claimed.
 */
#include "game/entities/CellStateTools.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/CancelConstruction.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/ClaimCommand.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/villages/VillageTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum BuildingType;

/// The player's orders on a stretch of grassland beside the castle. Everything is researched and can be paid.
class Commands : public testing::Test {
protected:
    static constexpr HexCoord kLand{1, 0}, kFar{2, 0}, kFarther{3, 0};

    // Shapes all six neighbours of the castle and three more cells along one row, so that the
    // outcome does not hang on the terrain the map has there.
    Commands() {
        for (const HexCoord place :
             {HexCoord{1, 0}, {0, 1}, {-1, 1}, {-1, 0}, {0, -1}, {1, -1}, {2, 0}, {3, 0}, {4, 0}})
            realm.Shape(place, TerrainType::Grassland);
        realm.Research(10);
        realm.FillTheStores();
        realm.Play(0.1f);
    }

    BuildingType At(HexCoord place) { return GridEntityExt::GetBuildingType(&realm.Cell(place)); }
    // Level 0 stands for a cell that has no level at all.
    int LevelOf(HexCoord place) { return realm.Cell(place).hasLevel() ? realm.Cell(place).level().Data : 0; }

    /// Answers what stands there once everything is paid.
    BuildingType Build(HexCoord place, BuildingType type, int amount = 1, bool forceReplace = false) {
        realm.Order(place, type, amount, forceReplace);
        realm.Play(7);
        return At(place);
    }
    // Answers whether the building changed, not whether the cell is empty: a Foodgatherer that
    // gives way to a Settlement counts as destroyed.
    bool Destroy(HexCoord place, bool payForVillage = false) {
        const BuildingType before = At(place);
        InputEntity* command = realm.contexts.input->CreateEntity();
        command->AddDestroyBuildingInputCommand(payForVillage);
        command->AddPosition({static_cast<float>(place.x), static_cast<float>(place.y), 0});
        realm.Play(0.1f);
        return At(place) != before;
    }
    /// Answers whether there was a construction that has gone.
    bool Cancel(HexCoord place) {
        if (!realm.Cell(place).hasConstruction()) return false;
        realm.contexts.input->CreateEntity()->AddCancelConstructionInputCommand(place);
        // One frame only, since in a longer run the construction could be completed, which would
        // look the same as a cancellation.
        realm.PlayFrames(1);
        return !realm.Cell(place).hasConstruction();
    }

    Realm realm;
    // Has to stay below realm, from which it is initialised.
    GameContext& game = *realm.contexts.game;
};

TEST_F(Commands, LandIsClaimedBuiltOnAndGivenBack) {
    EXPECT_EQ(Build(kFar, Settlement), Count) << "it does not border on the player's land";
    EXPECT_EQ(Build(kLand, Farm), Count) << "the land must be claimed first";
    EXPECT_EQ(Build(kLand, Settlement), Settlement);
    EXPECT_TRUE(realm.Cell(kLand).isPlayerOwned());
    EXPECT_FALSE(realm.Cell(kLand).hasLockState());
    EXPECT_TRUE(GridEntityExt::IsUnlockable(realm.Cell(kFar))) << "the frontier moves on";

    EXPECT_EQ(Build(kLand, Woodcutter), Settlement) << "there are no trees";
    EXPECT_EQ(Build(kLand, Foodgatherer), Foodgatherer);
    // A different building is not replaced by a plain order; that takes forceReplace, as in the
    // next line.
    EXPECT_EQ(Build(kLand, Farm), Foodgatherer);
    EXPECT_EQ(Build(kLand, Farm, 1, true), Farm);

    // Tearing down goes in two steps: the building first gives way to a settlement, and destroying
    // that gives up the land.
    EXPECT_TRUE(Destroy(kLand));
    EXPECT_EQ(At(kLand), Settlement);
    EXPECT_FALSE(Destroy(kLand)) << "it is the last grassland";
    // With a second grassland in the player's hands the first one may go.
    Build({0, 1}, Settlement);
    EXPECT_TRUE(Destroy(kLand));
    EXPECT_FALSE(realm.Cell(kLand).isPlayerOwned());
    EXPECT_TRUE(GridEntityExt::IsUnlockable(realm.Cell(kLand)));
    EXPECT_EQ(LevelOf(kLand), 0);
}

TEST_F(Commands, LandStaysInOnePieceAndKeepsWhatBelongsToTheMap) {
    // The order matters, because each cell borders on the player's land only once the one before
    // it has been claimed.
    for (const HexCoord place : {kLand, kFar, kFarther}) Build(place, Settlement);
    EXPECT_FALSE(Destroy(kFar)) << "the land behind it would be cut off";
    EXPECT_TRUE(Destroy(kFarther));
    EXPECT_FALSE(Destroy({0, 0})) << "the castle stays";
    realm.Cell(kFarther).ReplaceBuilding(BanditSmall);
    EXPECT_FALSE(Destroy(kFarther)) << "it is not the player's";
    // With kFarther given back, kFar is the end of the row and nothing would be cut off. Only the
    // open construction is left as a reason to refuse.
    realm.Order(kFar, Farm);
    realm.PlayFrames(1);
    EXPECT_FALSE(Destroy(kFar)) << "something is being built";
}

TEST_F(Commands, BridgesAndTunnelsOpenTheLandBehindThem) {
    // Other terrain cannot be claimed before the player has some grassland, so this claim has to
    // precede the water and the mountain.
    Build({0, 1}, Settlement);
    const struct {
        HexCoord barrier, behind;
        TerrainType terrain;
        LockStates state;
        BuildingType connector;
    } cases[] = {
        {{1, 0}, {2, 0}, TerrainType::Water, LockStates::UnlockableWithBridge, Bridge},
        {{-1, 0}, {-2, 0}, TerrainType::Mountain, LockStates::UnlockableWithTunnel, Tunnel},
    };
    for (const auto& [barrier, behind, terrain, state, connector] : cases) {
        realm.Shape(barrier, terrain);
        GameEntity& land = realm.Shape(behind, TerrainType::Grassland);
        Build(barrier, Settlement);
        // Claiming the barrier is what opens the land behind it, but only for a claim that brings
        // the matching connector.
        EXPECT_EQ(land.lockState().Value, state);
        EXPECT_EQ(Build(behind, Settlement), Count) << "nothing leads there";

        // Unlike the bare order above, the claim command also puts the connector on the barrier
        // and then takes the land behind it.
        CreateClaimCommand(realm.contexts, &land);
        realm.Play(4);
        EXPECT_EQ(At(barrier), connector);
        EXPECT_TRUE(land.isPlayerOwned());
        EXPECT_FALSE(Destroy(barrier)) << "the land behind would be cut off";
        // Even a forced order leaves the connector in place, since the land behind it depends on
        // it.
        EXPECT_EQ(Build(barrier, connector == Bridge ? FishermanHut : Quarry, 1, true), connector);
    }
}

TEST_F(Commands, AnUpgradeIsThereAtOnceAndStaysToBePaid) {
    Build(kLand, Settlement);
    Build(kLand, Foodgatherer);
    // Three levels on top of level 1 make 4 after a single frame, while the price is still open.
    realm.Order(kLand, Foodgatherer, 3);
    realm.PlayFrames(1);
    EXPECT_EQ(LevelOf(kLand), 4);
    // A copy, because the next order adds to the very list it is compared with.
    const ResourceList needed = realm.Cell(kLand).construction().ResourcesNeeded.Copy();
    EXPECT_FALSE(Cancel(kLand)) << "the levels would be free";
    // An order for the same building joins the open construction: one more level at once and a
    // larger sum to pay.
    realm.Order(kLand, Foodgatherer, 1);
    realm.PlayFrames(1);
    EXPECT_EQ(LevelOf(kLand), 5);
    EXPECT_GT(realm.Cell(kLand).construction().ResourcesNeeded.Sum(), needed.Sum());
    realm.Play(3);
    EXPECT_FALSE(realm.Cell(kLand).hasConstruction());
    EXPECT_EQ(LevelOf(kLand), 5);

    // Beyond the highest level nothing is to be had, but what was ordered is paid for.
    Build(kLand, University, 1, true);
    const int highest = BalanceTools::GetMaxLevelForBuildingType(University, realm.contexts);
    // Ten levels are ordered two below the top. Only two are gained, yet the price covers all ten,
    // counted from highest - 1, the first level bought.
    realm.Cell(kLand).ReplaceLevel(highest - 2);
    const ResourceList price = BalanceTools::BuildCost(University, highest - 1, 10, realm.contexts);
    realm.Order(kLand, University, 10);
    realm.PlayFrames(1);
    EXPECT_EQ(LevelOf(kLand), highest);
    EXPECT_EQ(realm.Cell(kLand).construction().ResourcesNeeded.Sum(), price.Sum());
    realm.Play(7);
    // At the highest level an order opens no construction, so nothing is charged.
    realm.Order(kLand, University, 1);
    realm.PlayFrames(1);
    EXPECT_FALSE(realm.Cell(kLand).hasConstruction());

    // Ten levels at once do not get the castle past what prestige allows.
    Build({0, 0}, Castle, 10);
    EXPECT_EQ(LevelOf({0, 0}), BalanceTools::GetMaxLevelForBuildingType(Castle, realm.contexts));
}

TEST_F(Commands, NothingElseIsBegunWhileAnUpgradeIsBeingPaid) {
    Build(kLand, Settlement);
    Build(kLand, Foodgatherer);
    realm.Order(kLand, Foodgatherer, 100);
    realm.PlayFrames(1);
    // Even a forced replacement is dropped here, because it would do away with a building whose
    // levels are already granted but not yet paid.
    realm.Order(kLand, Farm, 1, true);
    realm.PlayFrames(1);
    EXPECT_EQ(realm.Cell(kLand).construction().Type, Foodgatherer);
    EXPECT_FALSE(Cancel(kLand)) << "the levels would be free";

    // Now the other way round: the upgrade is paid and the farm begun, and an order for the
    // building that still stands must not push the farm aside.
    realm.Play(5);
    realm.Order(kLand, Farm, 1, true);
    realm.PlayFrames(1);
    realm.Order(kLand, Foodgatherer, 1);
    realm.PlayFrames(1);
    EXPECT_EQ(realm.Cell(kLand).construction().Type, Farm);
}

TEST_F(Commands, AnOrderForEndlessLevelsIsAnswered) {
    Build(kLand, Settlement);
    Build(kLand, Foodgatherer);
    // UpgradeCost throws for this amount, so the frame has to get through such an order and leave
    // the level alone.
    realm.Order(kLand, Foodgatherer, std::numeric_limits<int>::max());
    realm.PlayFrames(1);
    EXPECT_EQ(LevelOf(kLand), 1) << "nobody can pay so many";
}

TEST(NewGame, BeginsWithFreeLand) {
    // A bare realm, because the filled stores of the fixture would hide whether the first claims
    // are free.
    Realm realm;
    realm.Play(1);
    // With plenty of food the claims below would succeed even at a price and prove nothing.
    ASSERT_LT(realm.Stock()[ResourceType::Food], 100);
    int claimed = 0;
    for (const HexCoord direction : GridExt::NEIGHBOURS) {
        if (realm.Cell(direction).terrain().Type != TerrainType::Grassland) continue;
        CreateClaimCommand(realm.contexts, &realm.Cell(direction));
        realm.Play(3);
        claimed += realm.Cell(direction).isPlayerOwned();
    }
    EXPECT_GE(claimed, 2);
    EXPECT_TRUE(CreateNewQuestsSystem::IsTutorialComplete(realm.contexts));
}

TEST_F(Commands, WhatHasNotBegunToStandCanBeCancelled) {
    // Gives the claim a price, so that after one frame there is still a construction to cancel.
    realm.Cell(kLand).AddResourceCost({{ResourceType::Food, 10}});
    realm.Order(kLand, Settlement);
    realm.PlayFrames(1);
    EXPECT_TRUE(Cancel(kLand));
    realm.Play(3);
    EXPECT_EQ(At(kLand), Count);

    Build(kLand, Settlement);
    // Cancelling a new building leaves the settlement it was to replace, whereas a cancelled claim
    // leaves the cell empty.
    realm.Order(kLand, Foodgatherer);
    realm.PlayFrames(1);
    EXPECT_TRUE(Cancel(kLand));
    EXPECT_EQ(At(kLand), Settlement);
    EXPECT_FALSE(CanCancelConstruction(realm.Cell(kLand)));
    // The land that a dissolved village leaves to be paid.
    EconomyUtils::AddOrExtendConstruction(realm.Cell(kLand), {{ResourceType::Food, 1e33}}, Settlement, 1, false, false);
    EXPECT_FALSE(Cancel(kLand));
}

TEST_F(Commands, AnOrderWaitsAndMindsTheQuests) {
    realm.Cell(kLand).AddResourceCost({{ResourceType::Food, 10}});
    // The last argument holds the order back for two frames. The third frame carries it out and
    // uses up the command.
    realm.contexts.input->CreateEntity()->AddBuildInputCommand(kLand, Settlement, 1, false, 2);
    realm.PlayFrames(2);
    EXPECT_FALSE(realm.Cell(kLand).hasConstruction());
    realm.PlayFrames(1);
    EXPECT_TRUE(realm.Cell(kLand).hasConstruction());
    EXPECT_EQ(realm.contexts.input->GetGroup(InputMatcher::BuildInputCommand)->count(), 0);

    Build(kLand, Settlement);
    // Naming the cell in this restriction is enough to have orders there refused.
    realm.contexts.input->SetRestrictBuildInput({kLand});
    EXPECT_EQ(Build(kLand, Foodgatherer), Settlement);
}

TEST_F(Commands, VillagesAreTakenOverAsTheyStand) {
    const auto& [center, slot] = *BalanceTools::Data().GetMap(0)->VillageId.begin();
    realm.Cell(center).isHidden(false);
    const int level = LevelOf(center);
    ASSERT_GT(level, 1);
    const auto claim = [this](HexCoord place) {
        CreateClaimCommand(realm.contexts, &realm.Cell(place));
        realm.Play(1);
        return realm.Cell(place).isPlayerOwned();
    };
    EXPECT_FALSE(claim(center)) << "it has asked for deliveries";
    // The village goes over once its cell holds what the quest for its slot asks for, here 500
    // food against a cost of 500.
    const GovernorQuestState::I quest{.MapId = 0, .SlotId = slot, .Cost = {{ResourceType::Food, 500}}};
    realm.contexts.gameMetaState->ReplaceGovernorQuestState({quest}, 0);
    realm.Cell(center).ReplaceResourceTable({{ResourceType::Food, 500}});
    // A known amount, so that the last check can show that neither claim took anything from the
    // castle.
    realm.Stock().SetResource(ResourceType::Food, 1e6);
    EXPECT_TRUE(claim(center));
    EXPECT_EQ(At(center), VillageCenter);
    EXPECT_EQ(LevelOf(center), level);

    const HexCoord beside = center + HexCoord::East;
    GameEntity& cell = realm.Shape(beside, TerrainType::Grassland);
    cell.isHidden(false);
    // A farm of level 5 on village land: the claim must hand it over unchanged and not start again
    // from a settlement.
    cell.AddBuilding(Farm);
    cell.ReplaceLevel(5);
    CellStateTools::AddCellStateFlags(cell, CellStates::AffectedByVillage);
    EXPECT_EQ(Build(beside, Foodgatherer, 1, true), Farm) << "nobody builds on foreign land";
    EXPECT_TRUE(claim(beside));
    EXPECT_EQ(At(beside), Farm);
    EXPECT_EQ(LevelOf(beside), 5);
    EXPECT_EQ(realm.Stock()[ResourceType::Food], 1e6) << "villages cost their deliveries and nothing else";
}

/// The price leaves the stores little by little.
TEST_F(Commands, EachStoreGivesATenthAtATime) {
    using enum ResourceType;
    Build(kLand, Settlement);
    GameEntity& store = realm.Cell(kLand);
    store.isGlobalResourceProvider(true);
    // Together with the 5 planks in the castle there are 55 for a price of 100, so the
    // construction must come to a halt with 45 left.
    store.ReplaceResourceTable({{Planks, 50}, {Logs, 20}});
    realm.Stock().SetResource(Planks, 5);
    GameEntity& site = realm.Cell({0, 0});
    EconomyUtils::AddOrExtendConstruction(site, {{Planks, 100}, {Logs, 20}}, Castle, 2, false, false);
    const auto left = [&site](ResourceType type) { return site.construction().ResourcesLeft[type]; };

    realm.Play(0.2f);
    // A tenth of the 20 logs has been paid, and no planks are drawn until the logs are complete.
    EXPECT_EQ(left(Logs), 18) << "the lowest kind comes first";
    realm.Play(2);
    EXPECT_EQ(left(Logs), 0);
    // The settlement gave 10 planks, a tenth of the price, and the castle the 5 it had.
    EXPECT_EQ(left(Planks), 85);
    realm.Play(0.2f);
    EXPECT_EQ(left(Planks), 75) << "the castle has none left";
    realm.Play(3);
    EXPECT_EQ(left(Planks), 45) << "the rest must be made first";
    realm.Stock().SetResource(Planks, 200);
    realm.Play(3);
    EXPECT_FALSE(site.hasConstruction());
    // The 45 missing planks came out of the 200.
    EXPECT_EQ(realm.Stock()[Planks], 155);
}

TEST_F(Commands, CollectingEmptiesABuildingIntoTheCastle) {
    using enum ResourceType;
    const HexCoord places[] = {kLand, kFar, kFarther};
    for (const HexCoord place : places) {
        Build(place, Settlement);
        Build(place, Foodgatherer);
    }
    const ResourceType product = EconomyUtils::GetProducedResource(realm.Cell(kLand));
    const auto stock = [&](HexCoord place) -> ResourceList& { return realm.Cell(place).resourceTable().Amount; };
    const auto collect = [&] {
        for (const HexCoord place : places) realm.contexts.input->CreateEntity()->AddCollectInputCommand(place);
        realm.PlayFrames(1);
    };
    realm.Stock().Clear();
    for (const HexCoord place : places) {
        // Stops the building from producing by itself, which would disturb the amounts compared
        // below.
        realm.Cell(place).isResourceProducerAutoStart(false);
        stock(place).SetResource(product, 5);
    }
    // The middle one of the three has nothing to give, so kLand is emptied, the round stops at
    // kFar, and kFarther keeps its 5.
    stock(kFar).SetResource(product, 0);
    collect();
    EXPECT_EQ(realm.Stock()[product], 5);
    EXPECT_EQ(stock(kLand)[product], 0);
    EXPECT_EQ(stock(kFarther)[product], 5) << "an empty building ends the round";
    // The commands are used up all the same, including the one that was not carried out, so it
    // does not come back in a later frame.
    EXPECT_EQ(realm.contexts.input->GetGroup(InputMatcher::CollectInputCommand)->count(), 0);
}

}  // namespace
}  // namespace game
