#include "engine/ui/Layout.h"

#include <cmath>
#include <utility>

#include "engine/scene/SceneObject.h"
#include "engine/ui/Canvas.h"

namespace engine {
namespace {

/// A layout that changes sizes for ever is cut off here and goes on in the next frame.
constexpr int kMostPasses = 8;
/// Stays free around what is kept inside the screen.
constexpr float kScreenEdge = 12;

std::vector<RectTransform*> queue, current;
bool arranging = false;
int arrangedCount = 0;

size_t Index(Axis axis) { return axis == Axis::Horizontal ? 0 : 1; }
float Along(Axis axis, Vector2 size) { return axis == Axis::Horizontal ? size.x : size.y; }

}  // namespace

bool Arranger::Places(const RectTransform& child) const {
    return child.Object().IsActiveSelf() && !(child.element_ && child.element_->IsIgnored());
}
void Arranger::Enter(RectTransform& rect) {
    rect.arranger_ = this;
    LayoutItem::Enter(rect);
}
void Arranger::Leave(RectTransform& rect) {
    if (rect.arranger_ == this) rect.arranger_ = nullptr;
    LayoutItem::Leave(rect);
}

RectTransform* Layout::ArrangerAbove(const RectTransform& rect) {
    RectTransform* parent = rect.Parent();
    return parent && parent->arranger_ && parent->arranger_->Places(rect) ? parent : nullptr;
}

void Layout::MarkDirty(RectTransform& rect) {
    if (!rect.Object().IsActive()) return;  // it will be dirty when it comes back
    RectTransform* top = &rect;
    for (;;) {
        top->measured_ = top->arranged_ = {};
        RectTransform* above = ArrangerAbove(*top);
        if (!above) break;
        top = above;
    }
    if (!std::exchange(top->queued_, true)) queue.push_back(top);
}

void Layout::OnResized(RectTransform& rect) {
    if (!arranging) {
        if (rect.arranger_) MarkDirty(rect);
    } else if (rect.arranger_ && !ArrangerAbove(rect) && !std::exchange(rect.queued_, true)) {
        queue.push_back(&rect);
    }
}

void Layout::OnGone(RectTransform& rect) {
    if (std::exchange(rect.queued_, false)) {
        std::ranges::replace(queue, &rect, nullptr);
        std::ranges::replace(current, &rect, nullptr);
    }
    RectTransform* parent = rect.Parent();
    if (parent && parent->arranger_ && !rect.Object().IsResting()) MarkDirty(*parent);
}

void Layout::RebuildDirty() {
    for (int pass = 0; pass < kMostPasses && !queue.empty(); ++pass) {
        std::swap(queue, current);
        for (size_t i = 0; i < current.size(); ++i) {
            if (!current[i]) continue;
            current[i]->queued_ = false;
            RebuildNow(*current[i]);
        }
        current.clear();
    }
}

void Layout::RebuildNow(RectTransform& rect) {
    const bool outer = std::exchange(arranging, true);
    Arrange(rect, Axis::Horizontal);
    Arrange(rect, Axis::Vertical);
    arranging = outer;
}

void Layout::Arrange(RectTransform& rect, Axis axis) {
    if (rect.fitter_ && !ArrangerAbove(rect)) rect.fitter_->Fit(axis);
    if (std::exchange(rect.arranged_[Index(axis)], true)) return;
    ++arrangedCount;
    if (!rect.arranger_) return;
    rect.arranger_->Arrange(axis);
    for (int i = 0; i < rect.Object().ChildCount(); ++i) {
        auto* child = rect.Object().Child(i)->Get<RectTransform>();
        if (child && child->Object().IsActive() && rect.arranger_->Places(*child)) Arrange(*child, axis);
    }
}

Extent Layout::Measure(RectTransform& rect, Axis axis) {
    const size_t index = Index(axis);
    // What is switched off while it keeps its place is as large as it was.
    if (rect.Object().IsResting()) return rect.extent_[index];
    if (rect.measured_[index] && (axis == Axis::Horizontal || rect.measuredWidth_ == rect.Width())) {
        return rect.extent_[index];
    }
    Extent extent = rect.item_ ? rect.item_->Measure(axis, rect.Width()) : Extent{};
    if (const LayoutElement* element = rect.element_) {
        const float preferred = Along(axis, element->Preferred()), min = Along(axis, element->Min());
        if (preferred >= 0) extent = {preferred, preferred};
        if (min >= 0) extent = {min, std::max(extent.preferred, min)};
        extent = {Limited(rect, axis, extent.min), Limited(rect, axis, extent.preferred)};
    }
    rect.measured_[index] = true;
    if (axis == Axis::Vertical) rect.measuredWidth_ = rect.Width();
    return rect.extent_[index] = extent;
}

float Layout::Grow(const RectTransform& rect) { return rect.element_ ? rect.element_->Grow() : 0; }

bool Layout::HasLength(const RectTransform& rect, Axis axis) {
    return rect.element_ && Along(axis, rect.element_->Preferred()) >= 0;
}

float Layout::Limited(const RectTransform& rect, Axis axis, float length) {
    return rect.element_ ? std::min(length, Along(axis, rect.element_->Most())) : length;
}

int Layout::ArrangedCount() { return arrangedCount; }

// Beside a rectangle

void LayoutElement::OnEnabled() {
    Transform().element_ = this;
    Layout::MarkDirty(Transform());
}
void LayoutElement::OnDisabled() {
    Layout::MarkDirty(Transform());
    Transform().element_ = nullptr;
}

void ContentFitter::Set(bool width, bool height) {
    width_ = width;
    height_ = height;
    if (IsActiveAndEnabled()) Layout::MarkDirty(Transform());
}
void ContentFitter::SetMostHeight(float share) {
    if (share == std::exchange(mostHeight_, share)) return;
    if (IsActiveAndEnabled()) Layout::MarkDirty(Transform());
}

float ContentFitter::RoomOnScreen(Axis axis) const {
    const Canvas* canvas = Layout::IsArranged(Transform()) ? nullptr : Transform().FindCanvas();
    if (!canvas || canvas->WhereIsIt() != Canvas::Space::Screen) return INFINITY;
    const Vector2 screen = canvas->Root().Transform().Size();
    const float room = Along(axis, screen) - 2 * kScreenEdge;
    return axis == Axis::Vertical ? std::min(room, screen.y * mostHeight_) : room;
}

void ContentFitter::Fit(Axis axis) {
    if (!Fits(axis)) return;
    const float length = std::min(Layout::Measure(Transform(), axis).preferred, RoomOnScreen(axis));
    if (axis == Axis::Horizontal) {
        Transform().SetWidth(WidthFor(length));
    } else {
        Transform().SetHeight(length);
    }
}
void ContentFitter::OnEnabled() {
    Transform().fitter_ = this;
    Layout::MarkDirty(Transform());
}
void ContentFitter::OnDisabled() { Transform().fitter_ = nullptr; }

}  // namespace engine
