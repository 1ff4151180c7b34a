#include "game/rules/economy/network/EconomyResult.h"

namespace game {

void EconomyResult::Clear() {
    WithoutBacklog.Clear();
    WithBacklog.Clear();
    CollectorSchedule.reset();
    Success = false;
}

}  // namespace game
