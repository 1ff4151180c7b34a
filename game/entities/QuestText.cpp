#include "game/entities/QuestContext.h"

namespace game {

/// "!  C(GQ_Get4thLand.1.Land4) | " and the usual text: a condition that listens.
std::string QuestEntity::ToString() const {
    std::string text = isListening() ? "!" : "";
    if (hasQuestId()) text += "Q(" + questId().Value;
    if (hasStepId()) text += " S(" + stepId().Value;
    if (hasConditionId()) text += "  C(" + conditionId().Value;
    if (hasActionId()) text += "  A(" + actionId().Value;
    return text + ") | " + Entity::ToString();
}

}  // namespace game
