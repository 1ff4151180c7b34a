#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/timeaway/Slices.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

struct Absence {
    double seconds;
    std::vector<float> boostsLeft;
    std::vector<double> slices;
    const char* boost = "Tb.Prd.All.1";
};

TEST(FastForwardTests, SlicesEndWithBoostsAndTheLastQuarterOfAnHourStandsForItself) {
    const Absence cases[] = {
        {100, {}, {102}},
        {10'000, {}, {1800, 7300, 902}},
        {2700.5, {}, {1800, 903}},  // nothing of the end is lost
        {1500, {250, 260}, {262, 338, 902}},
        {1500, {250, 280}, {252, 348, 902}},
        {1500, {200, 400}, {402, 198, 902}, "AdProductionBoost1"},
    };
    for (const Absence& absence : cases) {
        Contexts contexts;
        std::vector<GameEntity*> boosts;
        for (const float left : absence.boostsLeft) {
            GameEntity* const boost = boosts.emplace_back(contexts.game->CreateEntity());
            boost->AddBoostId(absence.boost);
            boost->AddFsmData(FsmData_FsmState::Active, FsmData_FsmType::Boost);
            boost->AddTimestamp(0, 0, left);
        }
        std::vector<double> slices{Slices::First(contexts, absence.seconds, 0)};
        double left = absence.seconds - slices[0];
        for (GameEntity* boost : boosts) boost->ReplaceFsmData(FsmData_FsmState::Ready, FsmData_FsmType::Boost);
        while (left > 1) {
            slices.push_back(Slices::Next(contexts, left, absence.seconds - left, 0));
            left -= slices.back();
        }
        EXPECT_EQ(slices, absence.slices) << absence.seconds;
    }
}

void Collect(GameEventsContext& events) { events.fastforwardResultEventEntity()->isApplyFastforwardResultEvent(true); }

class TimeAway : public testing::Test {
protected:
    void Leap(double seconds) { realm.contexts.gameEvents->CreateEntity()->AddTimeLeapEvent(seconds, false, {}); }
    double Food() {
        ResourceList sum;
        EconomyUtils::GetTotalAvailableResources(*realm.contexts.game, sum);
        ResourceTools::SummarizeVirtualInPlace(sum);
        return sum[ResourceType::Food];
    }
    void BreakTheEconomy() {
        for (GameEntity* cell :
             realm.contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::PlayerOwned))
                 ->GetEntities()) {
            cell->resourceProducer().AmountPerSecond.SetResource(EconomyUtils::GetProducedResource(*cell), NAN);
            cell->ReplaceResourceProducer(cell->resourceProducer());
        }
    }

    Realm realm;
    GameEventsContext& events = *realm.contexts.gameEvents;
};

TEST_F(TimeAway, OnlyGainsOfStoresAreDoubledAndNoStockFallsBelowNothing) {
    const HexCoord castle = GridEntityExt::GetCastlePos(*realm.contexts.game), other = castle + HexCoord::East;
    GameEntity& building = realm.Shape(other, TerrainType::Grassland);
    building.ReplaceResourceTable({{ResourceType::Wood, 100}, {ResourceType::Food, 10}, {ResourceType::Fruit, 50}});
    const double wood = realm.Stock()[ResourceType::Wood];
    events.SetFastforwardResultEvent(
        {},
        {{castle, {{ResourceType::Wood, 500}}},
         {other, {{ResourceType::Wood, 80}, {ResourceType::Food, -30}, {ResourceType::Fruit, -30}}},
         {{1000, 1000}, {{ResourceType::Wood, 1}}}},
        10, true, false);
    Collect(events);
    realm.PlayFrames(2);
    EXPECT_FALSE(events.hasFastforwardResultEvent());
    EXPECT_EQ(realm.Stock()[ResourceType::Wood], wood + 1000);
    const ResourceList& stock = building.resourceTable().Amount;
    EXPECT_EQ(stock[ResourceType::Wood], 180);
    EXPECT_EQ(stock[ResourceType::Food], 0);
    EXPECT_EQ(stock[ResourceType::Fruit], 20);
}

