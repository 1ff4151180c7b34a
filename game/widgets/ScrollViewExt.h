#pragma once
#include "engine/tween/Tween.h"
#include "engine/ui/Bars.h"
#include "engine/ui/ScrollView.h"

namespace game {

/// Helpers for scroll views, and for telling what can be seen in them.
namespace ScrollViewExt {

/// The middle of the rectangle in the world.
engine::Vector3 GetWidgetWorldPoint(const engine::RectTransform& rect);
engine::Vector3 GetWorldPointInWidget(const engine::RectTransform& rect, engine::Vector3 worldPoint);

/// Scrolls until the target is in the middle, or as near as the content allows. An axis with nothing to scroll stays.
void CenterOnItem(engine::ScrollView& view, const engine::RectTransform& target, float tweenTime);
/// The same with the upper edge of the target at that of the view.
void ShowUpperEnd(engine::ScrollView& view, const engine::RectTransform& target, float tweenTime);

/// How many corners of the rectangle lie in the other one. Its right and its upper edge do not belong to it, so what is
/// as large as the other rectangle is never fully visible.
int CountCornersVisibleFrom(const engine::RectTransform& rect, const engine::RectTransform& clip);
bool IsFullyVisibleFrom(const engine::RectTransform& rect, const engine::RectTransform& clip);
bool IsChildFullyVisible(const engine::ScrollView& view, const engine::RectTransform& child);

}  // namespace ScrollViewExt

/// Keeps a scroll view at a place each time it is enabled, also once its content has been laid out.
class ForceScrollViewPosition final : public engine::View {
public:
    float targetPosition = 1;  // the top
    void OnEnabled() override;

private:
    engine::Ref<engine::ScrollView> view_{this};
};

namespace TweenExtensions {

/// Fills a bar up to the end value, which is kept between 0 and 1.
inline engine::Tween DOSize(engine::ScrollBar* bar, float endValue, float duration) {
    return engine::Tween::To(bar, &engine::ScrollBar::Size, &engine::ScrollBar::SetSize, engine::Clamp01(endValue),
                             duration);
}

}  // namespace TweenExtensions
}  // namespace game
