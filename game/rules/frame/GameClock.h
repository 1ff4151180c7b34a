#pragma once

namespace game {

class Contexts;
class GameContext;
struct CurrentTime;
struct Timestamp;

/// The game clock counts the seconds that the simulated world has lived since it last began anew: at a time leap, and
/// after a day without one. Timers are components on entities (Timestamp) that name the moment of this clock at which
/// they are due.
namespace GameClock {

/// Sets the clock back to 0 and every timer by as much, so that none gains or loses time.
void RewindTo0(Contexts& contexts);
void ShiftAllTimers(GameContext& game, float seconds);

/// Below 0 once the timer is due.
float TimeLeft(const Timestamp& timer, const CurrentTime& clock);
/// From 0 to 1.
float Progress(const Timestamp& timer, const CurrentTime& clock);

}  // namespace GameClock
}  // namespace game
