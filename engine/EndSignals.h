#pragma once

namespace engine::EndSignals {

/// From now on SIGINT, SIGTERM and SIGHUP ask the game to end in good order. A second one ends the process at once.
void Heed();
bool HaveCome();

}  // namespace engine::EndSignals
