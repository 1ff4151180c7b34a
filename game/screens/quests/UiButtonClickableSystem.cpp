#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"
#include "game/screens/quests/TutorialUiTarget.h"

namespace game {
namespace {

bool CanBeClicked(std::string_view uiTag) {
    const TutorialUiTarget* target = TutorialUiTarget::Find(uiTag);
    const auto* button = target ? target->Object().Get<engine::Selectable>() : nullptr;
    return button && button->IsInteractable() && target->IsReached();
}

}  // namespace

/// Buttons do not tell when they begin to work, so this looks in each frame, as long as somebody wants to know.
class UiButtonClickableSystem : public IExecuteSystem {
public:
    explicit UiButtonClickableSystem(Contexts& contexts)
        : listening_(contexts.quest->GetGroup(
              QuestMatcher::AllOf(QuestMatcher::UiButtonClickableCondition, QuestMatcher::Listening))),
          firstCheck_(
              listening_->Listen(GroupEvent::Added, [](QuestEntity& condition, int, void*) { Check(condition); })) {}

    void Execute() override {
        if (listening_->count() == 0) return;
        for (QuestEntity* condition : listening_->GetEntities()) Check(*condition);
    }

private:
    static void Check(QuestEntity& condition) {
        condition.isConditionFulfilled(CanBeClicked(condition.uiButtonClickableCondition().Tag));
    }

    Group<QuestEntity>* const listening_;
    const engine::Subscription firstCheck_;
};
SYSTEM(UiButtonClickableSystem)

}  // namespace game
