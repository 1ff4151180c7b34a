#pragma once

namespace game {

class Contexts;

/// Time away is worked out in slices in which the economy runs unchanged. A slice ends when a boost or a village's
/// delivery does, and the last 900 seconds stand for themselves. All lengths are whole seconds.
namespace Slices {

/// `clock` is the game clock at which the absence began.
double First(Contexts& contexts, double secondsAway, float clock);
/// Below 1 when nothing is left to simulate. Finds in the villages what they have by then.
double Next(Contexts& contexts, double secondsLeft, double secondsPassed, float clock);

}  // namespace Slices
}  // namespace game
