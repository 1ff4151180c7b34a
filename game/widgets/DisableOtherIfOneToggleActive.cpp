/*
 * Each change of an added toggle leads to ShowPanels, which looks at all toggles anew and switches
 * every panel by the result. The toggles are held by handles, so those that are gone read as null
 * and are dropped there. Enabling the view turns all of them off.
 */
#include "game/widgets/DisableOtherIfOneToggleActive.h"

#include <algorithm>

#include "engine/ui/Registered.h"

namespace game {

using engine::Toggle;

void DisableOtherIfOneToggleActive::OnCreated() {
    for (const auto& toggle : first_)
        if (toggle) Add(*toggle);
}

void DisableOtherIfOneToggleActive::OnEnabled() {
    // Runs over a copy, since SetOn can raise Changed and ShowPanels then erases from toggles_.
    for (const auto& toggle : std::vector(toggles_))
        if (toggle) toggle->SetOn(false);
}

void DisableOtherIfOneToggleActive::Add(Toggle& toggle) {
    if (std::ranges::find(toggles_, &toggle) != toggles_.end()) return;
    toggles_.emplace_back(&toggle);
    Listen(toggle.Changed(), [this](bool) { ShowPanels(); });
}

void DisableOtherIfOneToggleActive::ShowPanels() {
    std::erase_if(toggles_, [](const auto& toggle) { return !toggle; });
    const bool isAnyOn = std::ranges::any_of(toggles_, [](const auto& toggle) { return toggle->IsOn(); });
    for (const auto& toggle : std::vector(toggles_)) {
        if (!toggle) continue;
        engine::SceneObject* panel = &toggle->Object();
        // Stops at the root if there are fewer parents than asked for.
        for (int i = 0; i < disableParentDistance && panel->Parent(); ++i) panel = panel->Parent();
        panel->SetActive(!isAnyOn || toggle->IsOn());
    }
}

const engine::Registered<DisableOtherIfOneToggleActive> kOneToggle{
    "DisableOtherIfOneToggleActive", {{"distance", &DisableOtherIfOneToggleActive::disableParentDistance}}};

}  // namespace game
