#include "game/lib/NumberCache.h"

#include <bit>
#include <cmath>
#include <limits>

namespace game {

namespace {
/// One key for both zeros and one for every NaN.
uint64_t KeyOf(double value) {
    if (std::isnan(value)) value = std::numeric_limits<double>::quiet_NaN();
    return std::bit_cast<uint64_t>(value + 0.0);
}
}  // namespace

const std::string* NumberCache::GetFromCache(double value) {
    const auto found = cache_.find(KeyOf(value));
    if (found == cache_.end()) return nullptr;
    found->second.stamp = version_;
    return &found->second.text;
}

void NumberCache::AddToCache(double value, std::string text) {
    cache_.insert_or_assign(KeyOf(value), Entry{version_, std::move(text)});
    ++version_;
    if (cache_.size() <= MAX_ENTRIES) return;
    std::erase_if(cache_, [this](const auto& entry) { return version_ - entry.second.stamp > MAX_ENTRIES / 2; });
}

}  // namespace game
