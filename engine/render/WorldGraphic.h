#pragma once
#include "engine/paint/PaintBatch.h"
#include "engine/scene/Component.h"

namespace engine {

class Camera;

/// Something flat in the world: hidden by what stands before it, and drawn over all graphics with a lower sorting order
/// and over the farther ones with the same.
class WorldGraphic : public Component {
public:
    int SortingOrder() const { return sortingOrder_; }
    void SetSortingOrder(int order) { sortingOrder_ = order; }

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    virtual void AddTo(PaintBatch& batch, const Camera& camera) = 0;

private:
    friend class WorldGraphics;
    int sortingOrder_ = 0;
};

}  // namespace engine
