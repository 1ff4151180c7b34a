/*
 * Places a sheet along the lower edge of a high window and as a full-height column in a wide one.
 * OnCreated keeps the template's rectangle and has to run before the first Fit, which puts those
 * values back when a column ends. Fit is called again on each frame but lays things out only when
 * the wanted column differs from column_, so a resized window or a new side takes effect by
 * itself. FreePart and ToolsPart answer from the same column_.
 */
#include "engine/ui/SheetPlace.h"

#include <algorithm>

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr float kToolGap = 12;

SheetPlace::Side sideOfAll = SheetPlace::Side::Right;

}  // namespace

void SheetPlace::SetSide(Side side) { sideOfAll = side; }
SheetPlace::Side SheetPlace::SideOfAll() { return sideOfAll; }

void SheetPlace::OnCreated() {
    anchorMin_ = Transform().AnchorMin();
    anchorMax_ = Transform().AnchorMax();
    pivot_ = Transform().Pivot();
    sizeDelta_ = Transform().SizeDelta();
    if (fitter_) fitter_->SetMostHeight(most);
}

Rect SheetPlace::FreePart() const {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas) return {0, 0, 1, 1};
    const Vector2 screen = canvas->Root().Transform().Size();
    const float height = Transform().Height() / screen.y, side = Transform().Width() / screen.x;
    if (!column_) return {0, height, 1, 1 - height};
    // Beside a centred column the strip on its left counts as free: with a quarter of the width
    // taken, it is 0.375 wide.
    if (column_ == Side::Center) return {0, 0, (1 - side) / 2, 1};
    return {column_ == Side::Left ? side : 0, 0, 1 - side, 1};
}

Rect SheetPlace::ToolsPart() const {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas || !tools_ || !tools_->Object().IsActive()) return {};
    const Vector2 screen = canvas->Root().Transform().Size();
    const float scale = tools_->Object().LocalScale().x;
    const float width = (tools_->Width() * scale + kToolGap) / screen.x;
    const float height = (tools_->Height() * scale + kToolGap) / screen.y;
    const Rect free = FreePart();
    return {column_ == Side::Left ? free.x : free.Right() - width, free.y, width, height};
}

void SheetPlace::Fit() {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas) return;
    const Vector2 screen = canvas->Root().Transform().Size();
    const std::optional<Side> column = screen.x > screen.y ? std::optional(sideOfAll) : std::nullopt;
    // Stores the new state and compares the old one in one step. column_ starts empty, so a high
    // window at first keeps what the template set.
    if (column == std::exchange(column_, column)) return;

    if (fitter_) fitter_->Set(false, !column);
    if (header_) header_->SetMost({INFINITY, column ? header : INFINITY});
    const float side = column == Side::Left ? 0 : column == Side::Right ? 1 : 0.5f;
    // Pivot and anchors share one x, so the column lies flush with its edge; anchors from 0 to 1
    // with a size delta of 0 stretch it over the full height.
    Transform().SetPivot(column ? Vector2{side, 0} : pivot_);
    Transform().SetAnchors(column ? Vector2{side, 0} : anchorMin_, column ? Vector2{side, 1} : anchorMax_);
    Transform().SetSizeDelta(column ? Vector2{width, 0} : sizeDelta_);
    Transform().SetAnchoredPosition({});
    if (!tools_) return;
    // Above the sheet's right corner, or beside the foot of the column.
    const float edge = !column ? 1 : column == Side::Left ? 1 : 0;
    tools_->SetPivot({column ? 1 - edge : 1, 0});
    tools_->SetAnchors({edge, column ? 0.0f : 1.0f}, {edge, column ? 0.0f : 1.0f});
    tools_->SetAnchoredPosition({column == Side::Left ? kToolGap : -kToolGap, kToolGap});
}

void SheetPlace::FitTools() {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas || tools_->Width() <= 0) return;
    const float room = FreePart().width * canvas->Root().Transform().Size().x - 2 * kToolGap;
    // With 376 units of room, tools 470 wide get the scale 0.8; tools that fit stay at 1.
    const float scale = std::min(1.0f, room / tools_->Width());
    if (scale != tools_->Object().LocalScale().x) tools_->Object().SetLocalScale({scale, scale, 1});
}

const Registered<SheetPlace> kSheetPlace{"SheetPlace", {{"width", &SheetPlace::width}, {"most", &SheetPlace::most}}};

}  // namespace engine
