#pragma once
#include "engine/base/Math.h"

namespace engine {

/// The light of the world and the air in it. Colours are display colours without gamma: on a sunlit top the terms add
/// up to about 1, and it shows the colour it was painted in.
struct Light {
    Vector3 toSun{-0.52f, 0.74f, -0.43f};
    Color sun{0.7714f, 0.6517f, 0.4123f};
    Color sky{0.47f, 0.51f, 0.65f};     // on what faces up
    Color ground{0.60f, 0.51f, 0.49f};  // on what faces down

    /// Land below height 0 pales, at `lowest` by this part.
    Color lowland = Color::Hex(0xDECCCC);
    float lowest = -1.65f, lowlandShare = 0.34f;

    /// The background. Land goes over into it between two distances from what the camera looks at. A camera that is
    /// farther off than the second one sees as much farther.
    Color haze = Color::Hex(0xF1E2C8);
    float hazeStart = 9, hazeEnd = 18;

    static Light& Main();
};

}  // namespace engine
