#pragma once
#include <vector>

#include "game/entities/GameComponents.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;
class EconomyNetwork;

/// How carts carry the flows that the solver found.
namespace ResourceCollectorSchedule {

/// More than any cart has loaded.
inline constexpr double UnloadAmount = -1e306;

/// By home, the building's place in the network: the rounds of its carts, each by the cart's spawn id.
using Rounds = OrderedMap<int, std::vector<ResourceCollectorJobList>>;

/// All flows of the network with backlog. Asks the path cache of the contexts. Throws when links of a flow are missing:
/// then carts keep the rounds that they have.
Rounds CreateScheduleFromResult(Contexts& contexts, const EconomyNetwork& network);

}  // namespace ResourceCollectorSchedule
}  // namespace game
