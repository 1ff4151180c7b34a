#pragma once
#include "engine/ui/View.h"

namespace game {

/// A button that waits for the end of the tutorial.
class DisabledDuringTutButton : public engine::View {
public:
    /// Those who override it call this one first.
    void OnStarted() override;

protected:
    bool TutorialFinished = false;

    /// Brings the button up to date; called when the tutorial has ended.
    virtual void DoUpdate() = 0;

private:
    void Look();

    engine::Subscription quests_;
};

}  // namespace game
