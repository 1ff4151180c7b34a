#pragma once
#include <functional>

namespace engine {

/// One frame that begins so many real seconds after the last: input, fixed steps, frame hooks, routines, tweens, late
/// hooks, drawing if it is to be seen, the end of the frame, and what was destroyed in it goes. Tests play frames with
/// it too.
void RunFrame(double realSeconds = 1.0 / 60, const std::function<void()>& draw = {});

/// Shows what has changed while a frame takes very long. Nothing happens where frames are not drawn.
void DrawInBetween();

}  // namespace engine
