/*
 * Works out once, in the constructor, what fits beside an open sheet. Shares of the screen become
 * canvas units by multiplying with its width; the rail is taken off first, and the rest is
 * measured against what is left.
 */
#include "game/widgets/RoomBesideSheet.h"

#include "engine/ui/SheetPlace.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

// Widths in units of the canvas.
static constexpr float kRail = 118, kAllCounters = 580, kFewestCounters = 340, kGoals = 350, kBesideGoals = 230;

RoomBesideSheet::RoomBesideSheet(engine::Vector2 screen, const UiViewBehaviour* view) : isWide(screen.x > screen.y) {
    const auto* sheet = view ? view->Object().Get<engine::SheetPlace>() : nullptr;
    hasSheet = sheet != nullptr;
    free = sheet ? sheet->FreePart() : engine::Rect{0, 0, 1, 1};
    if (sheet) tools = sheet->ToolsPart();
    // A tall window keeps the defaults: no rail, everything else shown.
    if (!isWide) return;
    // Where no sheet covers it.
    isRailOnTheRight = engine::SheetPlace::SideOfAll() == engine::SheetPlace::Side::Left;
    // With 0.7 of 1000 units free, 700 exceeds 698 and the rail stays. The 582 left still hold all
    // counters and the goals.
    hasRail = free.width * screen.x > kRail + kAllCounters;
    if (hasRail) {
        free.width -= kRail / screen.x;
        if (!isRailOnTheRight) free.x += kRail / screen.x;
    }
    const float width = free.width * screen.x;
    hasCounters = width > kFewestCounters;
    hasGems = width > kAllCounters;
    hasGoals = width > kGoals + kBesideGoals;
}

}  // namespace game
