#pragma once
#include <vector>

#include "engine/ui/Toggle.h"

namespace game {

/// While one of its toggles is on, only the panels of those that are on are shown; with none on, all are. The toggles
/// called "toggles" are known from the start.
class DisableOtherIfOneToggleActive final : public engine::View {
public:
    /// How many parents above a toggle its panel is.
    int disableParentDistance = 0;

    void Add(engine::Toggle& toggle);

    void OnCreated() override;
    void OnEnabled() override;

private:
    void ShowPanels();

    engine::RefList<engine::Toggle> first_{this, "toggles", engine::kOptional};
    std::vector<engine::Handle<engine::Toggle>> toggles_;
};

}  // namespace game
