#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"

namespace game {

class Schema;

/// A trait that governors can have. What it multiplies is rolled between Min and Max.
struct GovernorTrait {
    using EffectType = GovernorTrait_EffectType;

    float Min = 0, Median = 0, Max = 0;
    int MapTier = 0;
    EffectType Effect{};
    std::vector<TerrainType> TerrainFilter;
    std::vector<BuildingType> BuildingFilter;

    // In steps of a tenth.
    float GetMin() const;  // 1.1 or more
    float GetMax() const;
    float GetMedian() const { return Median; }
    float GetDeviation() const { return GetDeviation(GetMin(), GetMax()); }
    static float GetDeviation(float min, float max) { return (max - min) * 0.25f; }

    /// The buildings that the trait acts on. None for effects that do not concern buildings, and without a filter.
    std::vector<BuildingType> AffectedBuildings() const;

    void Describe(Schema& d);
};

}  // namespace game
