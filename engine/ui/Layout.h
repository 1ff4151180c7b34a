#pragma once
#include <cmath>
#include <string_view>

#include "engine/ui/RectTransform.h"
#include "engine/ui/Values.h"
#include "engine/ui/View.h"

namespace engine {

/// Something on an object that knows how much room it needs: a group, a text, a picture.
class LayoutItem {
public:
    /// The object's width is known when the vertical extent is asked for.
    virtual Extent Measure(Axis axis, float width) const = 0;

protected:
    ~LayoutItem() = default;
    void Enter(RectTransform& rect) { rect.item_ = this; }
    void Leave(RectTransform& rect) {
        if (rect.item_ == this) rect.item_ = nullptr;
    }
};

/// Something that also places children of its object.
class Arranger : public LayoutItem {
public:
    /// Horizontally first, then vertically, and only while something has changed.
    virtual void Arrange(Axis axis) = 0;
    /// Whether the child is among those that it places.
    virtual bool Places(const RectTransform& child) const;

protected:
    ~Arranger() = default;
    void Enter(RectTransform& rect);
    void Leave(RectTransform& rect);
};

/// When groups and fitters decide: once a frame before anything is painted, for what is dirty and nothing else.
class Layout {
public:
    /// The room that this object needs may have changed.
    static void MarkDirty(RectTransform& rect);
    /// Lays the rectangle out at once, with all below it.
    static void RebuildNow(RectTransform& rect);
    static void RebuildDirty();

    /// What the object needs: its layout element's word goes before that of its content. What says nothing needs
    /// nothing.
    static Extent Measure(RectTransform& rect, Axis axis);
    static float PreferredWidth(RectTransform& rect) { return Measure(rect, Axis::Horizontal).preferred; }
    static float PreferredHeight(RectTransform& rect) { return Measure(rect, Axis::Vertical).preferred; }

    /// Its share of the room that is left over in its group.
    static float Grow(const RectTransform& rect);
    /// Whether its layout element names a length.
    static bool HasLength(const RectTransform& rect, Axis axis);

    /// What is left of a length that its layout element limits.
    static float Limited(const RectTransform& rect, Axis axis, float length);

    /// How many rectangles have been arranged since the start.
    static int ArrangedCount();

    /// Whether a group or a list gives the object its place.
    static bool IsArranged(const RectTransform& rect) { return ArrangerAbove(rect) != nullptr; }

    // The rectangle tells these.
    static void OnResized(RectTransform& rect);
    static void OnGone(RectTransform& rect);

private:
    static RectTransform* ArrangerAbove(const RectTransform& rect);
    static void Arrange(RectTransform& rect, Axis axis);
};

/// What an object asks of the group that it stands in. -1 leaves a length to the content; a preferred length is kept
/// also where there is too little room.
class LayoutElement final : public View {
public:
    Vector2 Preferred() const { return preferred_; }
    void SetPreferred(Vector2 size) { Change(preferred_, size); }
    float PreferredWidth() const { return preferred_.x; }
    void SetPreferredWidth(float width) { SetPreferred({width, preferred_.y}); }
    float PreferredHeight() const { return preferred_.y; }
    void SetPreferredHeight(float height) { SetPreferred({preferred_.x, height}); }
    Vector2 Min() const { return min_; }
    void SetMin(Vector2 size) { Change(min_, size); }
    /// However much its content needs or its group offers.
    Vector2 Most() const { return most_; }
    void SetMost(Vector2 size) { Change(most_, size); }
    /// The share of the room that is left over along the group.
    float Grow() const { return grow_; }
    void SetGrow(float share) { Change(grow_, share); }
    /// The group passes the object over.
    bool IsIgnored() const { return ignored_; }
    void SetIgnored(bool ignored) { Change(ignored_, ignored); }

    void OnEnabled() override;
    void OnDisabled() override;

private:
    template <class Value>
    void Change(Value& member, const Value& value) {
        if (member == value) return;
        member = value;
        if (IsActiveAndEnabled()) Layout::MarkDirty(Transform());
    }

