#pragma once
#include "game/widgets/MyButton.h"

namespace game {

/// Asks before it acts: the first click covers it with the part called "confirm", the second one counts. Whoever
/// listens to its clicks hears only those that count. Unanswered, the question goes after a while.
class MyConfirmButton final : public MyButton {
public:
    /// Every click counts.
    bool DisableConfirmation = false;

    /// Takes the question back.
    void ResetConfirm();

    engine::Event<>& Clicked() override { return confirmed_; }
    void OnCreated() override;
    void OnEnabled() override;

private:
    void Press();
    engine::Routine FadeOutLater();

    engine::Ref<engine::SceneObject> overlay_{this, "confirm"};
    engine::Event<> confirmed_;
    engine::RoutineId fadeOut_;
};

}  // namespace game
