#pragma once
#include "engine/ui/Layout.h"
#include "engine/ui/Selectable.h"

namespace engine {

/// A track with a piece of some size at some place. As a progress bar the size is what is done, and the piece starts at
/// the left. The child called "fill" is the piece; it is never shorter than it is high, unless it is nothing at all.
class ScrollBar final : public View, public SizeListener {
public:
    float Size() const { return size_; }
    void SetSize(float share);
    /// Where the piece stands between the two ends.
    float Value() const { return value_; }
    void SetValue(float share);
    void SetVertical(bool vertical);

    void OnEnabled() override { Fit(); }
    void OnSizeChanged() override { Fit(); }

private:
    void Fit();

    Ref<RectTransform> fill_{this, "fill"};
    float size_ = 0, value_ = 0;
    bool vertical_ = false;
};

/// A value that is dragged between two ends. The child called "fill" reaches from the left to the value, the one called
/// "knob" stands there; both may be missing.
class Slider final : public Selectable, public DragListener, public SizeListener {
public:
    float Value() const { return value_; }
    /// Tells only a real change.
    void SetValue(float value);
    float Min() const { return min_; }
    float Max() const { return max_; }
    void SetRange(float min, float max);
    void SetWhole(bool whole);
    Event<float>& Changed() { return changed_; }

    void OnEnabled() override;
    void OnSizeChanged() override { Fit(); }
    void OnPointerDown(const PointerEvent& event) override;
    void OnDrag(const PointerEvent& event) override;

private:
    void Follow(const PointerEvent& event);
    void Fit();

    Ref<RectTransform> fill_{this, "fill", kOptional}, knob_{this, "knob", kOptional};
    Event<float> changed_;
    float value_ = 0, min_ = 0, max_ = 1;
    bool whole_ = false;
};

}  // namespace engine
