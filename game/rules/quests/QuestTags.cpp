#include "game/rules/quests/QuestTags.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/InputContext.h"

namespace game {

GameEntity* QuestTags::FindCell(Contexts& contexts, const std::string& tag) {
    const EntitySet<GameEntity>& cells = contexts.game->GetEntitiesWithQuestTag(tag);
    return cells.size() == 1 ? *cells.begin() : nullptr;
}

void QuestTags::ClearWhitelist(Contexts& contexts) {
    for (InputEntity* entry : contexts.input->GetGroup(InputMatcher::GridInputWhiteList)->GetEntities())
        contexts.input->DestroyEntity(entry);
}

}  // namespace game
