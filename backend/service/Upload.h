#pragma once
#include <optional>
#include <string>

#include "backend/service/Checkpoint.h"
#include "backend/service/Slots.h"
#include "game/content/BalanceTools.h"

namespace backend {

/// A save that a game sends, read as a game would. The content that it was played with is active on this thread for as
/// long.
class Upload {
public:
    /// Throws for what no game could load.
    explicit Upload(const std::string& save);

    /// Whether the log can be one that a game has written.
    bool IsLogSound() const { return isLogSound_; }
    game::TxCp MakeCheckpoint(const SlotFacts& facts) { return backend::MakeCheckpoint(log_, facts); }
    /// Writes down what the save says of itself.
    void Describe(Slot& slot);

private:
    game::GameMetaStateContext log_;
    int appVersion_ = 0;
    engine::DateTimeOffset creditedUpTo_;
    bool isLogSound_ = false;
    std::optional<game::BalanceTools::Using> content_;
};

}  // namespace backend
