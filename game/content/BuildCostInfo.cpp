/*
 * Reads cost curves and follows them upwards through their stretches. Reading sorts the stretches
 * by StartLevel, and the walk relies on that order, as it only ever moves forward.
 */
#include "game/content/BuildCostInfo.h"

#include <algorithm>

#include "game/lib/MathTools.h"
#include "game/lib/Schema.h"

namespace game {

namespace {
/// Old data holds a single stretch in place of the list.
void FromSingleEntry(const BuildCostInfoEntry& old, BuildCostInfo& now) { now.LevelEntries = {old}; }
}  // namespace

void BuildCostInfoEntry::Describe(Schema& d) {
    d.Version("1");
    d("BaseCost", BaseCost);
    d("StartLevel", StartLevel);
    d("AmountPower", AmountPower);
    d("AmountFactor", AmountFactor);
    d("LevelupPower", LevelupPower);
}

void BuildCostInfo::Describe(Schema& d) {
    d.Version("2").Old("1", &FromSingleEntry).AfterReading(&BuildCostInfo::Validate);
    d("LevelEntries", LevelEntries);
}

void BuildCostInfo::Validate() { std::ranges::stable_sort(LevelEntries, {}, &BuildCostInfoEntry::StartLevel); }

CostCurveWalk::CostCurveWalk(const BuildCostInfo& cost, int32_t level)
    : entry_(cost.LevelEntries.data()), end_(entry_ + cost.LevelEntries.size()), start_(cost.AbsoluteStartLevel()) {
    next_ = entry_ + 1;
    while (next_ != end_ && level >= next_->StartLevel) entry_ = next_++;
}

double CostCurveWalk::CostOf(int32_t level) {
    // Moves on by one stretch at most, which is enough only while levels are asked for one after
    // the other.
    if (next_ != end_ && level >= next_->StartLevel) entry_ = next_++;
    // Counts from the start of the whole curve, also in later stretches. With a start at 1, level
    // 3 costs BaseCost * LevelupPower^3; levels below the start cost 0.
    const int32_t exponent = level + 1 - start_;
    return exponent < 1 ? 0 : entry_->BaseCost * MathTools::Pow(entry_->LevelupPower, exponent);
}

}  // namespace game
