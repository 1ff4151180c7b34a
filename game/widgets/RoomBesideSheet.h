#pragma once
#include "engine/base/Math.h"

namespace game {

class UiViewBehaviour;

/// How the main screen and the map share a window with the view that is open. In a wide one a sheet stands beside them:
/// the rail of places stays while all counters have room next to it, and whatever has none hides.
struct RoomBesideSheet {
    /// Of the counters at the upper edge, and of the places to go to at the lower one, in units of the canvas.
    static constexpr float kCountersHeight = 108, kBarHeight = 138;

    /// The screen in units of its canvas; no view leaves all of it.
    RoomBesideSheet(engine::Vector2 screen, const UiViewBehaviour* view);

    bool isWide, hasSheet;
    bool hasRail = false, isRailOnTheRight = false;
    bool hasCounters = true, hasGems = true;
    bool hasGoals = true;  // beside the selected tile, or the column of buttons
    engine::Rect free;     // what sheet and rail leave, in shares of the screen from its lower left corner
    engine::Rect tools;    // where those of the sheet stand in there
};

}  // namespace game
