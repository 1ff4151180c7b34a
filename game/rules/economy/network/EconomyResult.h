#pragma once
#include <optional>
#include <vector>

#include "game/entities/GameComponents.h"
#include "game/lib/OrderedMap.h"
#include "game/rules/economy/network/EconomyNetwork.h"

namespace game {

class Contexts;

/// What one solve says: where goods flow, and which rounds the carts drive for it. It keeps its memory from one solve
/// to the next.
class EconomyResult {
public:
    EconomyNetwork WithoutBacklog;  // what is made anew each second; empty for time away
    EconomyNetwork WithBacklog;     // and what leaves the stocks besides
    /// By home, the building's place in WithBacklog: the rounds of its carts, each by the cart's spawn id. Without a
    /// schedule the carts keep the rounds that they have.
    std::optional<OrderedMap<int, std::vector<ResourceCollectorJobList>>> CollectorSchedule;
    bool Success = false;

    void Clear();

    /// Makes the result the game's: what the screens show, and where the carts drive next. Answers false and changes
    /// nothing after a solve that failed, or when a building has changed since. Main thread; stands with the carts.
    bool ApplyToSimulation(Contexts& contexts) const;
};

}  // namespace game
