#pragma once
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"
#include "engine/ui/PointerEvents.h"

namespace engine {

/// Shows a part of the child called "content", which is dragged, thrown and moved with the wheel. The normalised
/// position runs from 0 at the left and the bottom to 1 at the right and the top. It can be taken hold of anywhere,
/// also where its content is empty.
class ScrollView final : public CanvasPart,
                         public Arranger,
                         public DragListener,
                         public WheelListener,
                         public SizeListener {
public:
    RectTransform* Content() const { return content_; }

    Vector2 NormalizedPosition() const;
    void SetNormalizedPosition(Vector2 position);
    float VerticalPosition() const { return NormalizedPosition().y; }
    void SetVerticalPosition(float position) { SetNormalizedPosition({NormalizedPosition().x, position}); }

    bool ScrollsHorizontally() const { return horizontal_; }
    bool ScrollsVertically() const { return vertical_; }
    void SetHorizontal(bool scrolls) { horizontal_ = scrolls; }
    void SetVertical(bool scrolls) { vertical_ = scrolls; }
    /// A free view can be moved to anywhere; others return to their content.
    bool IsFree() const { return free_; }
    void SetFree(bool free) { free_ = free; }
    void SetInertia(bool inertia) { inertia_ = inertia; }
    /// Lets children of the content rest that are outside. They keep their places.
    void SetSwitchesOff(bool switches) { switchesOff_ = switches; }
    /// Ends a throw.
    void Stop() { velocity_ = {}; }

    Extent Measure(Axis axis, float width) const override;
    void Arrange(Axis axis) override;
    bool Places(const RectTransform& child) const override { return &child == content_.Get(); }

    bool TakesTouches() const override { return true; }
    void OnEnabled() override;
    void OnDisabled() override;
    void OnLateFrame() override;
    void OnSizeChanged() override { stale_ = true; }
    bool TakesDrag(Vector2 way) const override;
    void OnDragBegin(const PointerEvent& event) override;
    void OnDrag(const PointerEvent& event) override;
    void OnDragEnd(const PointerEvent& event) override;
    bool OnWheel(Vector2 notches) override;

private:
    void Join(CanvasWalk& walk) override;
    Vector2 HiddenSize() const;
    /// How far the content is beyond its end.
    Vector2 Overshoot() const;
    void MoveBy(Vector2 way);
    void Settle(float seconds);
    void SwitchRows();

    Ref<RectTransform> content_{this, "content"};
    Vector2 velocity_, seenPosition_, seenSize_;
    bool horizontal_ = false, vertical_ = true, free_ = false, inertia_ = true, switchesOff_ = false;
    bool dragged_ = false, stale_ = true;
};

}  // namespace engine
