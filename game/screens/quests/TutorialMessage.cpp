#include "game/screens/quests/TutorialMessage.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Localisation.h"
#include "game/screens/quests/TutorialInputBlocker.h"

namespace game {
namespace {

using Place = ShowMessageAction_Locations;

/// What notes take of the upper and the lower end of the screen, and how wide they are, in units of the canvas.
constexpr float kUpperEnd = 290, kLowerEnd = 260, kWidth = 696;

}  // namespace

void TutorialMessage::OnCreated() {
    SceneSingleton::OnCreated();
    Hide();
}

void TutorialMessage::OnStarted() {
    Listen(Localisation::Main().onLanguageChanged, [this] { WriteText(); });
    GameEventsContext& events = *Contexts::sharedInstance().gameEvents;
    Keep(events.GetGroup(GameEventsMatcher::GameLoadedEvent)->Listen(GroupEvent::Added, [this] { Hide(); }));
}

void TutorialMessage::SetData(Text message, Place location, float delay,
                              const std::optional<ResourceList>& resourceTarget) {
    Hide();
    message_ = std::move(message);
    location_ = location;
    WriteText();
    for (Note* note : {&upper_, &lower_}) {
        note->savings->SetActive(resourceTarget.has_value());
        if (resourceTarget) note->slider->SetData(*resourceTarget);
    }
    if (delay == 0) return ShowPanel();
    CallLater(delay, [this] { ShowPanel(); });
}

void TutorialMessage::WriteText() {
    if (!message_) return;
    const std::string text = message_();
    for (engine::Label* label : {textFs_.Get(), upper_.text.Get(), lower_.text.Get()}) label->SetText(text);
}

void TutorialMessage::Hide() {
    CancelCalls();
    message_ = {};
    isShown_ = false;
    for (const Note* note : {&upper_, &lower_}) note->panel->Object().SetActive(false);
    fullscreen_->SetActive(false);
}

void TutorialMessage::ShowPanel() {
    isShown_ = true;
    fullscreen_->SetActive(location_ == Place::Fullscreen);
    isAbove_ = location_ == Place::Upper;
    MakeRoom();
}

/// The note stands still as long as it hides nothing.
void TutorialMessage::MakeRoom() {
    if (!isShown_ || location_ == Place::Fullscreen) return;
    if (clear_ && Overlap(isAbove_, *clear_) > std::max(0.0f, Overlap(!isAbove_, *clear_))) isAbove_ = !isAbove_;
    upper_.panel->Object().SetActive(isAbove_);
    lower_.panel->Object().SetActive(!isAbove_);
}

float TutorialMessage::Overlap(bool isAbove, const engine::Rect& place) const {
    const engine::Rect screen = TutorialInputBlocker::PixelsOf(Transform());
    const float unit = screen.width / Transform().Width();
    const float middle = screen.Center().x + middle_ * unit;
    const bool isBeside = std::abs(place.Center().x - middle) > (place.width + kWidth * unit) / 2;
    if (isBeside) return 0;
    return isAbove ? place.Top() - screen.Top() + kUpperEnd * unit : kLowerEnd * unit - place.y;
}

void TutorialMessage::KeepClearOf(std::optional<engine::Rect> place) {
    if (place == clear_) return;
    clear_ = place;
    MakeRoom();
}

void TutorialMessage::StandWithin(const engine::Rect& part) {
    constexpr float kMargin = 28;
    const float width = Transform().Width(), room = std::max(0.0f, (width - kWidth) / 2 - kMargin);
    const float middle = std::clamp((part.Center().x - 0.5f) * width, -room, room);
    if (middle == middle_) return;
    middle_ = middle;
    for (const Note* note : {&upper_, &lower_})
        note->panel->SetAnchoredPosition({middle, note->panel->AnchoredPosition().y});
    MakeRoom();
}

const engine::Registered<TutorialMessage> kTutorialMessage{"TutorialMessage"};

}  // namespace game
