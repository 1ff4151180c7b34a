#pragma once
#include <vector>

#include "engine/ui/Graphic.h"

namespace engine {

/// What a part of the interface looked like before it was switched off, so that it can be seen going. Nothing in it
/// lives. It is gone when the screen changes its size.
class AfterImage final : public Graphic {
public:
    /// In the part's place, behind all that stands beside it. None for a part that is not on a canvas.
    static AfterImage* Of(RectTransform& part);

private:
    void Paint(Painter& painter, Vector2 size) override;

    std::vector<PaintVertex> picture_;
};

}  // namespace engine