    Vector2 preferred_{-1, -1}, min_{-1, -1}, most_{INFINITY, INFINITY};
    float grow_ = 0;
    bool ignored_ = false;
};

/// Gives its object the size that the content needs, as far as the screen has room: a list in it scrolls then. The
/// content of a list may be of any length.
class ContentFitter : public View {
public:
    void Set(bool width, bool height);
    /// The share of the screen's height that the object may take.
    void SetMostHeight(float share);
    bool Fits(Axis axis) const { return axis == Axis::Horizontal ? width_ : height_; }
    /// At once, for one axis alone.
    void Fit(Axis axis);

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    /// The width to take where the content needs this much.
    virtual float WidthFor(float content) { return content; }

private:
    float RoomOnScreen(Axis axis) const;

    bool width_ = true, height_ = true;
    float mostHeight_ = 1;
};

/// Arranges the children of its object.
class LayoutGroup : public View, public Arranger {
public:
    Edges Padding() const { return padding_; }
    void SetPadding(Edges padding) { Change(padding_, padding); }
    float Gap() const { return gap_.x; }
    void SetGap(float gap) { Change(gap_, {gap, gap}); }
    /// Where the children stand when there is more room than they need.
    void SetAlign(Spot align) { Change(align_, align); }

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    LayoutGroup() = default;
    LayoutGroup(Spot align) : align_(align) {}

    template <class Value>
    void Change(Value& member, const std::type_identity_t<Value>& value) {
        if (member == value) return;
        member = value;
        if (IsActiveAndEnabled()) Layout::MarkDirty(Transform());
    }

    /// `start` counts from the left or the top.
    static void PlaceChild(RectTransform& child, Axis axis, float start, float length);
    float Inside(Axis axis) const;
    float Before(Axis axis) const { return axis == Axis::Horizontal ? padding_.left : padding_.top; }
    float Around(Axis axis) const {
        return axis == Axis::Horizontal ? padding_.left + padding_.right : padding_.top + padding_.bottom;
    }
    /// How much of the free room comes before the children.
    float AlignedShare(Axis axis) const { return axis == Axis::Horizontal ? align_.share.x : 1 - align_.share.y; }

    Edges padding_;
    Vector2 gap_;
    Spot align_;
};

/// Children one after another, along one axis. They get the room that they prefer; what is missing is taken from all of
/// them, and what is left over goes to those that grow. Across, a column stretches its children and a row centres them,
/// unless said otherwise.
class LinearGroup : public LayoutGroup {
public:
    /// All children get the same room.
    void SetEven(bool even) { Change(even_, even); }
    /// Whether the children fill the group across.
    void SetStretched(bool stretched) { Change(stretched_, stretched); }

    Extent Measure(Axis axis, float width) const override;

protected:
    LinearGroup(Axis along, Spot align, bool stretched) : LayoutGroup(align), along_(along), stretched_(stretched) {}

    void Arrange(Axis axis) override;

private:
    void ArrangeAlong() const;
    void ArrangeAcross(Axis axis) const;

    Axis along_;
    bool even_ = false, stretched_;
};

class Row final : public LinearGroup {
public:
    Row() : LinearGroup(Axis::Horizontal, {{0, 0.5f}}, false) {}
};

class Column final : public LinearGroup {
public:
    Column() : LinearGroup(Axis::Vertical, {{0, 1}}, true) {}
};

/// Children in cells of one size, row after row from the top left.
class Grid final : public LayoutGroup {
public:
    Grid() : LayoutGroup(Spot{{0, 1}}) {}
    /// A width of 0 shares the room between the columns.
    void SetCell(Vector2 size) { Change(cell_, size); }
    /// 0 takes as many as there is room for.
    void SetColumns(int columns) { Change(columns_, columns); }
    void SetGaps(Vector2 gaps) { Change(gap_, gaps); }

    Extent Measure(Axis axis, float width) const override;

    void Arrange(Axis axis) override;

private:
    int ColumnsFor(float width) const;
    float CellWidth(float width) const;

    Vector2 cell_{0, 100};
    int columns_ = 0;
};

}  // namespace engine
