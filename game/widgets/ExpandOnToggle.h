#pragma once
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Toggle.h"

namespace game {

/// A section that unfolds while its toggle is on. "section" grows from nothing to the height of the "content" in it;
/// what stands in "also" is only there together with it.
class ExpandOnToggle final : public engine::View {
public:
    float tweenTime = 0.3f;

    void OnCreated() override;
    void OnEnabled() override;

private:
    void Show(bool shown);
    engine::Routine Expand();
    void Collapse();

    engine::Ref<engine::Toggle> toggle_{this, "toggle"};
    engine::Ref<engine::LayoutElement> section_{this, "section"};
    engine::Ref<engine::RectTransform> content_{this, "section/content"};
    engine::Ref<engine::CanvasGroup> group_{this, "section/content"};
    engine::Ref<engine::SceneObject> also_{this, "also", engine::kOptional};
};

}  // namespace game
