#pragma once

namespace engine::EndSignals {

/// From now on SIGINT, SIGTERM and SIGHUP ask the program to end in good order. A second one asks it to wait for
/// nobody, and a third Ctrl+C ends it wherever it is. SIGHUP is never a second one: a
/// terminal that closes sends it twice, and a session that ends sends it after SIGTERM.
void Heed();
bool HaveCome();
bool HaveComeAgain();

}  // namespace engine::EndSignals
