#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/frame/SettingUp.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/WorldBuilder.h"
#include "game/saves/GameLoadSystem.h"
#include "game/saves/GameSaveSystem.h"

namespace game {

/// Builds a new world after a reset, and when the game starts without a save. Nothing is saved before its castle
/// stands.
class GameSetupSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit GameSetupSystem(const SystemPlace& place)
        : contexts_(place.contexts), loadSaveEnabled_(place.loadSaveEnabled) {}

    void Initialize() override {
        if (Has(GameEventsMatcher::LoadCustomGameEvent)) return;
        const bool isReset = Has(GameEventsMatcher::ResetGameEvent);
        if (!isReset && loadSaveEnabled_ && GameLoadSystem::WillLoadAnySaveGame()) return;
        BuildWorld();
        GameSaveSystem::EnsureSaveGameInfo(contexts_);
        GameLoadSystem::EnsureRuntimeSaveId(contexts_);
    }
    void TearDown() override { buildings_.End(); }

private:
    static constexpr const char* kReason = "CastleBuildEve";

    bool Has(const Matcher<GameEventsEntity>& event) const {
        return contexts_.gameEvents->GetGroup(event)->count() > 0;
    }

    void BuildWorld() {
        const SettingUp settingUp(*contexts_.appState);
        WorldBuilder::CreateTerrainDataNew(contexts_);
        contexts_.appState->CreateEntity()->AddSaveSuppressed(kReason);
        buildings_ = contexts_.game->GetGroup(GameMatcher::Building)
                         ->OnEntityAdded.Subscribe([this](GameEntity& cell, auto&&...) { OnBuildingChanged(cell); });
    }

    void OnBuildingChanged(const GameEntity& cell) {
        if (!cell.hasPosition() || cell.building().Data != BuildingType::Castle ||
            GridEntityExt::GetCellPosition(cell) != GridEntityExt::GetCastlePos(*contexts_.game)) {
            return;
        }
        buildings_.End();
        for (AppStateEntity* entity : contexts_.appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities()) {
            if (entity->saveSuppressed().Reason == kReason) return contexts_.appState->DestroyEntity(entity);
        }
    }

    Contexts& contexts_;
    const bool loadSaveEnabled_;
    engine::Subscription buildings_;
};
SYSTEM(GameSetupSystem)

}  // namespace game
