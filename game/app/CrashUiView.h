#pragma once
#include <string>

#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/View.h"

namespace game {

/// Covers a game that an exception has stopped. Its button starts the game again from the first scene.
class CrashUiView : public engine::View {
public:
    void OnCreated() override;
    void SetText(const std::string& message) { text->SetText(message); }

private:
    engine::Ref<engine::Label> text{this, "text"};
    engine::Ref<engine::Button> ok{this, "ok"};
};

}  // namespace game
