#pragma once
#include <vector>

#include "engine/render/WorldGraphic.h"

namespace engine {

/// Lies in the xy plane of its object. It is painted when it is first drawn, and again only after a change.
class PaintedGraphic : public WorldGraphic {
protected:
    /// `pixelsPerUnit` says how finely pictures and letters are drawn.
    explicit PaintedGraphic(float pixelsPerUnit) : pixelsPerUnit_(pixelsPerUnit) {}

    /// Before it is next drawn.
    void Repaint() { atlasGeneration_ = -1; }
    virtual void Paint(Painter& painter) = 0;
    /// How clearly it is seen; 0 leaves it out, and unpainted.
    virtual float AlphaFor(const Camera&) const { return 1; }

    void AddTo(PaintBatch& batch, const Camera& camera) override;
    /// What it covers of its plane, in the units that it is painted in.
    const Rect& Bounds();
    /// The object's plane.
    virtual PaintPlace Place(const Camera& camera) const;

private:
    void PaintIfChanged();

    const float pixelsPerUnit_;
    std::vector<PaintVertex> vertices_;
    Rect bounds_;
    int atlasGeneration_ = -1;
};

}  // namespace engine
