#include "backend/service/Guesses.h"

#include <algorithm>
#include <cmath>

namespace backend {
namespace {

constexpr int kFree = 4;                   // for who types badly
constexpr double kLongestWait = 6 * 3600;  // after that, all is forgotten

}  // namespace

engine::DateTimeOffset Guesses::Tally::End() const {
    if (failures <= kFree) return last;
    return last +
           engine::TimeSpan::FromSeconds(std::min(std::ldexp(1.0, std::min(failures - kFree, 30)), kLongestWait));
}

bool Guesses::MustWait(const std::string& saveId, engine::DateTimeOffset now) const {
    const auto found = tallies_.find(saveId);
    // A failure that is still to come was counted by a clock that was wrong.
    return found != tallies_.end() && now >= found->second.last && now < found->second.End();
}

void Guesses::CountFailure(const std::string& saveId, engine::DateTimeOffset now) {
    const auto isOld = [&](const Tally& tally) { return std::abs((now - tally.last).TotalSeconds()) > kLongestWait; };
    if (tallies_.size() >= sweepAt_) {
        std::erase_if(tallies_, [&](const auto& entry) { return isOld(entry.second); });
        sweepAt_ = std::max(sweepAt_, 2 * tallies_.size());
    }
    Tally& tally = tallies_[saveId];
    if (isOld(tally)) tally = {};
    ++tally.failures;
    tally.last = now;
}

}  // namespace backend
