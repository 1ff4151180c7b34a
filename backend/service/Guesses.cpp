#include "backend/service/Guesses.h"

#include <algorithm>
#include <cmath>

namespace backend {
namespace {

constexpr int kFree = 4;                   // for who types badly
constexpr double kLongestWait = 6 * 3600;  // after that, all is forgotten
constexpr size_t kMostTallies = 10'000;

}  // namespace

engine::DateTimeOffset Guesses::Tally::End() const {
    if (failures <= kFree) return last;
    return last +
           engine::TimeSpan::FromSeconds(std::min(std::ldexp(1.0, std::min(failures - kFree, 30)), kLongestWait));
}

bool Guesses::MustWait(const std::string& who, engine::DateTimeOffset now) const {
    const auto found = tallies_.find(who);
    return found != tallies_.end() && now < found->second.End();
}

void Guesses::CountFailure(const std::string& who, engine::DateTimeOffset now) {
    const auto isOld = [&](const Tally& tally) { return (now - tally.last).TotalSeconds() > kLongestWait; };
    if (tallies_.size() >= kMostTallies)
        std::erase_if(tallies_, [&](const auto& entry) { return isOld(entry.second); });
    Tally& tally = tallies_[who];
    if (isOld(tally)) tally = {};
    ++tally.failures;
    tally.last = now;
}

}  // namespace backend
