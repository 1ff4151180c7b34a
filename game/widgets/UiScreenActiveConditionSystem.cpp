#include "game/widgets/UiScreenActiveConditionSystem.h"

#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"
#include "game/widgets/UiController.h"

namespace game {

UiScreenActiveConditionSystem::UiScreenActiveConditionSystem(Contexts& contexts)
    : contexts_(contexts),
      listening_(contexts.quest->GetGroup(
          QuestMatcher::AllOf(QuestMatcher::UiScreenActiveCondition, QuestMatcher::Listening))) {}

void UiScreenActiveConditionSystem::Initialize() {
    contexts_.cache->ReplaceSystemsRefs(this);
    firstCheck_ =
        listening_->OnEntityAdded.Subscribe([](QuestEntity& condition, auto&&...) { CheckCondition(condition); });
}

void UiScreenActiveConditionSystem::TearDown() {
    firstCheck_.End();
    contexts_.cache->ReplaceSystemsRefs(nullptr);
}

void UiScreenActiveConditionSystem::CheckConditions() {
    for (QuestEntity* condition : listening_->GetEntities()) CheckCondition(*condition);
}

void UiScreenActiveConditionSystem::CheckCondition(QuestEntity& condition) {
    const UiController* ui = UiController::Instance();
    const UiViewBehaviour* shown = ui ? ui->CurrentView() : nullptr;
    const auto isShown = [&](const UiController::Screen& view) { return shown && shown == view; };
    const UiScreenActiveCondition::Screen wanted = condition.uiScreenActiveCondition().Mode;
    condition.isConditionFulfilled(
        (wanted == UiScreenActiveCondition::Screen::Claim && isShown(ui->ReallyClaimLandView)) ||
        (wanted == UiScreenActiveCondition::Screen::Upgrade && isShown(ui->UpgradeView)));
}

SYSTEM(UiScreenActiveConditionSystem)

}  // namespace game
