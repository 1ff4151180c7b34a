#pragma once
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Covers the map while time away is being worked out, if that takes longer than half a second.
class TimeAwaySign final : public SceneSingleton<TimeAwaySign, engine::View> {
public:
    /// Called now and then in the frame that does the work.
    static void ShowIfItTakesLong(double share);

    void OnFrame() override {
        if (screen_) screen_->SetActive(false);
    }

private:
    engine::Ref<engine::SceneObject> screen_{this, "screen"};
    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::ScrollBar> progress_{this, "progress"};
};

}  // namespace game
