#include <algorithm>
#include <cmath>

#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

/// The children that take part, in their order.
template <class Visit>
void ForEachChild(const LayoutGroup& group, Visit&& visit) {
    const SceneObject& object = group.Object();
    for (int i = 0; i < object.ChildCount(); ++i) {
        auto* child = object.Child(i)->Get<RectTransform>();
        if (child && group.Places(*child)) visit(*child);
    }
}

}  // namespace

void LayoutGroup::OnEnabled() {
    Enter(Transform());
    Layout::MarkDirty(Transform());
}
void LayoutGroup::OnDisabled() { Leave(Transform()); }

void LayoutGroup::PlaceChild(RectTransform& child, Axis axis, float start, float length) {
    child.SetInset(axis == Axis::Horizontal ? Edge::Left : Edge::Top, start, length);
}

float LayoutGroup::Inside(Axis axis) const {
    return std::max(0.0f, (axis == Axis::Horizontal ? Transform().Width() : Transform().Height()) - Around(axis));
}

// Rows and columns

Extent LinearGroup::Measure(Axis axis, float) const {
    Extent sum, largest;
    int count = 0;
    ForEachChild(*this, [&](RectTransform& child) {
        const Extent extent = Layout::Measure(child, axis);
        sum = {sum.min + extent.min, sum.preferred + extent.preferred};
        largest = {std::max(largest.min, extent.min), std::max(largest.preferred, extent.preferred)};
        ++count;
    });
    const auto all = static_cast<float>(count);
    Extent inside = largest;
    if (axis == along_) inside = even_ ? Extent{largest.min * all, largest.preferred * all} : sum;
    const float around = Around(axis) + (axis == along_ && count > 1 ? gap_.x * (all - 1) : 0);
    return {inside.min + around, inside.preferred + around};
}

void LinearGroup::Arrange(Axis axis) {
    if (axis == along_) {
        ArrangeAlong();
    } else {
        ArrangeAcross(axis);
    }
}

void LinearGroup::ArrangeAlong() const {
    Extent sum;
    float grow = 0, count = 0;
    ForEachChild(*this, [&](RectTransform& child) {
        const Extent extent = Layout::Measure(child, along_);
        sum = {sum.min + extent.min, sum.preferred + extent.preferred};
        grow += Layout::Grow(child);
        ++count;
    });
    if (count == 0) return;

    const float room = Inside(along_) - gap_.x * (count - 1);
    const float free = std::max(0.0f, room - sum.preferred);
    const float missing = std::max(0.0f, sum.preferred - room);
    const float squeeze = sum.preferred > sum.min ? std::min(1.0f, missing / (sum.preferred - sum.min)) : 0;
    float start = Before(along_) + (even_ || grow > 0 ? 0 : free * AlignedShare(along_));
    ForEachChild(*this, [&](RectTransform& child) {
        const Extent extent = Layout::Measure(child, along_);
        const float grown = grow > 0 ? free * Layout::Grow(child) / grow : 0;
        const float own = extent.preferred - squeeze * (extent.preferred - extent.min) + grown;
        const float length = Layout::Limited(child, along_, even_ ? std::max(0.0f, room / count) : own);
        PlaceChild(child, along_, start, length);
        start += length + gap_.x;
    });
}

void LinearGroup::ArrangeAcross(Axis axis) const {
    const float room = Inside(axis);
    ForEachChild(*this, [&](RectTransform& child) {
        const Extent extent = Layout::Measure(child, axis);
        // A length that the template gives is kept.
        const bool fills = stretched_ && !Layout::HasLength(child, axis);
        const float length =
            fills ? Layout::Limited(child, axis, room) : std::max(extent.min, std::min(extent.preferred, room));
        PlaceChild(child, axis, Before(axis) + (room - length) * AlignedShare(axis), length);
    });
}

// Grids

int Grid::ColumnsFor(float width) const {
    if (columns_ > 0) return columns_;
    if (cell_.x <= 0) return 1;
    return std::max(1, static_cast<int>(std::floor((width + gap_.x) / (cell_.x + gap_.x) + 0.001f)));
}

float Grid::CellWidth(float width) const {
    if (cell_.x > 0) return cell_.x;
    const auto columns = static_cast<float>(ColumnsFor(width));
    return std::max(0.0f, (width - gap_.x * (columns - 1)) / columns);
}

Extent Grid::Measure(Axis axis, float width) const {
    int count = 0;
    ForEachChild(*this, [&](RectTransform&) { ++count; });
    const auto length = [](int cells, float cell, float gap) {
        return cells > 0 ? static_cast<float>(cells) * (cell + gap) - gap : 0;
    };
    if (axis == Axis::Horizontal) {
        const int columns = columns_ > 0 ? columns_ : count;
        const float most = length(std::min(columns, count), cell_.x, gap_.x) + Around(axis);
        return {std::min(most, cell_.x + Around(axis)), most};
    }
    const int columns = ColumnsFor(width - Around(Axis::Horizontal));
    const float height = length((count + columns - 1) / columns, cell_.y, gap_.y) + Around(axis);
    return {height, height};
}

void Grid::Arrange(Axis axis) {
    const float inside = Inside(Axis::Horizontal), cell = CellWidth(inside);
    const int columns = ColumnsFor(inside);
    const auto across = static_cast<float>(columns);
    const float free = std::max(0.0f, inside - across * cell - (across - 1) * gap_.x) * AlignedShare(Axis::Horizontal);
    int index = 0;
    ForEachChild(*this, [&](RectTransform& child) {
        const int above = index / columns;
        const auto column = static_cast<float>(index % columns), row = static_cast<float>(above);
        if (axis == Axis::Horizontal) {
            PlaceChild(child, axis, padding_.left + free + column * (cell + gap_.x), cell);
        } else {
            PlaceChild(child, axis, padding_.top + row * (cell_.y + gap_.y), cell_.y);
        }
        ++index;
    });
}

// In templates

const Registered<LayoutGroup> kLayoutGroup{
    "LayoutGroup",
    {{"gap", &LayoutGroup::SetGap}, {"pad", &LayoutGroup::SetPadding}, {"align", &LayoutGroup::SetAlign}}};
const Registered<LinearGroup, LayoutGroup> kLinearGroup{"LinearGroup",
                                                        {{"even", &LinearGroup::SetEven},
                                                         {"stretch", &LinearGroup::SetStretched},
                                                         {"align", [](LinearGroup& group, Spot align) {
                                                              group.SetAlign(align);
                                                              group.SetStretched(false);
                                                          }}}};
const Registered<Row, LinearGroup> kRow{"Row"};
const Registered<Column, LinearGroup> kColumn{"Column"};
const Registered<Grid, LayoutGroup> kGrid{
    "Grid", {{"cell", &Grid::SetCell}, {"columns", &Grid::SetColumns}, {"gaps", &Grid::SetGaps}}};

}  // namespace engine
