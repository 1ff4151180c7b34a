#pragma once
#include <vector>

#include "engine/base/Event.h"

namespace game {

class Contexts;

/// Tells what the player wins, buys and uses.
namespace TransactionEvents {

void Listen(Contexts& contexts, std::vector<engine::Subscription>& listening);

}  // namespace TransactionEvents
}  // namespace game
