#pragma once
#include "engine/ui/Canvas.h"

namespace engine {

/// What holds at one place of a canvas's tree, while the canvas goes through it.
class CanvasWalk {
public:
    explicit CanvasWalk(Canvas& canvas) : canvas_(canvas) {}

    /// The part is painted or can be touched here.
    void Add(CanvasPart& part, Graphic* graphic);
    // What holds from here on down.
    void Enter(const CanvasGroup& group);
    void Enter(const Mask& mask);
    /// What comes next stands on the box.
    void StandOn(const Box& box) { ground_ = &box; }

    /// Goes through the object and everything below it that this canvas draws.
    void Visit(SceneObject& object);
    /// Takes over what an object above the canvas says for everything below it.
    void VisitAbove(RectTransform& rect);
    /// What comes next is cut off by nothing above it.
    void LeaveMasks() { clip_ = -1; }

private:
    Canvas& canvas_;
    int group_ = -1, clip_ = -1;
    const Box* ground_ = nullptr;
};

}  // namespace engine
