#pragma once
#include "engine/ui/Canvas.h"

namespace engine {

/// What holds at one place of a canvas's tree, while the canvas goes through it.
class CanvasWalk {
public:
    explicit CanvasWalk(Canvas& canvas) : canvas_(canvas) {}

    /// The part is painted or can be touched here.
    void Add(CanvasPart& part, Graphic* graphic);
    /// What the object's group and mask say holds from here on down.
    void Enter(const SceneObject& object);
    /// What comes next stands on the box.
    void StandOn(const Box& box) { ground_ = &box; }

private:
    Canvas& canvas_;
    int group_ = -1, clip_ = -1;
    const Box* ground_ = nullptr;
};

}  // namespace engine
