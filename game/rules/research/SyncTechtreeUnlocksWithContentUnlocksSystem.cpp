#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

/// The technology of what the player may already use has level 1. The first free land of each terrain comes from there.
class SyncTechtreeUnlocksWithContentUnlocksSystem : public ReactiveSystem<GameMetaStateEntity> {
public:
    explicit SyncTechtreeUnlocksWithContentUnlocksSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::ContentLockState)),
          contexts_(contexts) {}

private:
    bool Filter(GameMetaStateEntity& state) override { return state.isEnabled(); }

    void React(std::span<GameMetaStateEntity* const>) override {
        const ContentLockState state = contexts_.gameMetaState->contentLockState();  // a technology may unlock more
        for (const auto& [building, lock] : state.LockState) {
            if (lock == ContentLock::Unlocked) UnlockIfNot(TechStateTools::FindTechIdForBuilding(building));
        }
        for (const auto& [terrain, lock] : state.TerrainState) {
            if (lock == ContentLock::Unlocked) UnlockIfNot(TechStateTools::FindTechIdForTerrain(terrain));
        }
    }

    void UnlockIfNot(const std::string& techId) {
        if (techId.empty() || TechStateTools::IsUnlocked(contexts_, techId, false)) return;
        TechStateTools::UnlockTechImmediate(contexts_, techId);
    }

    Contexts& contexts_;
};
SYSTEM(SyncTechtreeUnlocksWithContentUnlocksSystem)

}  // namespace game
