#include "engine/ui/SheetPlace.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

SheetPlace::Side sideOfAll = SheetPlace::Side::Right;

}  // namespace

void SheetPlace::SetSide(Side side) { sideOfAll = side; }

void SheetPlace::OnCreated() {
    anchorMin_ = Transform().AnchorMin();
    anchorMax_ = Transform().AnchorMax();
    pivot_ = Transform().Pivot();
    sizeDelta_ = Transform().SizeDelta();
    if (fitter_) fitter_->SetMostHeight(most);
}

void SheetPlace::Fit() {
    const Canvas* canvas = Transform().FindCanvas();
    if (!canvas) return;
    const Vector2 screen = canvas->Root().Transform().Size();
    const std::optional<Side> column = screen.x > screen.y ? std::optional(sideOfAll) : std::nullopt;
    if (column == std::exchange(column_, column)) return;

    if (fitter_) fitter_->Set(false, !column);
    const float side = column == Side::Left ? 0 : column == Side::Right ? 1 : 0.5f;
    Transform().SetPivot(column ? Vector2{side, 0} : pivot_);
    Transform().SetAnchors(column ? Vector2{side, 0} : anchorMin_, column ? Vector2{side, 1} : anchorMax_);
    Transform().SetSizeDelta(column ? Vector2{width, 0} : sizeDelta_);
    Transform().SetAnchoredPosition({});
}

const Registered<SheetPlace> kSheetPlace{"SheetPlace", {{"width", &SheetPlace::width}, {"most", &SheetPlace::most}}};

}  // namespace engine
