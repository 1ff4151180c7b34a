#pragma once
#include <string>

#include "engine/time/Routine.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Covers a game that an exception has stopped. Its button starts the game again from the first scene. Where that helps
/// nobody, since no save can be read or the newest one breaks each time, the player may choose what to play instead.
class CrashUiView final : public UiViewBehaviour, public ShowsMessage {
public:
    void OnCreated() override;
    bool OnBackButtonPressed() override { return false; }
    void OnPreShow() override;
    void SetText(const std::string& message) override { text_->SetText(message); }

private:
    /// None begins a new game.
    engine::Routine Play(std::string save);

    Ref<Label> text_{this, "text"};
    Ref<Button> ok_{this, "ok"}, backup_{this, "backup"}, newGame_{this, "newGame"};
    bool isAllDamaged_ = false;
};

}  // namespace game
