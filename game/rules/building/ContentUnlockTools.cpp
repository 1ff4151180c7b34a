#include "game/rules/building/ContentUnlockTools.h"

#include "game/content/CastleUnlocks.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

void ContentUnlockTools::UnlockBuilding(Contexts& contexts, BuildingType type) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (IsUnlocked(meta, type)) return;
    ContentLockState& state = meta.contentLockState();
    state.LockState[type] = ContentLock::Unlocked;
    meta.ReplaceContentLockState(state);
    const bool isKnown = ContentNotYetSeenStateExt::IsBuildingUnlockAcknowledged(meta, type);
    if (type != BuildingType::FoodStore && !isKnown) {
        ContentNotYetSeenStateExt::MarkBuildingUnlockForAcknowledge(meta, type);
    }
}

void ContentUnlockTools::UnlockTerrain(Contexts& contexts, TerrainType type) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    ContentLockState& state = meta.contentLockState();
    state.TerrainState[type] = ContentLock::Unlocked;
    meta.ReplaceContentLockState(state);
}

bool ContentUnlockTools::IsUnlocked(GameMetaStateContext& meta, BuildingType type) {
    if (!meta.hasContentLockState()) return false;
    return meta.contentLockState().LockState.ValueOr(type, ContentLock::Hidden) == ContentLock::Unlocked;
}

bool ContentUnlockTools::IsUnlocked(GameMetaStateContext& meta, TerrainType type) {
    if (!meta.hasContentLockState()) return false;
    return meta.contentLockState().TerrainState.ValueOr(type, ContentLock::Hidden) == ContentLock::Unlocked;
}

bool ContentLockStateExt::IsBuildingKnown(const ContentLockState& state, BuildingType type) {
    return state.LockState.contains(type);
}
bool ContentLockStateExt::IsBuildingHidden(const ContentLockState& state, BuildingType type) {
    return IsBuildingKnown(state, type) && GetState(state, type) == ContentLock::Hidden;
}
ContentLock ContentLockStateExt::GetState(const ContentLockState& state, BuildingType type) {
    return state.LockState.at(type);
}

OrderedMap<BuildingType, bool> ContentNotYetSeenStateExt::GetOrInitContentNotYetSeenState(GameMetaStateContext& meta) {
    return meta.hasContentNotYetSeenState() ? meta.contentNotYetSeenState().BuildingState
                                            : OrderedMap<BuildingType, bool>{};
}

bool ContentNotYetSeenStateExt::IsBuildingUnlockAcknowledged(GameMetaStateContext& meta, BuildingType type) {
    return meta.hasContentNotYetSeenState() && !meta.contentNotYetSeenState().BuildingState.ValueOr(type, true);
}

void ContentNotYetSeenStateExt::MarkBuildingUnlockForAcknowledge(GameMetaStateContext& meta, BuildingType type) {
    OrderedMap<BuildingType, bool> state = GetOrInitContentNotYetSeenState(meta);
    state[type] = true;
    meta.ReplaceContentNotYetSeenState(std::move(state));
}

void CastleUnlocks::ProcessCastleUnlocks(Contexts& contexts, int level) {
    for (const Unlock& unlock : Unlocks()) {
        if (unlock.Level > level) return;
        if (unlock.What == Unlock::Kind::Terrain) ContentUnlockTools::UnlockTerrain(contexts, unlock.Terrain);
        if (unlock.What == Unlock::Kind::Building) ContentUnlockTools::UnlockBuilding(contexts, unlock.Building);
    }
}

}  // namespace game
