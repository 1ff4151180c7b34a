#pragma once
#include <filesystem>

#include "game/content/BalanceData.h"

namespace balance {

/// The balance data from the designers' tables and from what the map files say of themselves.
game::BalanceData ReadTables(const std::filesystem::path& tables, const std::filesystem::path& maps);

}  // namespace balance
