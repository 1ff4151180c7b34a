#include "engine/scene/Scenes.h"
#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/land/WorldBuilder.h"
#include "game/rules/prestige/ContentVersionManager.h"
#include "game/rules/prestige/GameReset.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageDeliveries.h"

namespace game {

bool GameReset::Begin(Contexts& contexts) {
    try {
        WorldBuilder::CheckNextMap(contexts);
    } catch (const std::exception& error) {
        Logger::Error(std::string("No reset: ") + error.what());
        return false;
    }
    ContextsExt::NotePlayersAct(contexts);
    contexts.gameEvents->CreateEntity()->AddResetGameEvent(
        PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState));
    return true;
}

/// What a run is worth is added before its world goes.
class ApplyPrestigeOnResetSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit ApplyPrestigeOnResetSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ResetGameEvent)),
          contexts_(contexts) {}

private:
    bool Filter(GameEventsEntity&) override { return true; }
    void React(std::span<GameEventsEntity* const>) override {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        meta.ReplacePrestige(PrestigeExtension::GetCurrentPrestige(meta) +
                             BalanceTools::ComputePrestigeGainedOnReset(contexts_).Total);
    }

    Contexts& contexts_;
};
SYSTEM(ApplyPrestigeOnResetSystem)

namespace {

/// Forbids saving while the world is being rebuilt.
class NoSaving {
public:
    explicit NoSaving(AppStateContext& appState) : appState_(appState), entity_(appState.CreateEntity()) {
        entity_->AddSaveSuppressed("Resetting");
    }
    ~NoSaving() { appState_.DestroyEntity(entity_); }

private:
    AppStateContext& appState_;
    AppStateEntity* entity_;
};

bool IsKept(Contexts& contexts, const GameEntity& entity) {
    if (entity.hasCurrentTime()) return true;
    if (!entity.hasBoostId()) return false;
    const std::string& id = entity.boostId().Data;
    if (BoostIds::IsAdBoost(id) || BoostIds::IsTechBoost(id) || BoostIds::IsIapBoost(id) || BoostIds::IsMapBoost(id))
        return true;
    const auto items = contexts.gameMetaState->GetGroup(GameMetaStateMatcher::ItemLinkRuntime)->GetEntities();
    return std::any_of(items.begin(), items.end(),
                       [&](const GameMetaStateEntity* item) { return item->itemLinkRuntime().Link == &entity; });
}

}  // namespace

/// Ends the run and begins the next one on the map that the player chose. Research, items, governors and prestige stay.
class ExecuteGameResetSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit ExecuteGameResetSystem(const SystemPlace& place)
        : ReactiveSystem(place.contexts.gameEvents->CreateCollector(GameEventsMatcher::ResetGameEvent)),
          contexts_(place.contexts),
          simulation_(place.simulation) {}

private:
    struct Place {
        int mapId;
        HexCoord castle;
    };

    bool Filter(GameEventsEntity&) override { return true; }

    void React(std::span<GameEventsEntity* const>) override {
        Logger::Debug("Executing reset");
        contexts_.appState->isResetting(true);
        const bool hadVillages = BalanceTools::Data().HasVillages();
        {
            const NoSaving noSaving(*contexts_.appState);
            const Place before = GetPlace();
            NeutralVillageQuestTools::StoreAllQuestProgressToQuestState(contexts_);
            GovernorTime::AdjustGovernorAnchorBasedOnServerShiftInfo(contexts_);
            DropTheRun();
            NeutralVillageQuestTools::StoreContentVersionInQuestStates(*contexts_.gameMetaState);
            ContentVersionManager::ApplyRebalanceIfApplicable(contexts_);
            ContentVersionManager::SwitchToLatestContentVersion(contexts_);
            simulation_.TearDown();
            simulation_.Initialize();
            SettleTheWorld();
            MoveGovernors(before, GetPlace());
            SettleTheWorld();
            TechStateTools::ProcessAllUnlocks(contexts_);
            TransactionTools::RecordResetStats(contexts_);
            NeutralVillageQuestTools::RestoreAllQuestProgressFromQuestState(contexts_);
        }
        GameReset::Finished.Raise(contexts_);
        contexts_.appState->isResetting(false);
        if (!hadVillages && BalanceTools::Data().HasVillages()) engine::Scenes::Load(0);
    }

    Place GetPlace() const {
        return {GameContextExt::GetCurrentMapId(*contexts_.game), GridEntityExt::GetCastlePos(*contexts_.game)};
    }

    void DropTheRun() {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        if (contexts_.input->hasSelectedGridCell()) contexts_.input->RemoveSelectedGridCell();
        if (contexts_.viewModel->hasSelectedBuildTypeForConstruction())
            contexts_.viewModel->RemoveSelectedBuildTypeForConstruction();
        if (contexts_.viewModel->hasGlobalBuildInfo()) contexts_.viewModel->RemoveGlobalBuildInfo();
        if (meta.hasContentLockState()) meta.RemoveContentLockState();
        if (meta.hasTotalResourcesCollectedInRun()) meta.RemoveTotalResourcesCollectedInRun();
        for (GameEntity* entity : contexts_.game->GetEntities()) {
            if (entity->isEnabled() && !IsKept(contexts_, *entity)) contexts_.game->DestroyEntity(entity);
        }
        // What was finished or brought home in the last frame would else stand on the new land.
        const auto late =
            GameEventsMatcher::AnyOf(GameEventsMatcher::BuildEvent, GameEventsMatcher::ResourceStoredEvent);
        for (GameEventsEntity* event : contexts_.gameEvents->GetGroup(late)->GetEntities())
            contexts_.gameEvents->DestroyEntity(event);
        CreateNewQuestsSystem::ResetGuideQuests(contexts_);
    }

    /// The world's first reactions, the castle among them, follow one another within the frame.
    void SettleTheWorld() {
        contexts_.appState->isForceImmediateSystemExecution(true);
        for (int i = 0; i < 2; ++i) simulation_.Execute();
        contexts_.appState->isForceImmediateSystemExecution(false);
    }

    /// Those at the castle go with it. Where the new castle stands, nobody else can.
    void MoveGovernors(const Place& before, const Place& now) {
        for (GameMetaStateEntity* governor :
             contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::GridPosition)->GetEntities()) {
            if (!GameMetaStateEntityExt::IsGovernor(*governor)) continue;
            const HexCoord from = governor->gridPosition().Data, to = from == before.castle ? now.castle : from;
            const std::string way = Format(" {0}: map {1}->{2} castle {3}->{4} governorPos {5}",
                                           governor->hasItemId() ? governor->itemId().Value : -1, before.mapId,
                                           now.mapId, ToText(before.castle), ToText(now.castle), ToText(from));
            if (now.castle != before.castle && from == now.castle) {
                governor->RemoveGridPosition();
                Logger::Debug("Remove govpos" + way);
            } else {
                governor->ReplaceGridPosition(to);
                Logger::Debug("Move gov" + way + "->" + ToText(to));
            }
        }
    }
    static std::string ToText(HexCoord place) { return Format("({0}, {1})", place.x, place.y); }

    Contexts& contexts_;
    FreezableFeature& simulation_;
};
SYSTEM(ExecuteGameResetSystem)

}  // namespace game
