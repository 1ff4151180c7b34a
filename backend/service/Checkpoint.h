#pragma once
#include <cstdint>
#include <string>

#include "game/entities/GameMetaStateContext.h"

namespace backend {

/// What the backend itself knows of a player's save.
struct SlotFacts {
    std::string Secret;           // seeds follow from it: nobody else can tell them beforehand
    int HighestCheckpointId = 0;  // of all that were issued for the slot
    int64_t ServerTime = 0;       // Unix seconds
};

/// Confirms an uploaded log: all its entries are summed up in the checkpoint, which takes their place in the game. It
/// says what the game itself finds in the log. The same upload gets the same answer.
///
/// The log's own content must be active on this thread (`BalanceTools::Using`).
game::TxCp MakeCheckpoint(game::GameMetaStateContext& log, const SlotFacts& slot);

}  // namespace backend