TEST_F(TimeAway, ASecondAbsenceJoinsAResultThatWaits) {
    realm.contexts.appState->ReplaceFreezeSimForSaving(1);
    Leap(-100);
    realm.PlayFrames(2);
    EXPECT_FALSE(events.hasFastforwardResultEvent()) << "a save is being written";
    realm.contexts.appState->ReplaceFreezeSimForSaving(0);

    const float clock = realm.contexts.game->currentTime().Time;
    Leap(-40);
    realm.Play(0.01f, 0.01f);
    EXPECT_NEAR(realm.contexts.game->currentTime().Time, clock + 0.01f, 1e-4f);
    EXPECT_EQ(events.GetGroup(GameEventsMatcher::TimeLeapEvent)->count(), 0);
    ASSERT_TRUE(events.hasFastforwardResultEvent());
    EXPECT_EQ(events.fastforwardResultEvent().TimespanSeconds, -100);
}

TEST_F(TimeAway, ATimeWithoutASolutionIsTriedAgain) {
    Kingdom::Found(realm.contexts, 12);
    realm.Play(2);
    const double food = Food();
    bool isBroken = false;
    const engine::Subscription breaking =
        realm.contexts.game->GetGroup(GameMatcher::ResourceTable)->Listen(GroupEvent::Added, [&] {
            if (isBroken || Food() < food + 1000) return;
            isBroken = true;
            BreakTheEconomy();
        });
    Leap(10'000);
    realm.Play(0.01f, 0.01f);
    const GameEventsEntity* const leap = events.GetGroup(GameEventsMatcher::TimeLeapEvent)->GetSingleEntity();
    ASSERT_TRUE(leap) << "the flows of before are of no use";
    EXPECT_EQ(leap->timeLeapEvent().LeapTimeSeconds, 8200);
    ASSERT_TRUE(events.hasFastforwardResultEvent());
    EXPECT_EQ(events.fastforwardResultEvent().TimespanSeconds, 1800);
}

TEST_F(TimeAway, AFailureWhileStocksAreLentGivesThemBack) {
    Kingdom::Found(realm.contexts, 12);
    realm.Play(2);
    const double food = Food();
    bool hasFailed = false;
    const engine::Subscription failing =
        realm.contexts.game->GetGroup(GameMatcher::ResourceTable)->Listen(GroupEvent::Added, [&] {
            if (hasFailed || Food() < food + 1000) return;
            hasFailed = true;
            throw std::runtime_error("a listener fails");
        });
    Leap(10'000);
    EXPECT_THROW(realm.PlayFrames(1), std::runtime_error);
    EXPECT_LT(Food(), food + 1000);
    EXPECT_FALSE(realm.contexts.appState->isFastForwarding());
}

/// What a steady kingdom gains by playing for a while, and then by being away as long.
void ExpectTheSameFromBeingAway(float seconds, int tiles) {
    Realm realm;
    Kingdom::Found(realm.contexts, tiles);
    realm.Play(120, 0.1f);
    const auto gainFrom = [&](const auto& act) {
        ResourceList before, after;
        EconomyUtils::GetTotalAvailableResources(*realm.contexts.game, before);
        act();
        EconomyUtils::GetTotalAvailableResources(*realm.contexts.game, after);
        after.SubtractResources(before);
        ResourceTools::SummarizeVirtualInPlace(after);
        return after;
    };
    const ResourceList played = gainFrom([&] { realm.Play(seconds); });
    const ResourceList away = gainFrom([&] {
        realm.contexts.gameEvents->CreateEntity()->AddTimeLeapEvent(seconds, false, {});
        realm.PlayFrames(1);
        Collect(*realm.contexts.gameEvents);
        realm.PlayFrames(2);
    });
    for (const ResourceType type : {ResourceType::Food, ResourceType::Wood, ResourceType::Science}) {
        EXPECT_GT(played[type], 0) << NameOf(type);
        EXPECT_NEAR(away[type] / played[type], 1, 0.05) << NameOf(type) << " of " << tiles << " tiles";
    }
}

TEST(FastForwardTests, TenMinutesAwayBringWhatTenMinutesPlayedBring) { ExpectTheSameFromBeingAway(600, 12); }

/// Plays three times ten hours frame by frame, which takes a release build half a minute and the sanitizers many: run
/// it with --gtest_also_run_disabled_tests after a change of the economy or of the time away.
TEST(FastForwardTests, DISABLED_TenHoursAwayBringWhatTenHoursPlayedBring) {
    for (const int tiles : {12, 25, 60}) ExpectTheSameFromBeingAway(36'000, tiles);
}

}  // namespace
}  // namespace game
