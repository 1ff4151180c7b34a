/*
 * Places interface rectangles: under a point of the world, or by presets for anchors and pivot.
 * MoveToWorldpos finds the outermost canvas, has FromWorld turn the point into canvas units, and
 * uses the result as anchored position. Without a canvas the rectangle stays where it is.
 */
#include "game/widgets/RectExt.h"

#include <array>
#include <utility>

#include "engine/render/Camera.h"
#include "engine/ui/Canvas.h"

namespace game::RectExt {

using engine::RectTransform;
using engine::Vector2;
using engine::Vector3;

RectTransform* FindTopmostCanvas(const RectTransform& rect) {
    engine::Canvas* canvas = rect.FindCanvas();
    while (canvas && canvas->Above()) canvas = canvas->Above();
    return canvas ? &canvas->Transform() : nullptr;
}

Vector3 FromWorld(const RectTransform& canvas, Vector3 worldPosition) {
    const engine::Camera* camera = engine::Camera::Main();
    // Without a main camera the result is zero, which is the canvas's pivot.
    if (!camera) return {};
    const Vector3 place = camera->WorldToViewport(worldPosition);
    // The viewport runs from 0 to 1. On a canvas of 800 by 600 with its pivot in the middle,
    // (0.75, 0.5) becomes (200, 0).
    const Vector2 position = (Vector2{place.x, place.y} - canvas.Pivot()) * canvas.Size();
    return {position.x, position.y, place.z};
}

void MoveToWorldpos(RectTransform& rect, Vector3 worldPosition) {
    const RectTransform* canvas = FindTopmostCanvas(rect);
    if (!canvas) return;
    const Vector3 place = FromWorld(*canvas, worldPosition);
    rect.SetAnchoredPosition({place.x, place.y});
}

void SetAnchor(RectTransform& rect, AnchorPresets preset, float offsetX, float offsetY) {
    // Lower and upper anchor, looked up by the enum's value, so the rows must keep the order of
    // AnchorPresets. The empty row only holds the place of BottomStretch.
    static constexpr std::pair<Vector2, Vector2> kAnchors[] = {
        {{0, 1}, {0, 1}},
        {{0.5f, 1}, {0.5f, 1}},
        {{1, 1}, {1, 1}},  // at the top
        {{0, 0.5f}, {0, 0.5f}},
        {{0.5f, 0.5f}, {0.5f, 0.5f}},
        {{1, 0.5f}, {1, 0.5f}},  // in the middle
        {{0, 0}, {0, 0}},
        {{0.5f, 0}, {0.5f, 0}},
        {{1, 0}, {1, 0}},  // at the bottom
        {},                // BottomStretch
        {{0, 0}, {0, 1}},
        {{1, 0}, {1, 1}},
        {{0.5f, 0}, {0.5f, 1}},  // from bottom to top
        {{0, 1}, {1, 1}},
        {{0, 0.5f}, {1, 0.5f}},
        {{0, 0}, {1, 0}},  // from left to right
        {{0, 0}, {1, 1}},
    };
    if (preset != AnchorPresets::BottomStretch) {
        const auto [min, max] = kAnchors[static_cast<size_t>(preset)];
        rect.SetAnchors(min, max);
    }
    rect.SetAnchoredPosition({offsetX, offsetY});
}

void SetPivot(RectTransform& rect, PivotPresets preset) {
    const int index = static_cast<int>(preset), column = index % 3, row = index / 3;
    // The presets run in rows of three from the top. MiddleRight is 5, so column 2 and row 1 give
    // (1, 0.5).
    rect.SetPivot({static_cast<float>(column) / 2, 1 - static_cast<float>(row) / 2});
}

}  // namespace game::RectExt
