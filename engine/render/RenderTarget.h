#pragma once
#include "engine/base/Math.h"
#include "engine/device/Image.h"

namespace engine {

/// A picture to draw into, with a depth buffer, and with several samples a pixel until it is resolved.
class RenderTarget {
public:
    RenderTarget() = default;
    RenderTarget(const RenderTarget&) = delete;
    RenderTarget& operator=(const RenderTarget&) = delete;
    ~RenderTarget() { Free(); }

    /// Makes it anew when something differs; the graphics driver may allow fewer samples.
    void Prepare(int width, int height, int samples);
    /// Empties it and makes it what is drawn into.
    void Begin(Color background);
    /// Joins the samples of each pixel; what is drawn from here on has one.
    void Resolve();
    void CopyToWindow() const;
    /// Takes the other one's picture, enlarged or made smaller to fill this one.
    void Take(const RenderTarget& other);
    Image Read() const;

private:
    void Free();

    int width_ = 0, height_ = 0, samples_ = -1;
    unsigned sampledBuffer_ = 0, sampledColor_ = 0, depth_ = 0;
    unsigned buffer_ = 0, color_ = 0;
};

}  // namespace engine
