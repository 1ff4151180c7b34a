#pragma once

namespace engine::EndSignals {

/// From now on SIGINT, SIGTERM and SIGHUP ask the program to end in good order. A second one asks it to wait for
/// nobody, and a third Ctrl+C ends it wherever it is. A terminal that closes sends SIGHUP twice, which counts once.
void Heed();
bool HaveCome();
bool HaveComeAgain();

}  // namespace engine::EndSignals
