#pragma once
#include <array>
#include <cstdint>

#include "engine/tween/Ease.h"

namespace engine {

/// The way of a tweened value from its start to its end, as a function of time alone.
struct Course {
    using Lanes = std::array<float, 4>;  // a value of any kind
    enum class Kind : uint8_t {
        Plain,     // each lane for itself
        Rotation,  // start and end are quaternions
        Turn,      // the end is an axis whose length is an angle in degrees
    };
    enum class Path : uint8_t { Straight, Jump, Punch, Shake };

    Kind kind = Kind::Plain;
    Path path = Path::Straight;
    Ease ease = Ease::OutQuad;
    float height = 0;      // of a jump
    float swings = 0;      // of a punch or shake
    float elasticity = 0;  // of a punch
    uint32_t seed = 0;     // of a shake
    Lanes start{}, end{};

    /// The value after the share `t` (0 to 1) of its time; `rounds` are the full ways that lie behind it.
    Lanes At(float t, int rounds = 0) const;

    /// Makes the end, meant as a distance from the start, a value of its own.
    void ResolveRelativeEnd();
};

}  // namespace engine
