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

}  // namespace
}  // namespace engine
