#pragma once
#include <array>
#include <string>

#include "engine/base/Event.h"
#include "game/entities/Systems.h"

namespace game {

class Contexts;

/// A group that stands still while a save is turned into text. It learns of the freeze when that changes, not when it
/// is initialised; its tear-down ends it.
class FreezableFeature : public Feature {
public:
    FreezableFeature(std::string name, Contexts& contexts, bool measures = false)
        : Feature(std::move(name), measures), contexts_(contexts) {}

    void Initialize() override;
    void Execute() override;
    void Cleanup() override;
    void TearDown() override;

private:
    Contexts& contexts_;
    std::array<engine::Subscription, 3> changes_;
    bool frozen_ = false;
};

}  // namespace game
