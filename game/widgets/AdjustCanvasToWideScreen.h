#pragma once
#include <optional>

#include "engine/device/Window.h"
#include "engine/ui/Canvas.h"

namespace game {

/// Scales its canvas for the shape of the window: a high one shows 720 units from side to side, a wide one 720 from
/// bottom to top.
class AdjustCanvasToWideScreen final : public engine::View {
public:
    void OnEnabled() override { OnFrame(); }
    void OnFrame() override;

private:
    engine::Ref<engine::Canvas> canvas_{this};
    std::optional<engine::Orientation> orientation_;
};

}  // namespace game
