#include "engine/Frame.h"

#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"

namespace engine {

void RunFrame(double realSeconds) {
    Clock::Main().Advance(realSeconds);
    Scenes::BeginFrame();
    Log::TellHooksOfOtherThreads();
    Scenes::RunFixedSteps();
    Scenes::RunFrameHooks();
    Scenes::RunRoutines();
    Scenes::RunLateHooks();
    Scenes::RunEndOfFrame();
    Scenes::DestroyDoomed();
}

}  // namespace engine
