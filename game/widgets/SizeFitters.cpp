#include "game/widgets/SizeFitters.h"

#include "engine/ui/Registered.h"
#include "game/widgets/RectExt.h"

namespace game {

void SizeFitter::OnCreated() {
    if (!ele_) Object().Add<engine::LayoutElement>(), ele_.Take(Object());
}

float SizeFitter::CanvasSize() const {
    const engine::RectTransform* canvas = RectExt::FindTopmostCanvas(Transform());
    return canvas ? Along(canvas->Size()) : 0;
}

float SizeFitter::SizeOf(const engine::RectTransform& rect) const {
    const engine::Canvas* canvas = Transform().FindCanvas();
    return Along(canvas ? canvas->Root().PixelAdjustedSize(rect) : rect.Size());
}

void SizeFitter::Prefer(float length) {
    if (axis_ == engine::Axis::Horizontal) {
        ele_->SetPreferredWidth(length);
    } else {
        ele_->SetPreferredHeight(length);
    }
}

void SizeFitter::Limit(float length) {
    engine::Vector2 most = ele_->Most();
    (axis_ == engine::Axis::Horizontal ? most.x : most.y) = length;
    ele_->SetMost(most);
}

void GetPreferredSizeFromChild::OnLateFrame() {
    const float child = SizeOf(*source_), canvas = CanvasSize();
    if (child == lastChildSize_ && canvas == lastCanvasSize_) return;
    Prefer(child);
    lastChildSize_ = child;
    lastCanvasSize_ = canvas;
}

const engine::Registered<SizeFitterMax> kSizeFitterMax{"SizeFitterMax", {{"share", &SizeFitterMax::maxPercentSize}}};
const engine::Registered<SizeFitterMaxHorz, SizeFitterMax> kSizeFitterMaxHorz{"SizeFitterMaxHorz"};
const engine::Registered<SizeFitterMaxVert, SizeFitterMax> kSizeFitterMaxVert{"SizeFitterMaxVert"};
const engine::Registered<GetPreferredWidthFromChild> kPreferredWidth{"GetPreferredWidthFromChild"};
const engine::Registered<GetPreferredHeightFromChild> kPreferredHeight{"GetPreferredHeightFromChild"};

}  // namespace game
