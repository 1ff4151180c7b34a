#include "engine/Frame.h"

#include "engine/base/Guard.h"
#include "engine/input/Input.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Interface.h"

namespace engine {
namespace {
const std::function<void()>* drawing = nullptr;  // of the frame that runs
}

void RunFrame(double realSeconds, const std::function<void()>& draw) {
    drawing = &draw;
    Clock::Main().Advance(realSeconds);
    Scenes::BeginFrame();
    Input::Pump();
    Scenes::RunFixedSteps();
    Scenes::RunFrameHooks();
    Scenes::RunRoutines();
    Tween::Step(Clock::Main().Delta());
    Scenes::RunLateHooks();
    Renderer::Look();
    Interface::Update();
    if (draw) Guarded("drawing", draw);
    Scenes::RunEndOfFrame();
    Scenes::DestroyDoomed();
    drawing = nullptr;
}

void DrawInBetween() {
    if (!drawing || !*drawing) return;
    Interface::Update();
    Guarded("drawing", *drawing);
}

}  // namespace engine
