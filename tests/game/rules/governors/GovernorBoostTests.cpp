/*
 * Checks which tiles a deployed governor helps, by how much, and when that ends. The fixture runs
 * the systems that create and refresh the boosts on a small map, and its tests change governors,
 * buildings, levels or ownership and then read the resulting boost of a tile through Production.
 * The boosts are entities on the tiles, recreated by the systems, so a change shows only after
 * these have run. The last test plays the whole game and follows a governor's effect into the
 * flows of goods.
 */
#include "game/entities/CellStateTools.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/boosts/BoostFactors.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorBoosts.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageTools.h"
#include "tests/game/Realm.h"
#include "tests/game/SmallMap.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {

// The systems are known here by name only, which is enough for MakeSystem. The declarations must
// stay outside the unnamed namespace, or they would name other classes.
class CreateGovernorBoostsSystem;
class TriggerGovernorBoostRecreationOnGovHomeLevelChangeSystem;
class TriggerGovernorBoostRecreationOnBuildingChangeSystem;
class ValidateGovernorDeploymentOnBuildingChange;

namespace {

using enum BuildingType;

/// A castle with two places for governors, who reach two steps far, in the middle of a row of farms.
class GovernorBoosts : public SmallMap {
protected:
    GovernorBoosts() {
        using Effect = GovernorTrait::EffectType;
        // Each trait isolates one rule: Farms goes by the building, Grass by the terrain, while
        // Carts and Edicts do not raise production at all and so must leave the sums alone.
        data->GovernorTraits = {{"Farms", {1, 2, 9, 1, Effect::Production, {}, {Farm}}},
                                {"Grass", {1, 2, 9, 1, Effect::Production, {TerrainType::Grassland}, {}}},
                                {"Carts", {1, 2, 9, 1, Effect::Transport, {}, {}}},
                                {"Edicts", {1, 2, 9, 1, Effect::EdictPower, {}, {Farm}}}};
        data->CastleRadiusIncreaseLevels = {1, 5};
        data->CastleGovernorPowerMultiplier = {1, 1.5f};
        data->VillageGovernorPowerMultiplier = {3, 6};
        data->GovernorTraitLevelScale = {1, 2};
        // The castle's two places come from this technology, so it must be changed before the
        // content is activated and unlocked after that.
        data->Techtree.Data["Tech.Castle"].AmountUnlock = {2};
        Activate();
        TechStateTools::UnlockTechImmediate(contexts, "Tech.Castle");
        for (const int x : {-3, -2, -1, 0, 1, 2, 3}) Build({x, 0}, x == 0 ? Castle : Farm);
        // The system that creates the boosts stands before those that ask for their recreation,
        // which is why Production runs the group more than once.
        systems_.Add(MakeSystem<CreateGovernorBoostsSystem>({contexts, systems_, false}));
        systems_.Add(MakeSystem<TriggerGovernorBoostRecreationOnGovHomeLevelChangeSystem>({contexts, systems_, false}));
        systems_.Add(MakeSystem<TriggerGovernorBoostRecreationOnBuildingChangeSystem>({contexts, systems_, false}));
        systems_.Add(MakeSystem<ValidateGovernorDeploymentOnBuildingChange>({contexts, systems_, false}));
        systems_.Initialize();
    }

