#pragma once
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "game/lib/ResourceList.h"

namespace game {

/// How much of a list of resources the player has. Nothing wanted is all there.
class GlobalResourceTargetProgressSliderView final : public engine::View {
public:
    void SetData(const ResourceList& target);

    void OnEnabled() override;
    void OnDisabled() override { stocks_ = {}; }

private:
    void Show();

    engine::Ref<engine::ScrollBar> bar_{this};
    engine::Ref<engine::Label> amounts_{this, "amounts", engine::kOptional};  // of the first resource: "140 / 250"
    ResourceList target_;
    engine::Subscription stocks_;
};

}  // namespace game
