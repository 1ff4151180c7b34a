#include <cmath>

#include "game/entities/ViewModelContext.h"
#include "game/services/LocalNotifications.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using testing::_;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::Pair;

constexpr int kNextLand = 99, kFoodStore = 91, kTomorrow = 103, kNextWeek = 115, kBoost = 121;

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

}  // namespace
}  // namespace game
