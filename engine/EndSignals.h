#pragma once

namespace engine::EndSignals {

/// From now on SIGINT, SIGTERM and SIGHUP ask the program to end in good order. Ctrl+C then ends it at once; a terminal
/// that closes sends SIGHUP twice, and still leaves the time to save.
void Heed();
bool HaveCome();

}  // namespace engine::EndSignals
