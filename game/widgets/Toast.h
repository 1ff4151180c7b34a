#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Shows what Notices tells: one short line under the counters that goes by itself. Several follow one another.
class Toast final : public SceneSingleton<Toast, engine::View> {
public:
    void OnCreated() override;
    void OnFrame() override;

private:
    engine::Routine ShowNext();

    engine::Ref<engine::SceneObject> pill{this, "pill"};
    engine::Ref<engine::Picture> icon{this, "pill/icon"};
    engine::Ref<engine::Label> text{this, "pill/text"};
    bool isShowing_ = false;
};

}  // namespace game
