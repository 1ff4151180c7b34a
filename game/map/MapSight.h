#pragma once
#include <functional>

#include "engine/base/Event.h"

namespace game {

/// Work on what stands on the map rests while a whole screen covers it. It is made good in the very frame in which the
/// map is seen again, also when the screen closes after the systems have run.
class MapSight {
public:
    explicit MapSight(std::function<void()> makeGood);

    /// Whether nobody sees the map now. One who rests will be told to make it good.
    bool MayRest();

private:
    bool hasRested_ = false;
    engine::Subscription looking_;
};

}  // namespace game
