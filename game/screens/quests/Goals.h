#pragma once
#include <vector>

#include "game/entities/QuestContext.h"
#include "game/entities/framework/Group.h"

namespace game {

/// What both lists of goals need to know of them.
namespace Goals {

/// In the order in which they are shown.
std::vector<QuestEntity*> InOrder(const Group<QuestEntity>& quests);
/// How far the player has come; 0 for a goal that does not count.
float ShareOf(const QuestEntity& quest);
inline bool IsFinished(const QuestEntity& quest) { return quest.state().Value == State_States::Finished; }

}  // namespace Goals
}  // namespace game
