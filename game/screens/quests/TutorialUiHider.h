#pragma once
#include <set>
#include <string>

#include "engine/ui/Selectable.h"
#include "game/lib/SceneSingleton.h"
#include "game/screens/quests/TutorialUiTarget.h"

namespace game {

/// Which parts of the interface quests keep from the player, by the tags of their targets.
class TutorialUiHiderController final : public SceneSingleton<TutorialUiHiderController> {
public:
    void Hide(const std::string& tag);
    void Unhide(const std::string& tag);
    /// Nothing is hidden any more.
    void Clear();
    bool IsHidden(const std::string& tag) const { return hidden_.contains(tag); }

    engine::Event<const std::string& /*tag*/> HideStateChanged;

private:
    std::set<std::string> hidden_;
};

/// Stands beside a target and hides the object while the target's tag is hidden:
/// `Place(...) + TutorialUiTarget(BTN_SHOWTECH_HIDER) + TutorialUiHider`.
class TutorialUiHider final : public engine::View {
public:
    bool MakeNonInteractableOnly = false;

    void OnCreated() override;
    void OnEnabled() override;

private:
    void Show(bool shown);

    engine::Ref<TutorialUiTarget> tutorialUiTarget_{this};
    engine::Ref<engine::Button> button_{this, {}, engine::kOptional};
    bool hides_ = false;  // what others switched off stays off
};

}  // namespace game
