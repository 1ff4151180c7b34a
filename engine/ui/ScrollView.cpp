#include "engine/ui/ScrollView.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr float kWheelStep = 90;      // units a notch
constexpr float kSlowdown = 0.135f;   // of a throw's speed, what is left after a second
constexpr float kSlowest = 8;         // units a second
constexpr float kReturnTime = 0.08f;  // in which the way back to an end shrinks to its third
constexpr float kLeastHeight = 140;   // that other things leave to a list
constexpr float kStretch = 0.55f;     // how far the content follows beyond its end

float ShareLeft(float seconds, float time) { return std::exp(-seconds / time); }

}  // namespace

void ScrollView::Join(CanvasWalk& walk) { walk.Add(*this, nullptr); }

void ScrollView::OnEnabled() {
    CanvasPart::OnEnabled();
    velocity_ = {};
    dragged_ = false;
    stale_ = true;
    Enter(Transform());
}
void ScrollView::OnDisabled() {
    Leave(Transform());
    CanvasPart::OnDisabled();
}

Extent ScrollView::Measure(Axis axis, float) const {
    const float all = Layout::Measure(*content_, axis).preferred;
    return {axis == Axis::Vertical ? std::min(all, kLeastHeight) : 0, all};
}

void ScrollView::Arrange(Axis axis) {
    auto* fitter = content_->Object().Get<ContentFitter>();
    if (!fitter) return;
    if (axis == Axis::Horizontal || free_ || !fitter->Fits(axis)) return fitter->Fit(axis);
    // The content fills the view, and lists inside it give way before it grows longer.
    content_->SetHeight(std::max(Layout::Measure(*content_, axis).min, Transform().Height()));
}

Vector2 ScrollView::HiddenSize() const { return content_->Size() - Transform().Size(); }

Vector2 ScrollView::NormalizedPosition() const {
    // How far the lower left corner of the content lies outside, as a share of all that is hidden.
    const Rect view = Transform().LocalRect(), rect = content_->LocalRect();
    const Vector3 place = content_->Object().LocalPosition();
    const Vector2 corner{view.x - place.x - rect.x, view.y - place.y - rect.y}, hidden = HiddenSize();
    return {hidden.x > 0 ? corner.x / hidden.x : 0, hidden.y > 0 ? corner.y / hidden.y : 1};
}

void ScrollView::SetNormalizedPosition(Vector2 position) {
    const Vector2 hidden = HiddenSize(), now = NormalizedPosition();
    velocity_ = {};
    MoveBy({hidden.x > 0 ? (now.x - position.x) * hidden.x : 0, hidden.y > 0 ? (now.y - position.y) * hidden.y : 0});
}

Vector2 ScrollView::Overshoot() const {
    if (free_) return {};
    const Rect view = Transform().LocalRect(), rect = content_->LocalRect();
    const Vector3 place = content_->Object().LocalPosition();
    const float left = place.x + rect.x - view.x, right = left + rect.width - view.width;
    const float bottom = place.y + rect.y - view.y, top = bottom + rect.height - view.height;
    // Content that is smaller than the view stands at the left and the top.
    const float x = rect.width <= view.width ? left : std::max(left, 0.0f) + std::min(right, 0.0f);
    const float y = rect.height <= view.height ? top : std::max(bottom, 0.0f) + std::min(top, 0.0f);
    return {horizontal_ ? x : 0, vertical_ ? y : 0};
}

void ScrollView::MoveBy(Vector2 way) {
    if (way == Vector2{}) return;
    content_->SetAnchoredPosition(content_->AnchoredPosition() + way);
    stale_ = true;
}

bool ScrollView::TakesDrag(Vector2 way) const {
    if (free_ || !content_) return true;
    const Vector2 hidden = HiddenSize();
    return std::abs(way.x) > std::abs(way.y) ? horizontal_ && hidden.x > 0.5f : vertical_ && hidden.y > 0.5f;
}

void ScrollView::OnDragBegin(const PointerEvent&) {
    dragged_ = true;
    velocity_ = {};
}

void ScrollView::OnDrag(const PointerEvent& event) {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas || !content_) return;
    const auto now = canvas->PixelToLocal(Object(), event.position);
    const auto before = canvas->PixelToLocal(Object(), event.position - event.moved);
    if (!now || !before) return;
    Vector2 way = *now - *before;
    const Vector2 over = Overshoot();
    way.x *= !horizontal_ ? 0 : over.x * way.x > 0 ? kStretch : 1;
    way.y *= !vertical_ ? 0 : over.y * way.y > 0 ? kStretch : 1;
    MoveBy(way);
    const float seconds = std::max(Clock::Main().UnscaledDelta(), 0.001f);
    velocity_ = Lerp(velocity_, way / seconds, 0.4f);
}

void ScrollView::OnDragEnd(const PointerEvent&) {
    dragged_ = false;
    if (!inertia_) velocity_ = {};
}

bool ScrollView::OnWheel(Vector2 notches) {
    if (!content_) return false;
    const Vector2 way{horizontal_ ? -(vertical_ ? notches.x : notches.x + notches.y) * kWheelStep : 0,
                      vertical_ ? -notches.y * kWheelStep : 0};
    const Vector2 before = content_->AnchoredPosition();
    velocity_ = {};
    MoveBy(way);
    MoveBy(Vector2{} - Overshoot());
    return content_->AnchoredPosition() != before;
}

void ScrollView::OnLateFrame() {
    if (!content_) return;
    if (!dragged_) Settle(Clock::Main().UnscaledDelta());
    const Vector2 position = content_->AnchoredPosition(), size = content_->Size();
    if (!std::exchange(stale_, false) && position == seenPosition_ && size == seenSize_) return;
    seenPosition_ = position;
    seenSize_ = size;
    if (switchesOff_) SwitchRows();
}

void ScrollView::Settle(float seconds) {
    const Vector2 over = Overshoot();
    if (over != Vector2{}) {
        velocity_ = {};
        // A jump of the layout is followed at once, the way back after a drag takes its time.
        const bool isClose = std::abs(over.x) < 0.5f && std::abs(over.y) < 0.5f;
        MoveBy(over * (isClose ? -1 : ShareLeft(seconds, kReturnTime) - 1));
        return;
    }
    if (velocity_ == Vector2{}) return;
    MoveBy(velocity_ * seconds);
    velocity_ = velocity_ * std::pow(kSlowdown, seconds);
    if (velocity_.Length() < kSlowest) velocity_ = {};
}

void ScrollView::SwitchRows() {
    const Rect view = Transform().LocalRect();
    const Vector3 offset = content_->Object().LocalPosition();
    SceneObject& content = content_->Object();
    for (int i = 0; i < content.ChildCount(); ++i) {
        auto* row = content.Child(i)->Get<RectTransform>();
        if (!row || !row->Object().IsActiveSelf()) continue;
        const Rect rect = row->LocalRect();
        const Vector3 place = offset + row->Object().LocalPosition();
        const bool isSeen = place.x + rect.x < view.Right() && place.x + rect.Right() > view.x &&
                            place.y + rect.y < view.Top() && place.y + rect.Top() > view.y;
        if (isSeen == row->Object().IsResting()) row->Object().Rest(!isSeen);
    }
}

const Registered<ScrollView> kScrollView{"ScrollView",
                                         {{"horizontal", &ScrollView::SetHorizontal},
                                          {"vertical", &ScrollView::SetVertical},
                                          {"free", &ScrollView::SetFree},
                                          {"inertia", &ScrollView::SetInertia},
                                          {"switchesOff", &ScrollView::SetSwitchesOff}}};

}  // namespace engine
