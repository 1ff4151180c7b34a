#pragma once
#include "game/entities/GameComponents.h"

namespace game::ConstructionExtension {

inline bool IsPaid(const Construction& construction) { return construction.ResourcesLeft.Sum() < 0.01; }

/// From 0 to 1. What costs nothing is done.
inline float Progress(const Construction& construction) {
    const double needed = construction.ResourcesNeeded.Sum();
    return needed == 0 ? 1 : static_cast<float>(1 - construction.ResourcesLeft.Sum() / needed);
}

}  // namespace game::ConstructionExtension
