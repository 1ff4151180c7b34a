#pragma once
#include "game/entities/AppStateContext.h"

namespace game {

/// While it stands, a world is being made: what changes is not the player's doing.
class SettingUp {
public:
    explicit SettingUp(AppStateContext& appState) : appState_(appState) { appState_.isGameIsSettingUp(true); }
    ~SettingUp() { appState_.isGameIsSettingUp(false); }
    SettingUp(const SettingUp&) = delete;
    SettingUp& operator=(const SettingUp&) = delete;

private:
    AppStateContext& appState_;
};

}  // namespace game
