#pragma once
#include <memory>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"

namespace game {

/// The game's own balance data is in force while this lives.
class GameContent {
    static std::shared_ptr<const BalanceData> Read() {
        static const auto content = [] {
            const BalanceTools::Using before(BalanceTools::Share());
            if (!GameData::LoadSpecificBalanceDataVersion(25)) throw std::runtime_error("no balance data");
            return BalanceTools::Share();
        }();
        return content;
    }
    const BalanceTools::Using content_{Read()};
};

}  // namespace game
