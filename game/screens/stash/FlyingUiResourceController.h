#pragma once
#include <optional>

#include "engine/ui/Picture.h"
#include "engine/ui/RectTransform.h"
#include "game/lib/Enums.h"
#include "game/lib/ObjectPoolGo.h"

namespace game {

/// What the player collects flies from there to the counter of the main screen, as ten small icons.
class FlyingUiResourceController final : public engine::View {
public:
    /// None where no scene has it.
    static FlyingUiResourceController* Find();

    /// To the counter of its category; what has none does not fly.
    void FlyResources(ResourceType type, const engine::RectTransform& source);
    void FlyGems(const engine::RectTransform& source);

    void OnCreated() override;

private:
    void MakeThemFly(std::string_view sprite, const engine::RectTransform& source, const engine::SceneObject& target);

    engine::Ref<engine::SceneObject> icon_{this, "icon"};
    std::optional<ObjectPoolGo> resourceImagePool_;
};

}  // namespace game
