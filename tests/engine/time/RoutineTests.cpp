#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/time/Routine.h"
#include "engine/time/Routines.h"

namespace engine {
namespace {

using testing::ElementsAre;

class RoutineTests : public testing::Test {
protected:
    ~RoutineTests() override { Scenes::UnloadAll(); }

    Component* owner = SceneObject::Create("owner")->Add<Component>();
    std::vector<std::string> steps;

    Routine Step(std::string name, int count) {
        for (int i = 0; i < count; ++i) {
            steps.push_back(name + std::to_string(i));
            co_await NextFrame();
        }
    }
    Routine DestroyItsObject() {
        const std::shared_ptr<int> local(new int, [this](const int* number) {
            steps.push_back("gone");
            delete number;
        });
        co_await NextFrame();
        owner->Object().DestroyNow();
        steps.push_back("last");
        co_await NextFrame();
        steps.push_back("never");
    }
    Routine WaitForAll(RoutineId other, const bool* open) {
        steps.push_back("start");
        co_await Finished(other);
        steps.push_back("other");
        co_await Until([open] { return *open; });
        steps.push_back("open");
        co_await Frames(2);
        steps.push_back("frames");
        co_await Seconds(0.1f);
        steps.push_back("seconds");
        co_await EndOfFrame();
        steps.push_back("end");
    }
};

TEST_F(RoutineTests, EachWaitEndsInItsFrame) {
    bool open = false;
    const RoutineId other = owner->StartRoutine(Step("step", 2));
    owner->StartRoutine(WaitForAll(other, &open));
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("step0", "start"));
    RunFrame();
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("step1"));
    RunFrame();
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("other"));
    open = true;
    RunFrame();
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("open"));
    RunFrame();
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre());
    RunFrame();
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("frames"));
    RunFrame(0.05);
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre());
    RunFrame(0.06);
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("seconds", "end"));
}

TEST_F(RoutineTests, EndWithTheirObject) {
    const auto tick = [this](const char* name) { return Step(name, 100); };
    const RoutineId stopped = owner->StartRoutine(tick("stopped"));
    owner->StartRoutine(tick("other"));
    owner->StopRoutine(stopped);
    steps.clear();
    RunFrame();
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("other1"));

    owner->Object().SetActive(false);
    owner->Object().SetActive(true);
    RunFrame();
    EXPECT_THAT(steps, ElementsAre());

    owner->StartRoutine(DestroyItsObject());
    RunFrame();
    RunFrame();
    EXPECT_THAT(steps, ElementsAre("last", "gone"));
}

TEST_F(RoutineTests, WhatTheyThrowIsLogged) {
    const auto failing = []() -> Routine {
        co_await NextFrame();
        throw std::runtime_error("no road");
    };
    const auto badCondition = [](int* calls) -> Routine {
        co_await Until([calls] { return ++*calls > 1 ? throw std::runtime_error("no condition") : false; });
    };
    int calls = 0;
    const int before = Log::ExceptionCount();
    owner->StartRoutine(failing());
    owner->StartRoutine(badCondition(&calls));
    owner->StartRoutine(Step("step", 2));
    RunFrame();
    EXPECT_EQ(Log::ExceptionCount(), before + 2);
    EXPECT_THAT(steps, ElementsAre("step0", "step1"));
}

TEST_F(RoutineTests, DelayedCallsKeepTheirBeat) {
    const auto say = [this](const char* word) { return [this, word] { steps.push_back(word); }; };
    owner->CallRepeatedly(0.1f, 0.1f, say("beat"));
    owner->CallLater(0.06f, say("later"));
    owner->Object().SetActive(false);
    RunFrame(0.11);
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("later", "beat"));
    RunFrame(0.25);  // two beats, one call
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("beat"));
    RunFrame(0.05);
    EXPECT_THAT(std::exchange(steps, {}), ElementsAre("beat"));
    owner->CallLater(0, [this] { owner->CancelCalls(); });
    RunFrame(0.01);
    RunFrame(0.3);
    EXPECT_THAT(steps, ElementsAre());
}

}  // namespace
}  // namespace engine
