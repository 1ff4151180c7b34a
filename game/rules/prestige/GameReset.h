#pragma once

namespace game {

class Contexts;

/// The end of a run and the beginning of the next, on the map that the player chose.
namespace GameReset {

/// Carried out in the next frame. Answers false, and changes nothing, when the map cannot be played.
bool Begin(Contexts& contexts);

}  // namespace GameReset
}  // namespace game
