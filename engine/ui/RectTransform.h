#pragma once
#include <array>
#include <vector>

#include "engine/base/Math.h"
#include "engine/scene/Component.h"

namespace engine {

class Arranger;
class Canvas;
class CanvasPart;
class ContentFitter;
class LayoutElement;
class LayoutItem;

enum class Axis { Horizontal, Vertical };
enum class Edge { Left, Top, Right, Bottom };

/// Room along one axis, in units of the canvas.
struct Extent {
    float min = 0, preferred = 0;
};

/// Who stands beside a rectangle and wants to hear that its size has changed.
class SizeListener {
public:
    virtual void OnSizeChanged() = 0;

protected:
    ~SizeListener() = default;
};

/// The rectangle of an interface object inside its parent's. The anchors are two points of the parent's rectangle, in
/// shares of it (0, 0 is its lower left corner); the rectangle keeps its distance from them when the parent changes.
/// The size is right at every moment, except for what groups and fitters decide at the next layout.
class RectTransform final : public Component {
public:
    Vector2 AnchorMin() const { return anchorMin_; }
    Vector2 AnchorMax() const { return anchorMax_; }
    /// Moves the rectangle, which keeps its anchored position and its size delta.
    void SetAnchors(Vector2 min, Vector2 max);
    /// The point that the position names, in shares of the own size. Scale and rotation go around it.
    Vector2 Pivot() const { return pivot_; }
    /// The anchored position stays, so the rectangle moves.
    void SetPivot(Vector2 pivot);

    /// From the anchors to the pivot.
    Vector2 AnchoredPosition() const;
    void SetAnchoredPosition(Vector2 position) { Place(position); }
    /// How much larger the rectangle is than the one between its anchors.
    Vector2 SizeDelta() const { return sizeDelta_; }
    void SetSizeDelta(Vector2 delta);
    /// From the lower anchor to the lower left corner, and from the upper anchor to the upper right one.
    void SetOffsets(Vector2 min, Vector2 max);
    /// Fixes one axis: this far inside an edge of the parent, and this long.
    void SetInset(Edge edge, float inset, float length);

    Vector2 Size() const { return size_; }
    float Width() const { return size_.x; }
    float Height() const { return size_.y; }
    /// Changes the size delta, and leaves the anchors.
    void SetSize(Vector2 size) { SetSizeDelta(sizeDelta_ + size - size_); }
    void SetWidth(float width) { SetSize({width, size_.y}); }
    void SetHeight(float height) { SetSize({size_.x, height}); }

    /// In the object's own space, where the pivot is the origin.
    Rect LocalRect() const { return {-pivot_.x * size_.x, -pivot_.y * size_.y, size_.x, size_.y}; }
    /// Lower left, upper left, upper right, lower right. On a canvas over the screen these are pixels.
    std::array<Vector3, 4> WorldCorners() const;

    /// Of the parent object; none when that has no rectangle.
    RectTransform* Parent() const;
    /// The nearest canvas at or above this object.
    Canvas* FindCanvas() const;

    /// Reads the parent's rectangle. For trees that are built before they are active: until then they hear nothing.
    void Attach();

    void OnCreated() override { Attach(); }
    void OnEnabled() override;
    void OnDisabled() override;
    void OnParentChanged() override;
    void OnChildrenChanged() override;

private:
    Vector2 AnchorPoint() const;
    /// Stands in the parent's rectangle as it is now, at that distance from the anchors.
    void Place(Vector2 anchoredPosition);
    void PlaceChildren();

    Vector2 anchorMin_{0.5f, 0.5f}, anchorMax_{0.5f, 0.5f}, pivot_{0.5f, 0.5f};
    Vector2 sizeDelta_{100, 100}, size_{100, 100};
    Rect parentRect_;       // from which the own place was last made
    Vector2 seenPosition_;  // the object's local position at that time

    // What stands beside the rectangle; they enter themselves while they are enabled.
    friend class Canvas;
    friend class CanvasPart;
    friend class CanvasWalk;
    std::vector<CanvasPart*> parts_;  // found by the canvas when it comes here
    bool partsKnown_ = false;
    friend class ContentFitter;
    friend class LayoutElement;
    friend class LayoutItem;
    friend class Arranger;
    Canvas* canvas_ = nullptr;
    ContentFitter* fitter_ = nullptr;
    LayoutElement* element_ = nullptr;
    Arranger* arranger_ = nullptr;
    LayoutItem* item_ = nullptr;

    // What the layout remembers of the object.
    friend class Layout;
    std::array<Extent, 2> extent_;
    std::array<bool, 2> measured_{}, arranged_{};
    float measuredWidth_ = -1;  // for which the height was measured
    bool queued_ = false;
};

}  // namespace engine
