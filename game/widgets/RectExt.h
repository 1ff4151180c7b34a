#pragma once
#include "engine/base/Math.h"
#include "engine/ui/RectTransform.h"

namespace game {

enum class AnchorPresets {
    TopLeft,
    TopCenter,
    TopRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    BottomLeft,
    BottonCenter,
    BottomRight,
    BottomStretch,
    VertStretchLeft,
    VertStretchRight,
    VertStretchCenter,
    HorStretchTop,
    HorStretchMiddle,
    HorStretchBottom,
    StretchAll,
};
enum class PivotPresets {
    TopLeft,
    TopCenter,
    TopRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    BottomLeft,
    BottomCenter,
    BottomRight,
};

/// Helpers for rectangles of the interface.
namespace RectExt {

/// The rectangle of the outermost canvas at or above; none when there is no canvas.
engine::RectTransform* FindTopmostCanvas(const engine::RectTransform& rect);

/// Where the main camera shows a place of the world, counted from the canvas's pivot; z is the distance from the
/// camera.
engine::Vector3 FromWorld(const engine::RectTransform& canvas, engine::Vector3 worldPosition);
void MoveToWorldpos(engine::RectTransform& rect, engine::Vector3 worldPosition);

/// Leaves the anchors alone for BottomStretch.
void SetAnchor(engine::RectTransform& rect, AnchorPresets preset, float offsetX = 0, float offsetY = 0);
void SetPivot(engine::RectTransform& rect, PivotPresets preset);

}  // namespace RectExt
}  // namespace game
