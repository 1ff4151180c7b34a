#pragma once
#include <cstdint>

namespace engine {

/// The pace of a change. Each family has three forms, in this order; Flash reaches the end, falls back to the start and
/// returns to the end.
enum class Ease : uint8_t {
    Linear,
    Flash,
    InQuad,
    OutQuad,
    InOutQuad,
    InCubic,
    OutCubic,
    InOutCubic,
    InQuint,
    OutQuint,
    InOutQuint,
    InCirc,
    OutCirc,
    InOutCirc,
    InBack,
    OutBack,
    InOutBack,
    InElastic,
    OutElastic,
    InOutElastic,
    InBounce,
    OutBounce,
    InOutBounce,
};

/// How much of the change is done after the share `t` of its time: 0 at 0 and 1 at 1, outside that range in between
/// for Back and Elastic.
float Evaluate(Ease ease, float t);

}  // namespace engine
