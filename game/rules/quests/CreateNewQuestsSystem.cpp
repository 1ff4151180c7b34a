#include "game/rules/quests/CreateNewQuestsSystem.h"

#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

bool CreateNewQuestsSystem::IsQuestComplete(Contexts& contexts, std::string_view questId) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    return meta.hasQuestCompletedState() && std::ranges::find(meta.questCompletedState().CompletedQuests, questId) !=
                                                meta.questCompletedState().CompletedQuests.end();
}

void CreateNewQuestsSystem::ResetGuideQuests(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasQuestCompletedState()) return;
    std::vector<std::string> completed = meta.questCompletedState().CompletedQuests;
    std::erase_if(completed, [](const std::string& id) { return id.starts_with("GQ_"); });
    meta.ReplaceQuestCompletedState(std::move(completed));
}

}  // namespace game
