#pragma once
#include <string>

#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Covers a game that an exception has stopped. Its button starts the game again from the first scene. Where no save
/// can be read, that would help nobody: the player chooses what to play instead.
class CrashUiView final : public UiViewBehaviour, public ShowsMessage {
public:
    void OnCreated() override;
    bool OnBackButtonPressed() override { return false; }
    void SetText(const std::string& message) override;

private:
    Ref<Label> text{this, "text"};
    Ref<Button> ok{this, "ok"}, backup{this, "backup"}, newGame{this, "newGame"};
};

}  // namespace game
