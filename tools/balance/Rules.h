#pragma once
#include <string>
#include <vector>

#include "game/content/BalanceData.h"

namespace balance {

/// Everything in which the data would break the game, each with its table and row. `data` has gone through PostLoad.
std::vector<std::string> FindBreaches(const game::BalanceData& data);

}  // namespace balance
