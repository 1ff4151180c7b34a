#include <gmock/gmock.h>

#include "game/rules/devtools/Kingdom.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/prestige/GameReset.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageDeliveries.h"
#include "game/rules/villages/VillageIntake.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/rules/villages/VillageTools.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using namespace NeutralVillageQuestTools;

constexpr int64_t kDay = 86400;

class VillageDeliveries : public testing::Test {
protected:
    VillageDeliveries() { GovernorTime::SetGovernorGameTimeAnchor(meta, 1'700'000'000); }

    GameEntity& Village(int slot) { return realm.Cell(GetPositionFromSlotId(0, slot)); }
    GovernorQuestState::I& Record() { return *GetQuestState(realm.contexts, village); }
    void Bring(double share) {
        const ResourceList::Rse demand = *Record().Cost.begin();
        village.resourceTable().Amount.AddResource(demand.T, demand.V * share);
        village.ReplaceResourceTable(village.resourceTable());
        realm.PlayFrames(1);
    }
    /// To the next governors.
    void Wait(int64_t seconds) {
        GovernorTime::SetGovernorGameTimeAnchor(meta, GovernorTime::GetGovernorGameTimeAnchor(meta) + seconds);
        realm.Play(11);
    }

    Realm realm;
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
    GameEntity& village = Village(2);
};

TEST_F(VillageDeliveries, WinTheGovernorAndTheVillageOnce) {
    GameEntity& neighbour = Village(1);
    ASSERT_TRUE(StartQuest(realm.contexts, neighbour));
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    EXPECT_FALSE(StartQuest(realm.contexts, village)) << "carts are on their way already";
    ASSERT_EQ(Record().Cost.Count(), 1);
    EXPECT_GT(Record().Cost.Sum(), 0);
    EXPECT_TRUE(village.hasResourceConsumer());

    Bring(0.75);
    EXPECT_FLOAT_EQ(QuestPercentDone(realm.contexts, village), 0.75f);
    EXPECT_EQ(VillageTools::VillageCenterFreeTiles(realm.contexts, &village), 3) << "of five";
    EXPECT_FALSE(ClaimReward(realm.contexts, village));
    EXPECT_TRUE(IsQuestActive(village));
    Bring(0.25);
    EXPECT_FALSE(IsQuestActive(village)) << "it has enough";

    realm.contexts.appState->ReplaceFreezeSimForSaving(1);
    EXPECT_FALSE(ClaimReward(realm.contexts, village));
    EXPECT_TRUE(IsQuestComplete(realm.contexts, village)) << "nothing is lost while a save is being written";
    realm.contexts.appState->ReplaceFreezeSimForSaving(0);

    ASSERT_TRUE(ClaimReward(realm.contexts, village));
    EXPECT_FALSE(ClaimReward(realm.contexts, village));
    GetEphemeralGovernor(realm.contexts, village);  // a panel that is still open asks once more
    realm.PlayFrames(2);
    EXPECT_TRUE(village.isPlayerOwned());
    EXPECT_EQ(village.resourceTable().Amount.Sum(), 0);
    const std::vector<GameMetaStateEntity*> won = GovernorTools::GetLivingGovernors(meta);
    ASSERT_EQ(won.size(), 1);
    EXPECT_FALSE(won[0]->hasGridPosition());
    EXPECT_FALSE(GovernorTools::GetDeployedGovernor(realm.contexts, village, 0)) << "he has to be sent there";
    EXPECT_EQ(VillageTools::VillageTilesUsed(realm.contexts, village), 4) << "all its buildings";
    EXPECT_TRUE(IsQuestActive(neighbour));
    EXPECT_GT(GetQuestDemand(realm.contexts, neighbour).Sum(), 0) << "another village is another delivery";
}

TEST_F(VillageDeliveries, RestAndGoOnUntilTheirTimeIsOver) {
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    const GovernorQuestState::I begun = Record();
    Bring(0.5);
    StopQuest(realm.contexts, village);
    EXPECT_FALSE(village.hasResourceConsumer());
    realm.Play(5);
    constexpr int kOlderContent = 18;
    Record().BVer = kOlderContent;
    meta.DestroyEntity(GetEphemeralGovernor(realm.contexts, village));  // a save does not hold him
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    EXPECT_EQ(Record().BVer, kOlderContent) << "or the next start of the game would bring somebody else";
    EXPECT_FLOAT_EQ(QuestPercentDone(realm.contexts, village), 0.5f);
    EXPECT_GT(Record().QuestStart, begun.QuestStart);
    EXPECT_EQ(Record().QuestEnd, begun.QuestEnd);
    EXPECT_EQ(Record().Cost.Sum(), begun.Cost.Sum());

    Wait(kDay);
    EXPECT_FALSE(IsQuestActive(village));
    EXPECT_TRUE(IsQuestTimeover(realm.contexts, village, 0));
    EXPECT_THROW(StartQuest(realm.contexts, village), std::logic_error);
    RestartQuest(realm.contexts, village);
    EXPECT_TRUE(IsQuestActive(village));
    EXPECT_NE(Record().Seed, begun.Seed);
    EXPECT_EQ(QuestPercentDone(realm.contexts, village), 0);
}

TEST_F(VillageDeliveries, OutliveAResetWithinTheirTime) {
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    Bring(0.5);
    ASSERT_TRUE(GameReset::Begin(realm.contexts));
    realm.PlayFrames(2);
    GameEntity& again = Village(2);
    EXPECT_FLOAT_EQ(QuestPercentDone(realm.contexts, again), 0.5f);
    EXPECT_FALSE(IsQuestActive(again));
    EXPECT_TRUE(StartQuest(realm.contexts, again));
    EXPECT_FLOAT_EQ(QuestPercentDone(realm.contexts, again), 0.5f);
}

TEST_F(VillageDeliveries, WhatWasWonOutlivesAllResetsAlsoAfterItsTime) {
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    Bring(1);
    for (const int map : {0, 1, 0}) {
        Wait(kDay);
        meta.ReplaceMapCampaignNext(map);
        ASSERT_TRUE(GameReset::Begin(realm.contexts));
        realm.PlayFrames(2);
    }
    EXPECT_TRUE(ClaimReward(realm.contexts, Village(2)));
}

TEST_F(VillageDeliveries, StayWonWhenTheFirstGovernorWasFetchedElsewhere) {
    GameEntity& first = Village(1);
    ASSERT_TRUE(StartQuest(realm.contexts, first));
    GovernorQuestState::I& quest = *GetQuestState(realm.contexts, first);
    first.resourceTable().Amount.AddResources(quest.Cost);
    ASSERT_TRUE(
        TransactionTools::MakeGovernorPermanent(meta, *GovernorTools::GetEphemeralGovernor(meta, 1, 1, 0), false));
    while (QuestResourceType(meta, 0, 1, 0) == quest.Cost.begin()->T) {  // until somebody wants other goods
        ++quest.Seed;
        meta.DestroyEntity(GetEphemeralGovernor(realm.contexts, first));
    }
    first.ReplaceResourceTable(first.resourceTable());
    realm.PlayFrames(1);
    EXPECT_FALSE(IsQuestActive(first)) << "it has enough";
    EXPECT_GT(VillageTools::VillageCenterFreeTiles(realm.contexts, &first), 0);
    EXPECT_TRUE(ClaimReward(realm.contexts, first));
}

TEST_F(VillageDeliveries, BeginAnewWhenSomebodyElseWantsOtherGoods) {
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    Bring(1);
    const ResourceType before = Record().Cost.begin()->T;
    const ResourceType other = before == ResourceType::Food ? ResourceType::Wood : ResourceType::Food;
    Record().Cost = ResourceList{{other, 100}};
    EXPECT_FALSE(IsQuestComplete(realm.contexts, village));
    const double demand = QuestResourceDemandForGovernor(meta, 0, 2, 0);
    EXPECT_GT(demand, 0) << "his level goes by it";
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    EXPECT_EQ(Record().Cost[before], demand);
    EXPECT_EQ(village.resourceTable().Amount.Sum(), 0);
}

TEST(VillageDeliveriesByCart, ReachTheVillageWhileTheyRun) {
    Realm realm(1);
    Kingdom::Found(realm.contexts, 60);
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
    GovernorTime::SetGovernorGameTimeAnchor(meta, 1'700'000'000);
    realm.Play(1);
    GameEntity& village = realm.Cell(GetPositionFromSlotId(1, 1));
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    realm.Play(30);
    const float delivered = QuestPercentDone(realm.contexts, village);
    EXPECT_GT(delivered, 0);
    VillageIntakeStatsExtensions::RecordVillageStats(realm.contexts, village);
    const auto intake = [&] {
        return VillageIntakeStatsExtensions::GetMaxVillageIntakeForSlotAndClass(meta, 1, 1, GovernorClass::Food);
    };
    EXPECT_GT(intake(), 0);
    {
        const HeardEvents heard;
        meta.villageIntakeStats().Data.begin()->second.IntakePerSec /= 1.1;
        VillageIntakeStatsExtensions::RecordVillageStats(realm.contexts, village);
        EXPECT_THAT(heard.lines, testing::ElementsAre(testing::StartsWith("Village_Intake_Peak [State]")));
    }
    const double prestige = meta.prestige().Value;
    meta.ReplacePrestige(prestige * 100);
    EXPECT_EQ(intake(), 0) << "that was long ago";
    meta.ReplacePrestige(prestige);

    StopQuest(realm.contexts, village);
    realm.Play(5);
    const float rested = QuestPercentDone(realm.contexts, village);
    realm.Play(10);
    EXPECT_EQ(QuestPercentDone(realm.contexts, village), rested);

    // A player who is away for ten hours, while the offer stays for 40 minutes.
    constexpr int kLeft = 2400;
    GovernorTime::SetGovernorGameTimeAnchor(
        meta, GovernorTime::GetGovernorGameTimeAnchor(meta) + GetSlotTimeLeft(realm.contexts, village) - kLeft);
    ASSERT_TRUE(StartQuest(realm.contexts, village));
    realm.Play(12);
    const double needed = GetQuestTimeNeededWithCurrentRateSeconds(realm.contexts, village);
    const float before = QuestPercentDone(realm.contexts, village);
    const auto beAwayForTenHours = [&] {
        GameEventsContext& events = *realm.contexts.gameEvents;
        events.CreateEntity()->AddTimeLeapEvent(36'000, false, {});
        realm.PlayFrames(1);
        events.fastforwardResultEventEntity()->isApplyFastforwardResultEvent(true);
        realm.PlayFrames(2);
        EXPECT_FALSE(IsQuestActive(village));
    };
    beAwayForTenHours();
    EXPECT_NEAR((QuestPercentDone(realm.contexts, village) - before) / (1 - before), kLeft / needed, 0.03);

    // The next one wants no more than comes in a while: the rest stays at home.
    for (const double seconds : {1200, 2200}) {
        RestartQuest(realm.contexts, village);
        realm.Play(12);
        ResourceList& cost = meta.governorQuestState().StartedQuests.back().Cost;
        const ResourceType category = cost.begin()->T;
        const double wanted =
            cost[category] * seconds / GetQuestTimeNeededWithCurrentRateSeconds(realm.contexts, village);
        cost.SetResource(category, wanted);
        beAwayForTenHours();
        ResourceList delivered = village.resourceTable().Amount.Copy();
        ResourceTools::SummarizeVirtualInPlace(delivered);
        EXPECT_NEAR(delivered[category] / wanted, 1, 0.06) << seconds;
    }
}

}  // namespace
}  // namespace game
