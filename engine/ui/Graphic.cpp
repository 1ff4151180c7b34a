#include "engine/ui/Graphic.h"

#include <algorithm>

#include "engine/paint/Atlas.h"
#include "engine/time/Clock.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Interface.h"

namespace engine {

void CanvasPart::ShowAnew() { shownAt_ = Clock::Main().RealTimeSinceStart(); }

void CanvasPart::OnEnabled() {
    ShowAnew();
    Transform().partsKnown_ = false;
    MarkTreeChanged();
}
void CanvasPart::OnDisabled() {
    Transform().partsKnown_ = false;
    MarkTreeChanged();
}

const std::vector<CanvasPart*>& CanvasPart::PartsOf(RectTransform& rect) {
    if (std::exchange(rect.partsKnown_, true)) return rect.parts_;
    rect.parts_.clear();
    for (const auto& component : rect.Object().Components())
        if (auto* part = dynamic_cast<CanvasPart*>(component.get()); part && part->IsEnabled())
            rect.parts_.push_back(part);
    std::ranges::stable_partition(rect.parts_, &CanvasPart::ComesFirst);
    return rect.parts_;
}

void CanvasPart::MarkTreeChanged() const {
    if (Canvas* canvas = Transform().FindCanvas()) canvas->MarkTreeChanged();
}
void CanvasPart::MarkMoved() const {
    if (Canvas* canvas = Transform().FindCanvas()) canvas->MarkMoved();
}

Graphic::Graphic(bool takesTouches) : takesTouches_(takesTouches) {}
Graphic::~Graphic() = default;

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
