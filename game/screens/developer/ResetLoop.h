#pragma once

namespace game::ResetLoop {

/// Resets the game and loads a save, again and again, until the game ends. Whoever lets it run over night finds what
/// only happens once in a thousand resets.
void Start();

}  // namespace game::ResetLoop
