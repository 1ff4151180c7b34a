#pragma once
#include <array>
#include <functional>

#include "engine/ui/Selectable.h"

namespace game {

/// A button for a reward that other games give for watching a film. Here it is given at once; the button can be pressed
/// while rewards are available, none is on its way, and its owner allows it.
class AdButtonView final : public engine::View {
public:
    /// None allows it always.
    std::function<bool()> ShouldButtonBeUsableDelegate;
    engine::Event<> OnClick;

    void UpdateButtonState();

    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override { changes_ = {}; }

private:
    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::SceneObject> waitingForAdHint_{this, "waiting", engine::kOptional};
    std::array<engine::Subscription, 2> changes_;
};

}  // namespace game
