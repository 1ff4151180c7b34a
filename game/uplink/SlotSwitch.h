#pragma once
#include <functional>
#include <memory>
#include <string>

#include "game/uplink/Background.h"

namespace game {

class Contexts;

/// Puts another of the player's saves in the place of the running game. When anything is wrong, the running game goes
/// on, in the slot that it had.
class SlotSwitch {
public:
    /// `then` hears what went wrong; nothing when the other game runs.
    using Then = std::function<void(const std::string& problem)>;

    /// Takes the place of a switch that runs.
    void Start(Contexts& contexts, const std::string& password, const Then& then);

private:
    std::string own_;  // the running game's password, while another one is fetched
    int last_ = 0;
    Background background_;
    std::shared_ptr<bool> alive_ = std::make_shared<bool>();
};

}  // namespace game
