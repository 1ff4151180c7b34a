#include "engine/ui/Graphic.h"

#include "engine/paint/Atlas.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Interface.h"

namespace engine {

void CanvasPart::OnEnabled() { MarkTreeChanged(); }
void CanvasPart::OnDisabled() { MarkTreeChanged(); }

void CanvasPart::MarkTreeChanged() const {
    if (Canvas* canvas = Transform().FindCanvas()) canvas->MarkTreeChanged();
}
void CanvasPart::MarkMoved() const {
    if (Canvas* canvas = Transform().FindCanvas()) canvas->MarkMoved();
}

void Graphic::SetTint(Color tint) {
    if (tint == tint_) return;
    tint_ = tint;
    Repaint();
}

void Graphic::Repaint() {
    if (std::exchange(stale_, true) || !IsActiveAndEnabled()) return;
    MarkMoved();
}

void Graphic::OnEnabled() {
    stale_ = true;
    CanvasPart::OnEnabled();
}

void Graphic::PaintIfStale(float pixelsPerUnit) {
    if (!std::exchange(stale_, false)) return;
    vertices_.clear();
    Painter painter(vertices_, Interface::Atlas(), pixelsPerUnit);
    Paint(painter, Transform().Size());
    Interface::CountPainted();
}

void Graphic::Join(CanvasWalk& walk) { walk.Add(*this, this); }

}  // namespace engine
