#include <gtest/gtest.h>

#include "game/rules/economy/solver/EconomyWorker.h"
#include "tests/game/rules/economy/Kingdom.h"

namespace game {
namespace {

// Built with the thread sanitizer: no moment of a solve may be touched by two threads. Repeat it for longer with
// --gtest_repeat.
TEST(EconomyWorkerThreadTests, ItMayEndAtAnyMoment) {
    World world;
    BuildRandomKingdom(world, 40, 1);
    for (int round = 0; round < 20; ++round) {
        EconomyWorker worker(world.contexts);
        for (int solve = 0; solve < round % 3; ++solve) {
            worker.Ask({.intervalSeconds = 15, .isUrgent = solve == 0});
            world.PlayFrames(1);
            ASSERT_TRUE(worker.WaitForAnswer(60));
            EXPECT_TRUE(worker.Result().Success);
            worker.Result().ApplyToSimulation(world.contexts);
        }
        if (round % 4 == 0) continue;
        worker.Ask({.isFastForward = round % 2 == 0, .intervalSeconds = 15});
        std::this_thread::sleep_for(std::chrono::milliseconds(round));
    }
}

}  // namespace
}  // namespace game
