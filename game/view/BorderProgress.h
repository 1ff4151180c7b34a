#pragma once
#include "engine/render/LineRenderer.h"
#include "engine/ui/View.h"

namespace game {

/// A line that runs around a cell as far as something has come.
class BorderProgress final : public engine::View {
public:
    /// Jumps there the first time and glides from then on.
    void SetPercent(float share);

private:
    float Shown() const { return shown_; }
    void Show(float share);

    engine::Ref<engine::LineRenderer> line_{this};
    float shown_ = 0;
};

}  // namespace game
