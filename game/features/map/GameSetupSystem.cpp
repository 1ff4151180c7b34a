#include "game/app/System.h"
#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/features/map/WorldBuilder.h"

namespace game {

/// Builds a new world when the game starts or after a reset. Nothing is saved before its castle stands.
class GameSetupSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit GameSetupSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        if (contexts_.gameEvents->GetGroup(GameEventsMatcher::LoadCustomGameEvent)->count() > 0) return;
        const SettingUp settingUp(*contexts_.appState);
        WorldBuilder::CreateTerrainDataNew(contexts_);
        contexts_.appState->CreateEntity()->AddSaveSuppressed(kReason);
        buildings_ = contexts_.game->GetGroup(GameMatcher::Building)
                         ->OnEntityAdded.Subscribe([this](GameEntity& cell, auto&&...) { OnBuildingChanged(cell); });
    }
    void TearDown() override { buildings_.End(); }

private:
    static constexpr const char* kReason = "CastleBuildEve";

    /// The mark goes also when the map cannot be played.
    struct SettingUp {
        explicit SettingUp(AppStateContext& state) : appState(state) { appState.isGameIsSettingUp(true); }
        ~SettingUp() { appState.isGameIsSettingUp(false); }
        AppStateContext& appState;
    };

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
    engine::Subscription buildings_;
};
SYSTEM(GameSetupSystem)

/// Each map has its own growth of the price of land.
class AdjustSettlementCostPowerToMapId : public ReactiveSystem<GameEntity>,
                                         public IInitializeSystem,
                                         public ITearDownSystem {
public:
    explicit AdjustSettlementCostPowerToMapId(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::MapVersion, GroupEvent::AddedOrRemoved)),
          game_(*contexts.game) {}

    void Initialize() override {
        contentChanged_ = BalanceTools::BalanceDataChanged.Subscribe([this](int) { Adjust(); });
    }
    void TearDown() override { contentChanged_.End(); }

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override { Adjust(); }
    void Adjust() { BalanceTools::SetSettlementCostScale(GameContextExt::GetCurrentMapId(game_)); }

    GameContext& game_;
    engine::Subscription contentChanged_;
};
SYSTEM(AdjustSettlementCostPowerToMapId)

}  // namespace game
