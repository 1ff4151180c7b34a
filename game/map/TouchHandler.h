#pragma once
#include <optional>

#include "engine/base/Event.h"
#include "engine/input/Input.h"
#include "engine/scene/Component.h"
#include "game/lib/HexCoord.h"

namespace game {

/// Notes which cells are tapped, for the next run of the input systems.
///
/// Two quick taps at one place are meant for the same cell, whatever the first one has changed there: the map may have
/// moved, a price may have gone, and a sheet may have risen over goods that the second one is to collect.
class TouchHandler final : public engine::Component {
public:
    void OnCreated() override;
    void OnDisabled() override;
    void OnEnabled() override;

private:
    void Touch(const engine::Pointer& tap);
    /// Whether a press goes on with the taps of before.
    bool IsAgain(const engine::Pointer& press) const;

    engine::Subscription taps_;
    // Of the first of the quick taps, and when the last one was.
    std::optional<HexCoord> cell_;
    engine::Vector2 pixel_;
    bool hadGoods_ = false;
    double time_ = 0;
};

}  // namespace game
