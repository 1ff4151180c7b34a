#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/base/Log.h"
#include "engine/base/Thread.h"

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

TEST(ThreadTests, HooksOfTheLogHearThreadsInTheNextFrame) {
    std::vector<std::string> heard;
    const std::thread::id main = std::this_thread::get_id();
    const Subscription hook = Log::Hook([&](const Log::Entry& entry) {
        EXPECT_EQ(std::this_thread::get_id(), main);
        heard.push_back(entry.text);
    });
    const int before = Log::ExceptionCount();
    {
        const Thread failing("worker", [](const std::stop_token&) { throw std::runtime_error("no more coal"); });
    }
    EXPECT_EQ(Log::ExceptionCount(), before + 1);
    EXPECT_THAT(heard, testing::IsEmpty());
    RunFrame();
    EXPECT_THAT(heard, testing::ElementsAre("std::runtime_error: no more coal (from the thread worker)"));
}

}  // namespace
}  // namespace engine
