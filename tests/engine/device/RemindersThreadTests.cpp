#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <mutex>

#include "engine/base/Workers.h"
#include "engine/device/Reminders.h"

namespace engine {
namespace {

using testing::ElementsAre;

TEST(Reminders, ComeInTheirTurnUntilTheyAreCancelled) {
    std::mutex mutex;
    std::vector<std::string> seen;
    const auto see = [&](std::string text) {
        const std::lock_guard lock(mutex);
        seen.push_back(std::move(text));
    };
    const auto waitFor = [&](size_t count) {
        for (int i = 0; i < 2000; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            const std::lock_guard lock(mutex);
            if (seen.size() >= count) break;
        }
        const std::lock_guard lock(mutex);
        return seen;
    };
    Reminders reminders({[&](const Reminders::Message& message) { see(message.text); }, [&] { see("taken away"); }});
    reminders.CancelAll();
    reminders.Schedule(1, {"Sire", "never"}, std::chrono::hours(5));
    reminders.Schedule(2, {"Sire", "land"}, std::chrono::seconds(1));
    reminders.Schedule(3, {"Sire", "boost"}, std::chrono::seconds(0));
    EXPECT_THAT(waitFor(2), ElementsAre("boost", "land"));
    reminders.CancelAll();
    EXPECT_THAT(waitFor(3), ElementsAre("boost", "land", "taken away"));
    reminders.Schedule(1, {"Sire", "again"}, std::chrono::seconds(0));
    EXPECT_THAT(waitFor(4), ElementsAre("boost", "land", "taken away", "again"));
    EXPECT_TRUE(Workers::End(std::chrono::seconds(10)));
}

}  // namespace
}  // namespace engine
