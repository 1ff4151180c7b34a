#include "game/features/quests/CreateNewQuestsSystem.h"

#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

bool CreateNewQuestsSystem::IsQuestComplete(Contexts& contexts, std::string_view questId) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    return meta.hasQuestCompletedState() && std::ranges::find(meta.questCompletedState().CompletedQuests, questId) !=
                                                meta.questCompletedState().CompletedQuests.end();
}

}  // namespace game
