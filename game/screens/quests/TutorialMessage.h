#pragma once
#include <functional>
#include <optional>
#include <string>

#include "engine/ui/Label.h"
#include "game/lib/Enums.h"
#include "game/lib/ResourceList.h"
#include "game/lib/SceneSingleton.h"
#include "game/screens/building/GlobalResourceTargetProgressSliderView.h"

namespace game {

/// What a quest says to the player, at one of three places. The object itself always stays active.
class TutorialMessage final : public SceneSingleton<TutorialMessage, engine::View> {
public:
    /// Asked again when the player chooses another language.
    using Text = std::function<std::string()>;

    /// Takes the place of the message before. The panel shows how near the stock is to the resource target.
    void SetData(Text message, ShowMessageAction_Locations location, float delay = 0,
                 const std::optional<ResourceList>& resourceTarget = {});
    void Hide();

    /// The panel makes room for what the player has to see, in pixels; none: it stands where it was told to.
    void KeepClearOf(std::optional<engine::Rect> place);
    /// Notes stand in the middle of what panels leave of the screen, in shares of it.
    void StandWithin(const engine::Rect& part);
    /// Whether it waits for its OK.
    bool IsFullscreen() const { return fullscreen_->IsActiveSelf(); }

    void OnCreated() override;
    void OnStarted() override;

private:
    /// Upper and Lower share the form and differ in their place.
    struct Note {
        engine::Ref<engine::RectTransform> panel;
        engine::Ref<engine::Label> text;
        engine::Ref<engine::SceneObject> savings;
        engine::Ref<GlobalResourceTargetProgressSliderView> slider;
        /// The names of its parts, as literals.
        Note(TutorialMessage* owner, const char* panel, const char* text, const char* savings, const char* slider)
            : panel(owner, panel), text(owner, text), savings(owner, savings), slider(owner, slider) {}
    };
    /// How far a note above or below the map would reach in there.
    float Overlap(bool isAbove, const engine::Rect& place) const;
    void WriteText();
    void ShowPanel();
    void MakeRoom();

    Note upper_{this, "upper", "upper/text", "upper/savings", "upper/slider"};
    Note lower_{this, "lower", "lower/text", "lower/savings", "lower/slider"};
    engine::Ref<engine::SceneObject> fullscreen_{this, "fullscreen"};
    engine::Ref<engine::Label> textFs_{this, "fullscreen/text"};
    Text message_;  // none while there is nothing to say
    ShowMessageAction_Locations location_{};
    std::optional<engine::Rect> clear_;
    float middle_ = 0;  // of the notes, from the middle of the screen
    bool isShown_ = false, isAbove_ = false;
};

}  // namespace game
