#pragma once
#include <functional>

#include "engine/base/Event.h"
#include "engine/ui/Entrance.h"

namespace game {

/// Work on what stands on the map rests while a whole screen covers it, or something else hides it. It is made good in
/// the very frame in which it is seen again, also when the screen closes after the systems have run.
class MapSight {
public:
    explicit MapSight(std::function<void()> makeGood, bool (*isHidden)() = engine::Entrance::IsScreenCovered);

    /// Whether nobody sees it now. One who rests will be told to make it good.
    bool MayRest();

private:
    bool (*isHidden_)();
    bool hasRested_ = false;
    engine::Subscription looking_;
};

}  // namespace game
