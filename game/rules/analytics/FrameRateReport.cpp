#include "game/rules/analytics/FrameRateReport.h"

#include <algorithm>

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/lib/Analytics.h"

namespace game {
namespace {
constexpr double kInterval = 120, kMeasured = 5;
}  // namespace

FrameRateReport::Moment FrameRateReport::Now() {
    const engine::Clock& clock = engine::Clock::Main();
    return {clock.RealTimeSinceStart(), clock.Frame()};
}

double FrameRateReport::Between(const Moment& from, const Moment& to) {
    return to.time > from.time ? static_cast<double>(to.frame - from.frame) / (to.time - from.time) : 0;
}

void FrameRateReport::BeginAfter(double seconds) {
    lastReport_ = Now().time + seconds - kInterval;
    Reset();
}

void FrameRateReport::Reset() {
    begin_ = lastTick_ = Now();
    highest_ = average_ = 0;
}

void FrameRateReport::Tick() {
    const Moment now = Now();
    highest_ = std::max(highest_, Between(lastTick_, now));
    average_ = Between(begin_, now);
    lastTick_ = now;
    if (now.time - lastReport_ > kInterval - kMeasured && !wasReset_) {
        Reset();
        wasReset_ = true;
    }
    Report(When::Due);
}

void FrameRateReport::Report(When when) {
    const double now = Now().time;
    if ((when == When::Due && now - lastReport_ <= kInterval) || highest_ < 1) return;
    lastReport_ = now;
    wasReset_ = false;
    Analytics::LogEngineEvent("FPS", {{"MaxFps", static_cast<int>(highest_)},
                                      {"AvgFps", static_cast<int>(average_)},
                                      {"Limited", engine::Preferences::Main().GetInt("SaveEnergy")}});
}

}  // namespace game
