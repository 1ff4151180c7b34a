#pragma once
#include <string>
#include <string_view>

#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// One short line under the counters that goes by itself. Several follow one another.
class Toast final : public SceneSingleton<Toast, engine::View> {
public:
    /// What is told before the interface stands waits until the player can see it. The sprite stands before the text.
    static void Show(std::string text, std::string_view sprite = "check");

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
