#pragma once
#include "engine/base/Math.h"
#include "engine/paint/Atlas.h"
#include "engine/paint/PaintBatch.h"

namespace engine {

/// What is far from the place that the camera looks at pales.
struct Haze {
    Vector3 focus;
    Color color;
    float start = 0, end = 0;  // distances; without an end there is none
};

/// Draws batches with the atlas that they were painted for: one draw call each. Needs a graphics context.
class PaintPass {
public:
    explicit PaintPass(Atlas& atlas) : atlas_(atlas) {}
    PaintPass(const PaintPass&) = delete;
    PaintPass& operator=(const PaintPass&) = delete;
    ~PaintPass();

    /// `toClip` leads from the units of the batch to the picture.
    void Draw(const PaintBatch& batch, const Matrix4& toClip, const Haze& haze = {});

private:
    void Make();
    void SendIndices(size_t quads);

    Atlas& atlas_;
    unsigned layout_ = 0, vertices_ = 0, indices_ = 0;
    size_t indexedQuads_ = 0;
};

}  // namespace engine
