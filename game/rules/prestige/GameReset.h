#pragma once
#include "engine/base/Event.h"

namespace game {

class Contexts;

/// The end of a run and the beginning of the next, on the map that the player chose.
namespace GameReset {

/// Carried out in the next frame. Answers false, and changes nothing, when the map cannot be played.
bool Begin(Contexts& contexts);
/// The next run stands: time to save.
inline engine::Event<Contexts&> Finished;

}  // namespace GameReset
}  // namespace game
