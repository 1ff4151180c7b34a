#include "game/screens/quests/Goals.h"

#include <algorithm>

#include "game/rules/quests/QuestIdComparer.h"

namespace game {

std::vector<QuestEntity*> Goals::InOrder(const Group<QuestEntity>& quests) {
    const auto members = quests.GetEntities();
    std::vector<QuestEntity*> sorted(members.begin(), members.end());
    std::ranges::sort(sorted, QuestIdComparer());
    return sorted;
}

float Goals::ShareOf(const QuestEntity& quest) {
    if (!quest.hasProgress() || quest.progress().MaxValue <= 0) return 0;
    return static_cast<float>(quest.progress().Value / quest.progress().MaxValue);
}

}  // namespace game
