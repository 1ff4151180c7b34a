#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"

namespace game {

/// Sees to it that every building and terrain has a state, also those that are younger than the player's save.
class CreateOrUpdateContentUnlockState : public IInitializeSystem {
public:
    explicit CreateOrUpdateContentUnlockState(Contexts& contexts) : meta_(*contexts.gameMetaState) {}

    void Initialize() override {
        if (!meta_.hasContentLockState()) return GameRules::CreateInitialContentLockState(meta_);
        ContentLockState state = meta_.contentLockState();
        for (const auto& [type, name] : EnumNames<BuildingType>::entries) state.LockState[type];
        for (const auto& [type, name] : EnumNames<TerrainType>::entries) state.TerrainState[type];
        meta_.ReplaceContentLockState(std::move(state.LockState), std::move(state.TerrainState));
    }

private:
    GameMetaStateContext& meta_;
};
SYSTEM(CreateOrUpdateContentUnlockState)

}  // namespace game
