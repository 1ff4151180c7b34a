/*
 * Checks at the start whether the tutorial is complete and, if not, looks at one quest each time a
 * quest is completed. Once that one is done, it drops the subscription and calls DoUpdate.
 */
#include "game/widgets/DisabledDuringTutButton.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"

namespace game {

void DisabledDuringTutButton::OnStarted() {
    Contexts& contexts = Contexts::sharedInstance();
    TutorialFinished = CreateNewQuestsSystem::IsTutorialComplete(contexts);
    // DoUpdate is not called on this path; a subclass reads TutorialFinished after OnStarted.
    if (TutorialFinished) return;
    quests_ =
        contexts.gameMetaState->GetGroup(GameMetaStateMatcher::QuestCompletedState)->Listen(GroupEvent::Added, [this] {
            Look();
        });
}

/// The quest that hides the main screen's buttons ends just after the tutorial.
void DisabledDuringTutButton::Look() {
    TutorialFinished = CreateNewQuestsSystem::IsQuestComplete(Contexts::sharedInstance(), "NQ_DISABLE_HUD");
    if (!TutorialFinished) return;
    quests_ = {};
    DoUpdate();
}

}  // namespace game
