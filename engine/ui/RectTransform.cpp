#include "engine/ui/RectTransform.h"

#include "engine/base/Guard.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"

namespace engine {

RectTransform* RectTransform::Parent() const {
    const SceneObject* parent = Object().Parent();
    return parent ? parent->Get<RectTransform>() : nullptr;
}

Canvas* RectTransform::FindCanvas() const {
    for (const SceneObject* object = &Object(); object; object = object->Parent()) {
        const auto* rect = object->Get<RectTransform>();
        if (rect && rect->canvas_) return rect->canvas_;
    }
    return nullptr;
}

void RectTransform::SetAnchors(Vector2 min, Vector2 max) {
    const Vector2 position = AnchoredPosition();
    anchorMin_ = min;
    anchorMax_ = max;
    Place(position);
}

void RectTransform::SetPivot(Vector2 pivot) {
    if (pivot == pivot_) return;
    const Vector2 position = AnchoredPosition();
    pivot_ = pivot;
    Place(position);
    PlaceChildren();
}

Vector2 RectTransform::AnchorPoint() const {
    const Vector2 share = anchorMin_ + (anchorMax_ - anchorMin_) * pivot_;
    return Vector2{parentRect_.x, parentRect_.y} + share * Vector2{parentRect_.width, parentRect_.height};
}

Vector2 RectTransform::AnchoredPosition() const {
    const Vector3 position = Object().LocalPosition();
    return Vector2{position.x, position.y} - AnchorPoint();
}

void RectTransform::SetSizeDelta(Vector2 delta) {
    if (delta == sizeDelta_) return;
    sizeDelta_ = delta;
    Place(AnchoredPosition());
}

void RectTransform::SetOffsets(Vector2 min, Vector2 max) {
    sizeDelta_ = max - min;
    Place(min + sizeDelta_ * pivot_);
}

void RectTransform::SetInset(Edge edge, float inset, float length) {
    Vector2 position = AnchoredPosition();
    const bool fromStart = edge == Edge::Left || edge == Edge::Bottom;
    const auto set = [&](float Vector2::*axis) {
        anchorMin_.*axis = anchorMax_.*axis = fromStart ? 0 : 1;
        sizeDelta_.*axis = length;
        position.*axis = fromStart ? inset + length * pivot_.*axis : -inset - length * (1 - pivot_.*axis);
    };
    set(edge == Edge::Left || edge == Edge::Right ? &Vector2::x : &Vector2::y);
    Place(position);
}

std::array<Vector3, 4> RectTransform::WorldCorners() const {
    const Rect rect = LocalRect();
    const Matrix4& matrix = Object().LocalToWorld();
    return {matrix.TransformPoint({rect.x, rect.y, 0}), matrix.TransformPoint({rect.x, rect.Top(), 0}),
            matrix.TransformPoint({rect.Right(), rect.Top(), 0}), matrix.TransformPoint({rect.Right(), rect.y, 0})};
}

void RectTransform::Attach() { Place(AnchoredPosition()); }

void RectTransform::Place(Vector2 anchoredPosition) {
    const RectTransform* parent = Parent();
    parentRect_ = parent ? parent->LocalRect() : Rect{};
    const Vector2 between = (anchorMax_ - anchorMin_) * Vector2{parentRect_.width, parentRect_.height};
    const Vector2 size = between + sizeDelta_;

    const Vector3 before = Object().LocalPosition();
    seenPosition_ = AnchorPoint() + anchoredPosition;
    if (before.x != seenPosition_.x || before.y != seenPosition_.y) {
        Object().SetLocalPosition({seenPosition_.x, seenPosition_.y, before.z});
    }

    if (size == size_) return;
    if (size.x != size_.x) arranged_[0] = false;
    arranged_[1] = false;  // also in a new width: texts have other heights
    size_ = size;
    PlaceChildren();
    if (!Object().IsActive()) return;
    Layout::OnResized(*this);
    const auto& components = Object().Components();
    for (size_t i = 0; i < components.size(); ++i)
        if (auto* listener = dynamic_cast<SizeListener*>(components[i].get()))
            Guarded("OnSizeChanged", [&] { listener->OnSizeChanged(); });
}

void RectTransform::PlaceChildren() {
    for (int i = 0; i < Object().ChildCount(); ++i) {
        auto* child = Object().Child(i)->Get<RectTransform>();
        if (!child) continue;
        child->Attach();
        if (child->fitter_) Layout::MarkDirty(*child);  // it may have been as large as there was room
    }
}

void RectTransform::OnEnabled() {
    Layout::MarkDirty(*this);
    if (Canvas* canvas = FindCanvas()) canvas->MarkTreeChanged();
}

void RectTransform::OnDisabled() {
    Layout::OnGone(*this);
    if (Canvas* canvas = FindCanvas()) canvas->MarkTreeChanged();
}

void RectTransform::OnParentChanged() {
    // When the object kept its local position, it keeps its distance from the anchors; otherwise it stays where it is.
    const Vector3 position = Object().LocalPosition();
    if (Vector2{position.x, position.y} != seenPosition_) {
        const RectTransform* parent = Parent();
        parentRect_ = parent ? parent->LocalRect() : Rect{};
    }
    Attach();
    if (!Object().IsActive()) return;
    Layout::MarkDirty(*this);
    if (Canvas* canvas = FindCanvas()) canvas->MarkTreeChanged();
}

void RectTransform::OnChildrenChanged() {
    if (!Object().IsActive()) return;
    if (arranger_) Layout::MarkDirty(*this);
    if (Canvas* canvas = FindCanvas()) canvas->MarkTreeChanged();
}

}  // namespace engine
