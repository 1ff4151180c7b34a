#include <cmath>

#include "game/content/Advancement.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/research/TechStateTools.h"
#include "game/services/LocalNotifications.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using testing::_;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::Pair;

constexpr int kNextLand = 99, kFoodStore = 91, kTomorrow = 103, kNextWeek = 115, kBoost = 121, kResearch = 133;

class LocalNotificationsTest : public testing::Test {
protected:
    std::vector<std::pair<int, int>> Reminders() {
        std::vector<std::pair<int, int>> reminders;
        for (const auto& reminder : LocalNotifications::RemindersOf(realm.contexts))
            reminders.emplace_back(reminder.id, reminder.secondsUntil);
        return reminders;
    }
    void SetEta(double seconds) {
        realm.contexts.viewModel->ReplaceNextSettlementCost({}, IsBuildCommandExecutable_State{}, {}, {}, seconds, 0);
    }
    Realm realm;
};

TEST_F(LocalNotificationsTest, FirstNameTheNextLandAndThenTheEveningsToCome) {
    constexpr int kDay = 24 * 3600;
    const auto now = engine::Clock::Main().Now().Local();
    const int evening = (18 - now.hour) * 3600 - now.minute * 60 - now.second;
    const auto tomorrow = Pair(kTomorrow, evening + kDay), nextWeek = Pair(kNextWeek, evening + 7 * kDay);

    struct Case {
        double eta;
        int id, seconds;
    };
    for (const auto& [eta, id, seconds] :
         {Case{10, kNextLand, 310}, {86'399.5, kNextLand, 86'409}, {std::nan(""), kFoodStore, 300}}) {
        SetEta(eta);
        EXPECT_THAT(Reminders(), ElementsAre(Pair(id, seconds), tomorrow, nextWeek)) << eta;
    }
    for (const double eta : {86'400.0, HUGE_VAL}) {
        SetEta(eta);
        EXPECT_THAT(Reminders(), ElementsAre(tomorrow, nextWeek)) << eta;
    }
    SetEta(10);
    realm.contexts.gameMetaState->ReplaceMaxLand(15);
    EXPECT_THAT(Reminders(), ElementsAre(tomorrow, nextWeek)) << "an old hand";
}

TEST_F(LocalNotificationsTest, TellOfABoostThatEndsUnlessThePlayerWantsNoneOfIt) {
    GameContext& game = *realm.contexts.game;
    GameEntity& boost = *game.CreateEntity();
    boost.isGlobalBoost(true);
    boost.AddBoostId("AdProductionBoost1");
    boost.AddFsmData(FsmData_FsmState::Active, FsmData_FsmType::Boost);
    const float now = game.currentTime().Time;
    boost.AddTimestamp(now, 0, now + 500);
    EXPECT_THAT(Reminders(), Contains(Pair(kBoost, 500)));
    realm.contexts.appState->systemSettings().AdBoostNotifications = false;
    EXPECT_THAT(Reminders(), Not(Contains(Pair(kBoost, _))));
    realm.contexts.appState->systemSettings().AdBoostNotifications = true;
    boost.ReplaceTimestamp(now, 0, now + 60);
    EXPECT_THAT(Reminders(), Not(Contains(Pair(kBoost, _)))) << "he will hardly be gone";
}

TEST_F(LocalNotificationsTest, TellWhenResearchIsDoneIfItIsWorthWaitingFor) {
    const std::string tech = "Tech.Foodgatherer";
    TechStateTools::StartResearch(realm.contexts, tech);
    const ResourceList cost =
        BalanceTools::GetResearchCost(tech, TechStateTools::GetCurrentLevel(realm.contexts, tech) + 1);
    const auto researchFor = [&](double seconds) {
        const auto result = std::make_shared<EconomyResult>();
        EconomyNetworkNode university;
        university.BuildingType = BuildingType::University;
        university.Resources.push_back({.Type = ResourceType::Science});
        university.Resources.back().Surplus = cost[ResourceType::Science] / seconds;
        result->WithoutBacklog.Buildings.push_back(university);
        realm.contexts.resourceCollectors->ReplaceResourceTransportEconomyResult(result);
    };
    researchFor(500.5);
    EXPECT_THAT(Reminders(), Contains(Pair(kResearch, 500)));
    for (const double seconds : {59.0, 366.0 * 24 * 3600, HUGE_VAL}) {
        researchFor(seconds);
        EXPECT_THAT(Reminders(), Not(Contains(Pair(kResearch, _)))) << seconds;
    }
}

}  // namespace
}  // namespace game
