#pragma once
#include "engine/scene/Component.h"
#include "game/lib/Enums.h"

namespace game {

/// Shows its object exactly while the interface is in one of these modes.
class UiModeObserver final : public engine::Component {
public:
    GameUiMode_Mode ActiveInMode = GameUiMode_Mode::Normal;

    void OnStarted() override;
    void OnEnabled() override;

private:
    void ApplyMode();
    bool isStarted_ = false;
};

}  // namespace game
