#include "game/services/DeveloperMode.h"

#include "engine/storage/Preferences.h"

namespace game {

static bool isOn = false;

void DeveloperMode::TurnOn() {
    isOn = true;
    engine::Preferences::Main().SetInt("DM", 1);
}
bool DeveloperMode::IsOn() { return isOn; }

}  // namespace game
