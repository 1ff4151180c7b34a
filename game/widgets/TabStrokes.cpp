#include "game/widgets/TabStrokes.h"

#include <algorithm>

#include "engine/input/Gestures.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/EventSystem.h"

namespace game {

void TabStrokes::OnCreated() {
    auto* flicks = Object().Add<engine::FlickGesture>();
    flicks->direction = engine::FlickGesture::Direction::Horizontal;
    Keep(flicks->flicked.Subscribe([this](engine::Vector2 stroke) { Turn(stroke.x < 0 ? 1 : -1); }));
}

/// Nothing happens at either end.
void TabStrokes::Turn(int way) {
    const auto open = std::ranges::find_if(tabs_, [](const auto& tab) { return tab->IsOn(); });
    if (open == tabs_.end() || (way < 0 ? open == tabs_.begin() : open + 1 == tabs_.end())) return;
    engine::Toggle& tab = *open[way];
    if (engine::EventSystem::Main().CanBeTouched(tab.Object())) tab.SetOn(true);
}

}  // namespace game