    void Build(HexCoord place, BuildingType type) {
        // The tile must be owned before it is built on, as the governors' reach runs over owned
        // tiles.
        Own({place});
        At(place).ReplaceBuilding(type);
        At(place).ReplaceLevel(1);
    }
    // The default slot 9 does not exist, so the governor takes a free place, or none if all are
    // taken. An existing slot is taken over from whoever holds it.
    GameMetaStateEntity& Deploy(std::vector<RolledTrait> traits, HexCoord home = {0, 0}, int slot = 9) {
        GameMetaStateEntity& governor = AddGovernor(*contexts.gameMetaState, traits);
        GovernorTools::DeployGovernor(contexts, governor, At(home), slot);
        return governor;
    }
    /// What all governors multiply the building's output by; 0 without any.
    double Production(HexCoord place) {
        // Gives a change noticed by a later system the time to reach the one that creates the
        // boosts.
        for (int i = 0; i < 3; ++i) systems_.Execute();
        double sum = 0;
        for (const GameEntity* boost : game.GetEntitiesWithGridPosition(place)) {
            // Other entities on the tile, such as the cell itself, are passed over. If a
            // governor's boost were split or doubled, the sum would show it.
            if (boost->hasBoostId() && boost->hasProductionBoost()) sum += boost->productionBoost().Multiplier;
        }
        return sum;
    }

private:
    FreezableFeature systems_{"Governors", contexts};
};

TEST_F(GovernorBoosts, ReachLessFarFromTheCastle) {
    GameMetaStateEntity& governor = Deploy({{"Farms", 1.5f, 2}, {"Edicts", 5}});
    EXPECT_EQ(Production({2, 0}), 6) << "1.5 in the second degree";
    // One step beyond the full reach the effect is weaker, but not gone.
    EXPECT_EQ(Production({3, 0}), 2.25);
    EXPECT_EQ(Production({0, 0}), 0);
    EXPECT_EQ(GovernorTools::GetCastleGovEffect(contexts, {3, 0}), CastleGovernorEffectTier::Partial);

    // The reach is measured along owned tiles, so losing the tile between cuts off the farm behind
    // it, while the other side of the castle is not affected.
    At({1, 0}).isPlayerOwned(false);
    EXPECT_EQ(Production({2, 0}), 0) << "cut off";
    EXPECT_EQ(Production({-2, 0}), 6);
    governor.ReplaceLevel(2);
    // The second entry of the level scale doubles the 6. A level beyond the scale uses its last
    // entry.
    EXPECT_EQ(Production({-2, 0}), 12);
    governor.ReplaceLevel(99);
    EXPECT_EQ(Production({-2, 0}), 12) << "the content has two levels";
    At({0, 0}).ReplaceLevel(5);
    // Level 5 is the second step of the castle's radius, so this farm now has the full effect,
    // times 1.5 for the castle's power: 12 * 1.5 = 18.
    EXPECT_EQ(Production({-3, 0}), 18) << "more power, and a step farther";

    // Writes straight into the cache that the governors' reach is checked against. A farm that
    // belongs to a neutral village gets nothing from the castle.
    VillageToolsCacheExt::GetCache(contexts).NeutralVillageCollectionRadius = {{-2, 0}, {0, 2}};
    governor.ReplaceLevel(1);
    EXPECT_EQ(Production({-2, 0}), 0);
    EXPECT_EQ(GovernorTools::GetCastleGovEffect(contexts, {-2, 0}), CastleGovernorEffectTier::Blocked);
    EXPECT_EQ(GovernorTools::GetCastleGovEffect(contexts, {0, 2}), CastleGovernorEffectTier::None);
}

TEST_F(GovernorBoosts, AddUpInOneBoost) {
    GameMetaStateEntity &first = Deploy({{"Farms", 1.5f}, {"Carts", 2}}),
                        &second = Deploy({{"Farms", 2}, {"Grass", 3}});
    // 1.5 + 2 for the farm and 3 for the grassland below it. The 2 of Carts goes to transport
    // instead.
    EXPECT_EQ(Production({1, 0}), 6.5);
    int boosts = 0;
    for (const GameEntity* entity : game.GetEntitiesWithGridPosition({1, 0})) boosts += entity->hasBoostId();
    EXPECT_EQ(boosts, 1);
    EXPECT_EQ(BoostFactors::OfTransport(contexts, At({1, 0}), BoostFactors::Kind::CastleGovernor), 2);

    // Nobody is told of what stays as it is.
    int changes = 0;
    const auto listening =
        game.GetGroup(GameMatcher::ProductionBoost)->Listen(GroupEvent::AddedOrRemoved, [&](auto&&...) { ++changes; });
    // Setting the same level again still raises a change, so the boosts are worked out anew. The
    // result is equal and must not be written, or all listeners would be woken for nothing.
    first.ReplaceLevel(1);
    EXPECT_EQ(Production({1, 0}), 6.5);
    EXPECT_EQ(changes, 0);

    GameMetaStateEntity& third = Deploy({{"Farms", 9}, {"Edicts"}});
    EXPECT_EQ(Production({1, 0}), 6.5);
    EXPECT_FALSE(third.hasGridPosition()) << "the castle is full";
    GovernorTools::DeployGovernor(contexts, third, At({0, 0}), 0);
    // The third governor replaces the first, so his 9 joins the second one's 2 + 3.
    EXPECT_EQ(Production({1, 0}), 14);
    EXPECT_FALSE(first.hasGridPosition());
    EXPECT_EQ(GovernorTools::GetDeployedGovernor(contexts, At({0, 0}), 0), &third);
    EXPECT_EQ(GovernorTools::GetDeployedGovernor(contexts, At({0, 0}), 1), &second);
    EXPECT_EQ(GovernorTools::GetDeployedGovernor(contexts, At({0, 0}), 2), nullptr);

    // A consumed governor loses his post and his effect though nobody has removed him from the
    // castle.
    third.isItemConsumed(true);
    EXPECT_EQ(Production({1, 0}), 5);
    EXPECT_EQ(GovernorTools::GetDeploymentCell(contexts, third), nullptr);
    second.RemoveGridPosition();
    EXPECT_EQ(Production({1, 0}), 0);
}

TEST_F(GovernorBoosts, OfAVillageReachItsOwnTilesAndItsTradeRoutes) {
    const HexCoord center{0, 2}, near{1, 1}, far{2, 1}, aside{-1, 3};
    Build(center, VillageCenter);
    for (const HexCoord place : {near, far, aside}) Build(place, Farm);
    // The far farm is marked as the village's, but the one leading to it is not yet, so the effect
    // cannot get through.
    CellStateTools::AddCellStateFlags(At(far), CellStates::AffectedByVillage);
    GameMetaStateEntity& governor = Deploy({{"Farms", 1.5f}, {"Edicts"}}, center);
    EXPECT_EQ(Production(far), 0) << "the tile between is not the village's";
    CellStateTools::AddCellStateFlags(At(near), CellStates::AffectedByVillage);
    // 1.5 times 3, the power of a village of the first level. The farm aside was never marked and
    // stays without a boost.
    EXPECT_EQ(Production(far), 4.5);
    EXPECT_EQ(Production(near), 4.5);
    EXPECT_EQ(Production(aside), 0);
    // A grid position naming the village on another cell stands for a trade route, which carries
    // the effect there however far it is, and ends with the component.
    At({-3, 0}).AddGridPosition(center);
    EXPECT_EQ(Production({-3, 0}), 4.5);
    At({-3, 0}).RemoveGridPosition();
    EXPECT_EQ(Production({-3, 0}), 0);

    const GameMetaStateEntity& second = Deploy({{"Farms", 9}, {"Edicts"}}, center);
    EXPECT_EQ(Production(near), 4.5);
    EXPECT_TRUE(governor.hasGridPosition() && !second.hasGridPosition()) << "a village has one";
    // The building that gave the governor his place is gone, so the validating system must take
    // him off and his boosts must vanish.
    At(center).ReplaceBuilding(Farm);
    EXPECT_EQ(Production(near), 0) << "nobody lives there now";
}

TEST_F(GovernorBoosts, OfAVillageGrowWithItAlsoBesideItsOffer) {
    const HexCoord center{0, 2}, near{1, 1};
    Build(center, VillageCenter);
    Build(near, Farm);
    CellStateTools::AddCellStateFlags(At(near), CellStates::AffectedByVillage);
    GameMetaStateEntity& offer = AddGovernor(*contexts.gameMetaState, {{"Farms", 9}, {"Edicts"}});
    // This component marks a governor who is only on offer. He shares the village's position, but
    // must neither work, take up its one place nor be returned as its governor.
    offer.AddGovernorEphemeral(0, 0, 1, 1, 25);
    offer.AddGridPosition(center);
    const GameMetaStateEntity& governor = Deploy({{"Farms", 1.5f}, {"Edicts"}}, center);
    EXPECT_EQ(Production(near), 4.5);
    At(center).ReplaceLevel(2);
    // The village's second level has the power 6 instead of 3, so 1.5 gives 9. The offered
    // governor's 9 would have added far more.
    EXPECT_EQ(Production(near), 9);
    EXPECT_EQ(GovernorTools::GetGovernorAt(contexts, center), &governor);
}

/// In the whole game: the solver knows the governor by his boosts alone.
TEST(GovernorsAtWork, RaiseTheFlowsUntilTheyLeave) {
    Realm realm;
    realm.Research(3);
    const HexCoord farm{1, 0};
    realm.Shape(farm, TerrainType::Grassland);
    realm.Shape({0, 1}, TerrainType::Grassland);
    realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(Farm, farm, 5, true);
    realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(FoodStore, {0, 1}, 50, true);
    realm.Play(8);
    // A farm yields one kind of good here, so the largest amount is its rate.
    const auto rate = [&] { return realm.Cell(farm).resourceProducer().AmountPerSecond.MaxVal().V; };
    const auto flow = [&] {
        const EconomyResult& result = *realm.contexts.resourceCollectors->resourceTransportEconomyResult().Data;
        // Adds up what all buildings receive over their links in the solver's last result.
        double sum = 0;
        for (const EconomyNetworkNode& node : result.WithoutBacklog.Buildings)
            for (const SourceLink& link : node.Sources) sum += link.Amount;
        return sum;
    };
    const double rateBefore = rate(), flowBefore = flow();
    // Without any flow at the start the comparisons below would prove nothing.
    ASSERT_GT(flowBefore, 0);

    GameMetaStateEntity& governor =
        AddGovernor(*realm.contexts.gameMetaState, {{"Trt.FGG.FoodProd", 1.75f}, {"Trt.FGG.Grower", 2.25f}});
    GovernorTools::DeployGovernor(realm.contexts, governor, realm.Castle(), 0);
    realm.PlayFrames(2);
    // The two traits add up to 1.75 + 2.25 = 4. The rate follows within two frames, whereas the
    // flows need a new result of the solver, hence the longer play after it.
    EXPECT_DOUBLE_EQ(rate(), rateBefore * 4);
    realm.Play(8);
    EXPECT_GT(flow(), flowBefore * 1.5);
    governor.RemoveGridPosition();
    realm.Play(8);
    EXPECT_DOUBLE_EQ(rate(), rateBefore);
    // The flows come from a fresh solution and are compared with a tolerance of one percent, while
    // the rate must return exactly.
    EXPECT_NEAR(flow(), flowBefore, flowBefore * 0.01);
}

}  // namespace
}  // namespace game
