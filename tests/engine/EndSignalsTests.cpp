#include <csignal>
#include <gtest/gtest.h>

#include "engine/EndSignals.h"

namespace engine {
namespace {

TEST(EndSignalsTests, AClosedTerminalAsksOnceAndCtrlCCannotBeIgnoredForEver) {
    std::signal(SIGHUP, SIG_IGN);  // as nohup does
    EndSignals::Heed();
    std::raise(SIGHUP);
    EXPECT_FALSE(EndSignals::HaveCome());

    std::signal(SIGHUP, SIG_DFL);
    EndSignals::Heed();
    std::raise(SIGTERM);  // whoever ends a session sends both
    std::raise(SIGHUP);
    std::raise(SIGHUP);  // one from the shell, one from the kernel
    EXPECT_TRUE(EndSignals::HaveCome());
    EXPECT_FALSE(EndSignals::HaveComeAgain());
    std::raise(SIGINT);
    EXPECT_TRUE(EndSignals::HaveComeAgain());
    EXPECT_EXIT(std::raise(SIGINT), testing::KilledBySignal(SIGINT), "");
}

}  // namespace
}  // namespace engine
