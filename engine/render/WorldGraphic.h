#pragma once
#include <cstdint>

#include "engine/paint/PaintBatch.h"
#include "engine/scene/Component.h"

namespace engine {

class Camera;

/// Something flat in the world, drawn over all graphics with a lower sorting order and over the farther ones with the
/// same. Up to order 0 it is part of the world, hidden by what stands before it; above that it is a sign, which nothing
/// hides.
class WorldGraphic : public Component {
public:
    int SortingOrder() const { return sortingOrder_; }
    void SetSortingOrder(int order) { sortingOrder_ = order; }
    /// Of two at the same distance, the one that appeared later lies over the other and has the greater number.
    int64_t Number() const { return number_; }

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    /// Once before each frame that may be drawn.
    virtual void AddTo(PaintBatch& batch, const Camera& camera) = 0;

private:
    friend class WorldGraphics;
    int sortingOrder_ = 0;
    int64_t number_ = 0;
};

}  // namespace engine
