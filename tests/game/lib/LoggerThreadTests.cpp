#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/Frame.h"
#include "game/lib/AnalyticsServices.h"
#include "game/lib/DetailedException.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcherSingleton.h"

namespace game {
namespace {

using testing::ElementsAre;

void OnOtherThread(std::function<void()> work) { std::jthread(std::move(work)).join(); }

TEST(MainThreadDispatcher, RunsWhatComesDuringTheRunAndKeepsTheRestAfterAFailure) {
    MainThreadDispatcher dispatcher;
    std::vector<int> ran;
    dispatcher.Enqueue([&] {
        ran.push_back(1);
        dispatcher.Enqueue([&] { ran.push_back(4); });
    });
    dispatcher.Enqueue([&]() -> void { throw std::runtime_error("no"); });
    dispatcher.Enqueue([&] { ran.push_back(2); }, true);
    dispatcher.Enqueue([&] { ran.push_back(3); });

    EXPECT_THROW(dispatcher.ProcessQueue(), std::runtime_error);
    EXPECT_EQ(dispatcher.GetQueueSize(), 3u);
    dispatcher.ProcessLogQueue();
    EXPECT_THAT(ran, ElementsAre(1, 2));
    dispatcher.ProcessQueue();
    EXPECT_THAT(ran, ElementsAre(1, 2, 3, 4));
}

engine::Routine CountFrames(int* frames) {
    for (;; co_await engine::NextFrame()) ++*frames;
}

TEST(MainThreadDispatcher, StartsRoutinesOfOtherThreadsInTheNextFrame) {
    MainThreadDispatcherSingleton::EnsureInstance();
    int frames = 0;
    OnOtherThread([&] {
        EXPECT_FALSE(MainThreadDispatcher::Main().IsMainThread());
        MainThreadDispatcher::Main().ExecuteRoutineOnMainThread(CountFrames(&frames));
    });
    EXPECT_EQ(frames, 0);
    engine::RunFrame();
    EXPECT_GE(frames, 1);
    engine::Scenes::UnloadAll();
}

TEST(Logger, BreadcrumbsOfOtherThreadsWaitForTheMainThread) {
    MainThreadDispatcher::Main().InitFromMainThread();
    std::vector<std::string> crumbs, exceptions;
    Analytics::SetServices({.breadcrumb = [&](std::string_view text) { crumbs.emplace_back(text); },
                            .survivedException = [&](std::string_view text) { exceptions.emplace_back(text); }});
    Analytics::SetDependencyStatus(Analytics::kAvailable);
    bool ran = false;
    OnOtherThread([&] {
        MainThreadDispatcher::Main().Enqueue([&] { ran = true; });
        Logger::Error("first");
        Logger::Exception(std::runtime_error("second"));
    });
    Logger::Debug("main");
    EXPECT_THAT(crumbs, ElementsAre("main"));
    Logger::FlushLogs();
    EXPECT_THAT(crumbs, ElementsAre("main", "first", "Type = std::runtime_error\nMessage = second"));
    EXPECT_EQ(exceptions.size(), 1u);
    EXPECT_FALSE(ran);
    Analytics::SetDependencyStatus(Analytics::kUnavailable);
    Analytics::SetServices({});
}

TEST(ExceptionExtensions, ShowsTheExceptionsInside) {
    DetailedException request("request failed\n");
    request.properties = {{"Status", "404"}};
    request.innerExceptions = {std::make_exception_ptr(std::logic_error("a")), std::make_exception_ptr(7)};
    EXPECT_EQ(ExceptionExtensions::ToDetailedString(request),
              "Type = game::DetailedException\nMessage = request failed\n\nStatus = 404\nInnerExceptions =\n"
              "    [0] =\n        Type = std::logic_error\n        Message = a\n"
              "    [1] =\n        Type = unknown");
    try {
        try {
            throw std::logic_error("deep");
        } catch (...) {
            std::throw_with_nested(std::runtime_error("outer"));
        }
    } catch (const std::exception& outer) {
        EXPECT_THAT(
            ExceptionExtensions::ToDetailedString(outer),
            testing::EndsWith(
                "Message = outer\n    InnerException =\n        Type = std::logic_error\n        Message = deep"));
    }
}

class Pivot : public SceneSingleton<Pivot> {};

TEST(SceneSingleton, IsFoundOrMadeButNotAfterTheQuit) {
    Pivot* const placed = engine::SceneObject::Create("pivot")->Add<Pivot>();
    EXPECT_EQ(Pivot::Instance(), placed);
    placed->Object().Destroy();

    Pivot* const made = Pivot::Instance();
    ASSERT_TRUE(made);
    EXPECT_NE(made, placed);
    EXPECT_THAT(made->Object().Name(), testing::StartsWith("(singleton) "));

    // A second one that goes again takes nothing away for good.
    engine::SceneObject::Create("double")->Add<Pivot>()->Object().Destroy();
    EXPECT_EQ(Pivot::Instance(), made);

    engine::Scenes::TellQuit();
    made->Object().Destroy();
    EXPECT_FALSE(Pivot::Instance());
    engine::Scenes::UnloadAll();
    EXPECT_TRUE(Pivot::Instance());
    engine::Scenes::UnloadAll();
}

}  // namespace
}  // namespace game
