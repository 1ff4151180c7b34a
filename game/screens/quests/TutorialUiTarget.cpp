#include "game/screens/quests/TutorialUiTarget.h"

#include <algorithm>

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Toggle.h"
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"

namespace game {
namespace {

/// All that are enabled and have a tag, in the order in which they appeared.
std::vector<TutorialUiTarget*>& Registry() {
    static std::vector<TutorialUiTarget*> registry;
    return registry;
}

template <class Call>
void ForEachWaiting(const std::string& uiTag, Call call) {
    const auto waiting = QuestMatcher::AllOf(QuestMatcher::UiButtonPressedCondition, QuestMatcher::Listening);
    for (QuestEntity* condition : Contexts::sharedInstance().quest->GetGroup(waiting)->GetEntities())
        if (condition->uiButtonPressedCondition().UiTag == uiTag) call(*condition);
}

}  // namespace

TutorialUiTarget* TutorialUiTarget::Find(std::string_view uiTag) {
    const auto& all = Registry();
    const auto isSeen = [&](const TutorialUiTarget* target) { return target->uiTag_ == uiTag && target->IsReached(); };
    auto found = std::find_if(all.rbegin(), all.rend(), isSeen);
    if (found == all.rend()) found = std::ranges::find(all.rbegin(), all.rend(), uiTag, &TutorialUiTarget::UiTag);
    return found == all.rend() ? nullptr : *found;
}

bool TutorialUiTarget::IsReached() const {
    for (const engine::SceneObject* object = &Object(); object; object = object->Parent()) {
        const auto* group = object->Get<engine::CanvasGroup>();
        if (!group) continue;
        if (!group->BlocksTouches()) return false;
        if (group->IgnoresParents()) return true;
    }
    return true;
}

void TutorialUiTarget::OnCreated() {
    if (ManualEventTrigger) return;
    if (auto* button = Object().Get<engine::Button>()) Listen(button->Clicked(), [this] { ManualClickHandler(); });
    if (auto* toggle = Object().Get<engine::Toggle>()) {
        Listen(toggle->Changed(), [this](bool isOn) {
            if (isOn) ManualClickHandler();
        });
    }
}

void TutorialUiTarget::OnEnabled() {
    if (!uiTag_.empty()) Registry().push_back(this);
}

/// Quests that wait for the press learn that it cannot come, unless another target bears the tag.
void TutorialUiTarget::OnDisabled() {
    if (std::erase(Registry(), this) > 0 && !Find(uiTag_))
        ForEachWaiting(uiTag_, [](QuestEntity& condition) { condition.isConditionFailed(true); });
}

void TutorialUiTarget::SetUiTag(std::string newTag) {
    std::erase(Registry(), this);
    uiTag_ = std::move(newTag);
    if (IsActiveAndEnabled()) OnEnabled();
}

void TutorialUiTarget::ManualClickHandler() const {
    ForEachWaiting(uiTag_, [](QuestEntity& condition) { condition.isConditionFulfilled(true); });
}

const engine::Registered<TutorialUiTarget> kTutorialUiTarget{
    "TutorialUiTarget", {{"tag", &TutorialUiTarget::SetUiTag}, {"manual", &TutorialUiTarget::ManualEventTrigger}}};

}  // namespace game
