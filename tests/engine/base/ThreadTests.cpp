#include <atomic>
#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/base/Thread.h"
#include "engine/base/Workers.h"

namespace engine {
namespace {

using namespace std::chrono_literals;
using Kind = ResetEvent::Kind;

TEST(ThreadTests, AutomaticEventsLetOneWaiterThrough) {
    ResetEvent turn(Kind::Automatic), all(Kind::Manual, true);
    std::atomic<int> passed = 0;
    ResetEvent seen(Kind::Automatic);
    const auto wait = [&](const std::stop_token& stop) {
        all.Wait();
        if (!turn.Wait(stop)) return;
        ++passed;
        seen.Set();
    };
    {
        const Thread first("first", wait), second("second", wait, Thread::Priority::Lowest);
        turn.Set();
        seen.Wait();
    }  // the one that still waits is stopped here
    EXPECT_EQ(passed, 1);
    EXPECT_FALSE(turn.WaitFor(0s));
    EXPECT_TRUE(all.WaitFor(0s));
}

TEST(ThreadTests, HooksOfTheLogHearTheMainThreadOnly) {
    std::vector<std::string> heard;
    const Subscription hook = Log::Hook([&](const Log::Entry& entry) { heard.push_back(entry.text); });
    const int before = Log::ExceptionCount();
    {
        const Thread failing("worker", [](const std::stop_token&) { throw std::runtime_error("no more coal"); });
    }
    EXPECT_EQ(Log::ExceptionCount(), before + 1);
    RunFrame();
    EXPECT_THAT(heard, testing::IsEmpty());

    std::future<int> coal =
        Workers::Start("miner", [](const std::stop_token&) -> int { throw std::runtime_error("none left"); });
    Guarded("the mine", [&] { coal.get(); });
    EXPECT_THAT(heard, testing::ElementsAre("std::runtime_error: none left (from the mine)"));
    EXPECT_EQ(Log::ExceptionCount(), before + 2);
    EXPECT_TRUE(Workers::End(30s));
}

TEST(ThreadTests, ThoseThatNobodyWaitsForEndWithTheApplication) {
    std::atomic<int> ended = 0;
    ResetEvent last(Kind::Manual);
    const auto work = [&](const std::stop_token& stop) {
        ResetEvent(Kind::Manual).Wait(stop);
        ++ended;
    };
    auto result = Workers::Start("result", work);
    Workers::GiveUp(std::make_unique<Thread>("given up", work));
    Workers::Keep(std::make_unique<Thread>("stubborn", [&](const std::stop_token&) { last.Wait(); }));
    EXPECT_FALSE(Workers::End(50ms));
    EXPECT_EQ(ended, 2);
    last.Set();
    EXPECT_TRUE(Workers::End(10s));
}

}  // namespace
}  // namespace engine
