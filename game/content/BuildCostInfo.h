#pragma once
#include <cstdint>
#include <limits>
#include <vector>

namespace game {

class Schema;

/// A stretch of a cost curve, valid from a level on.
struct BuildCostInfoEntry {
    double BaseCost = 0;
    int32_t StartLevel = 0;
    float AmountPower = 0;   // growth by each building of the kind that exists: for a new one
    float AmountFactor = 0;  // surcharge for each of them
    float LevelupPower = 0;  // growth by each level: for an upgrade

    void Describe(Schema& d);
};

/// What one resource of a building costs, over all its levels. Once read, the entries are sorted by level.
struct BuildCostInfo {
    static constexpr int32_t kNever = std::numeric_limits<int32_t>::max();

    std::vector<BuildCostInfoEntry> LevelEntries;

    /// Where the curve begins. Exponents count from here.
    int32_t AbsoluteStartLevel() const { return LevelEntries.empty() ? kNever : LevelEntries.front().StartLevel; }
    void Validate();
    void Describe(Schema& d);
};

/// Follows a cost curve upwards, level by level.
class CostCurveWalk {
public:
    /// The curve must have an entry. Below its start the first one holds.
    CostCurveWalk(const BuildCostInfo& cost, int32_t level);

    /// What level `level` costs; each call a level above the last.
    double CostOf(int32_t level);
    /// Whether all further levels are free.
    bool IsFreeFromHere() const { return next_ == end_ && entry_->BaseCost == 0; }

private:
    const BuildCostInfoEntry *entry_, *next_, *end_;
    int32_t start_;
};

}  // namespace game
