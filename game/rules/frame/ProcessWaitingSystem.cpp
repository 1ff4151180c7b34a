#include "game/rules/frame/ProcessWaitingSystem.h"

#include <algorithm>

#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/rules/frame/System.h"

namespace game {

void ProcessWaitingSystem::Execute() {
    const float clock = GameContextExt::GetGameTime(*contexts_.game);
    lastUpdate_ = std::min(lastUpdate_, clock);  // a time leap sets the clock back
    const float passed = clock - lastUpdate_;
    Group<GameEntity>* waiting = contexts_.game->GetGroup(GameMatcher::Waiting);

    if (contexts_.appState->isForceImmediateSystemExecution()) {
        if (passed < 0.01f) return;
        for (GameEntity* entity : waiting->GetEntities()) {
            if (entity->isWaiting()) ProcessEntity(*entity, clock);
        }
        return;
    }
    if (passed > 2 || (passed > 0.2f && !walk_)) {
        walk_ = waiting->GetEntities();
        next_ = 0;
        lastUpdate_ = clock;
    }
    if (walk_) WalkOn(clock);
}

void ProcessWaitingSystem::WalkOn(float clock) {
    const size_t share = std::max<size_t>(walk_->size() / 5, 1);
    for (size_t i = 0; i < share; ++i) {
        if (next_ == walk_->size()) return walk_.reset();
        GameEntity* entity = (*walk_)[next_++];
        if (entity->isWaiting()) ProcessEntity(*entity, clock);
    }
}

void ProcessWaitingSystem::ProcessEntity(GameEntity& entity, float clock) {
    if (entity.hasTimestamp()) {
        const float overshoot = clock + entity.timestamp().Offset - entity.timestamp().Time;
        if (overshoot < 0) return;
        if (overshoot > 0.001f) entity.ReplaceWaitTimeOvershoot(overshoot);
        entity.RemoveTimestamp();
    }
    entity.isWaiting(false);
}
SYSTEM(ProcessWaitingSystem)

}  // namespace game
