/*
 * Scrolls a view to a widget and tells how much of a widget can be seen. CenterOnItem and
 * ShowUpperEnd differ only in the place they hand to MoveTo, which compares it with the target's
 * middle in the view's own coordinates and shifts the normalized position. The visibility checks
 * all rest on counting corners in world coordinates.
 */
#include "game/widgets/ScrollViewExt.h"

#include <algorithm>

#include "engine/scene/SceneObject.h"
#include "engine/ui/Registered.h"

namespace game::ScrollViewExt {

using engine::RectTransform;
using engine::Vector2;
using engine::Vector3;

Vector3 GetWidgetWorldPoint(const RectTransform& rect) {
    const Vector2 middle = rect.LocalRect().Center();
    return rect.Object().LocalToWorld().TransformPoint({middle.x, middle.y, 0});
}

Vector3 GetWorldPointInWidget(const RectTransform& rect, Vector3 worldPoint) {
    return rect.Object().LocalToWorld().Inverse().TransformPoint(worldPoint);
}

/// Scrolls until the target's middle is there in the view, or as near as the content allows.
static void MoveTo(Vector2 place, engine::ScrollView& view, const RectTransform& target, float tweenTime) {
    const RectTransform& window = view.Transform();
    const Vector3 item = GetWorldPointInWidget(window, GetWidgetWorldPoint(target));
    // How far the content has to travel, in units of the view.
    const Vector2 way = place - Vector2{item.x, item.y};
    // The part of the content that does not fit; a normalized position from 0 to 1 covers just
    // this length.
    const Vector2 hidden = view.Content()->Size() - window.Size();

    Vector2 position = view.NormalizedPosition();
    if (view.ScrollsHorizontally() && hidden.x > 0) position.x -= way.x / hidden.x;
    // Scrolling towards 0 lifts the content, hence the minus. With 600 units hidden, a target that
    // must rise by 150 lowers the position by 0.25. The test for hidden parts also keeps the
    // division from zero.
    if (view.ScrollsVertically() && hidden.y > 0) position.y -= way.y / hidden.y;
    // A free view may rest beyond its ends, so its position is not clamped.
    if (!view.IsFree()) position = {engine::Clamp01(position.x), engine::Clamp01(position.y)};

    // Also needed before a jump, since an older tween would pull the view away again.
    engine::Tween::Kill(&view);
    if (tweenTime <= 0) return view.SetNormalizedPosition(position);
    engine::Tween::To(&view, &engine::ScrollView::NormalizedPosition, &engine::ScrollView::SetNormalizedPosition,
                      position, tweenTime);
}

void CenterOnItem(engine::ScrollView& view, const RectTransform& target, float tweenTime) {
    // Sizes and places are read next, so pending layout changes must be applied first.
    engine::Layout::RebuildDirty();
    MoveTo(view.Transform().LocalRect().Center(), view, target, tweenTime);
}

void ShowUpperEnd(engine::ScrollView& view, const RectTransform& target, float tweenTime) {
    engine::Layout::RebuildDirty();
    const engine::Rect window = view.Transform().LocalRect();
    // MoveTo places middles, so the target's middle goes half its height below the upper edge.
    MoveTo({window.Center().x, window.Top() - target.Height() / 2}, view, target, tweenTime);
}

int CountCornersVisibleFrom(const RectTransform& rect, const RectTransform& clip) {
    const auto bounds = clip.WorldCorners();
    // Two opposite corners span the window, which holds only for a clip that is not rotated.
    const Vector3 low = bounds[0], high = bounds[2];
    const engine::Rect window{low.x, low.y, high.x - low.x, high.y - low.y};
    const auto corners = rect.WorldCorners();
    return static_cast<int>(std::ranges::count_if(corners, [&](Vector3 corner) {
        return window.Contains({corner.x, corner.y});
    }));
}

bool IsFullyVisibleFrom(const RectTransform& rect, const RectTransform& clip) {
    return CountCornersVisibleFrom(rect, clip) == 4;
}

bool IsChildFullyVisible(const engine::ScrollView& view, const RectTransform& child) {
    return IsFullyVisibleFrom(child, view.Transform());
}

}  // namespace game::ScrollViewExt

namespace game {

void ForceScrollViewPosition::OnEnabled() {
    view_->SetVerticalPosition(targetPosition);
    // The place is read when the call fires, so a targetPosition changed in the meantime counts.
    CallLater(0.1f, [this] { view_->SetVerticalPosition(targetPosition); });
}

const engine::Registered<ForceScrollViewPosition> kForceScrollViewPosition{
    "ForceScrollViewPosition", {{"position", &ForceScrollViewPosition::targetPosition}}};

}  // namespace game
