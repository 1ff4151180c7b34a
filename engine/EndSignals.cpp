#include "engine/EndSignals.h"

#include <csignal>

namespace engine {
namespace {

volatile std::sig_atomic_t haveCome = 0;

void OnSignal(int signal) {
    if (haveCome > 0 && signal == SIGHUP) return;
    if (haveCome > 1 && signal == SIGINT) {
        std::signal(signal, SIG_DFL);
        std::raise(signal);
    }
    haveCome = haveCome + 1;
}

}  // namespace

void EndSignals::Heed() {
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, OnSignal);
    if (std::signal(SIGHUP, OnSignal) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);  // nohup outlives the terminal
    std::signal(SIGPIPE, SIG_IGN);                                               // nobody need read the log
    std::signal(SIGXFSZ, SIG_IGN);                                               // a file too large is only not written
}

bool EndSignals::HaveCome() { return haveCome > 0; }
bool EndSignals::HaveComeAgain() { return haveCome > 1; }

}  // namespace engine
