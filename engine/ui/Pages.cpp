#include "engine/ui/Pages.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {

void Pages::OnCreated() {
    const SceneObject* above = Object().Parent();
    for (int i = 0; above && i < above->ChildCount() && tabs_.empty(); ++i) {
        if (!above->Child(i)->Get<ToggleGroup>()) continue;
        above->Child(i)->ForEachInChildren<Toggle>([this](Toggle& tab) { tabs_.emplace_back(&tab); }, true);
    }
    int first = 0;
    for (size_t i = 0; i < tabs_.size(); ++i) {
        const int page = static_cast<int>(i);
        if (tabs_[i]->IsOn()) first = page;
        Listen(tabs_[i]->Changed(), [this, page](bool isOn) {
            if (isOn) SwitchTo(page);
        });
    }
    Show(first);
}

void Pages::Show(int page) {
    const auto tab = static_cast<size_t>(page);
    if (tab < tabs_.size() && tabs_[tab]) {
        tabs_[tab]->SetOn(true);
        // A row that is hidden switches none of them off.
        for (const auto& other : tabs_)
            if (other && other != tabs_[tab]) other->SetOnSilently(false);
    }
    SwitchTo(page);
}

void Pages::SwitchTo(int page) {
    if (page == std::exchange(open_, page)) return;
    for (int i = 0; i < Object().ChildCount(); ++i) {
        SceneObject& one = *Object().Child(i);
        auto* group = one.Get<CanvasGroup>();
        if (!group) group = one.Add<CanvasGroup>();
        group->SetAlpha(i == page ? 1 : 0);
        group->SetBlocksTouches(i == page);
    }
    shown_.Raise(page);
}

Extent Pages::Measure(Axis axis, float) const {
    Extent largest;
    for (int i = 0; i < Object().ChildCount(); ++i) {
        auto* page = Object().Child(i)->Get<RectTransform>();
        if (!page || !Places(*page)) continue;
        const Extent extent = Layout::Measure(*page, axis);
        largest = {std::max(largest.min, extent.min), std::max(largest.preferred, extent.preferred)};
    }
    return {largest.min + Around(axis), largest.preferred + Around(axis)};
}

void Pages::Arrange(Axis axis) {
    for (int i = 0; i < Object().ChildCount(); ++i) {
        auto* page = Object().Child(i)->Get<RectTransform>();
        if (page && Places(*page)) PlaceChild(*page, axis, Before(axis), Inside(axis));
    }
}

const Registered<Pages, LayoutGroup> kPages{"Pages"};

}  // namespace engine
