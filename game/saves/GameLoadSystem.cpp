#include "game/saves/GameLoadSystem.h"

#include <algorithm>

#include "engine/storage/Preferences.h"
#include "game/content/CastleUnlocks.h"
#include "game/entities/ComponentTexts.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Guid.h"
#include "game/lib/Logger.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/SettingUp.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/land/WorldBuilder.h"
#include "game/rules/prestige/ContentVersionManager.h"
#include "game/rules/stash/Boosters.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveGameInfoExt.h"
#include "game/saves/SavePreloader.h"
#include "game/saves/SaveUpgrades.h"

namespace game {
namespace {

template <class E>
void DestroyAll(Context<E>& context) {
    for (E* entity : context.GetEntities()) {
        if (context.HasEntity(entity)) context.DestroyEntity(entity);
    }
}

template <class E>
void DestroyAll(Context<E>& context, const std::type_identity_t<Matcher<E>>& kind) {
    for (E* entity : context.GetGroup(kind)->GetEntities()) context.DestroyEntity(entity);
}

bool IsResetUnderWay(GameEventsContext& events) {
    return events.GetGroup(GameEventsMatcher::ResetGameEvent)->count() > 0;
}

/// More than one technology at a time cannot be researched, and nothing that asks for it would work.
void KeepFirstResearch(GameMetaStateContext& meta) {
    const auto active = meta.GetGroup(GameMetaStateMatcher::TechResearchActive)->GetEntities();
    bool isFirst = true;
    for (GameMetaStateEntity* research : active) {
        if (!std::exchange(isFirst, false)) research->isTechResearchActive(false);
    }
}

void LoadGameStateToContext(GameContext& game, const SaveGame& save) {
    game.ResetCreationIndex();
    for (const SavedEntity& entity : save.Data) {
        if (!entity.components.empty()) entity.CreateIn(game);
    }
}

/// Saves from before the content had versions tell it only in their log.
void EnsureContentVersion(GameMetaStateContext& meta) {
    if (meta.hasContentVersion()) return;
    const GameMetaStateEntity* last = TransactionTools::GetLastTxWithContentVersionInContext(meta);
    const int version = last ? last->txContentVersion().GetContentIdValue() : -1;
    if (version == -1) return Logger::Debug("Not setting content version.");
    meta.SetContentVersion(version);
    Logger::Debug(Format("Created content version entity from tx with value {0}", version));
}

void ActivateContent(Contexts& contexts) {
    if (contexts.gameMetaState->hasContentVersion()) {
        ContentVersionManager::SwitchToPersistedContentVersion(contexts);
    } else {
        ContentVersionManager::PersistCurrentlyLoadedContentVersion(contexts);
    }
}

/// A building keeps none of what it neither makes nor uses up.
void ClearForeignStocks(GameContext& game) {
    const auto makers = game.GetGroup(GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::ResourceTable));
    for (GameEntity* maker : makers->GetEntities()) {
        const auto isForeign = [maker](ResourceType type) {
            return maker->resourceProducer().AmountPerSecond[type] == 0 &&
                   !(maker->hasResourceConverter() && maker->resourceConverter().ConsumptionPerSecond[type] > 0);
        };
        ResourceList& stock = maker->resourceTable().Amount;
        const ResourceList held = stock.Copy();
        for (const auto& [type, amount] : held) {
            if (amount > 0 && isForeign(type)) stock.SetResource(type, 0);
        }
    }
}

void EnsureTerrain(Contexts& contexts) {
    GameContext& game = *contexts.game;
    if (!game.hasTerrainData()) {
        Analytics::LogException(std::runtime_error("NoTerrainDataInSaveGame"));
        Logger::Error("Missing terrain");
        WorldBuilder::CreateTerrainData(contexts);
    }
    TerrainTools::CreateTerrainGridsFromEntities(game);
}

void UnlockWhatTheCastleBrings(Contexts& contexts) {
    if (!contexts.gameMetaState->hasContentLockState()) return;
    const GameEntity* castle = GridEntityExt::GetCastleCell(*contexts.game);
    CastleUnlocks::ProcessCastleUnlocks(contexts, castle && castle->hasLevel() ? castle->level().Data : 1);
}

void TellTime(Contexts& contexts, const SaveGame& save) {
    if (!contexts.appState->hasNtpTimeHandler()) return;
    IdleTimeCalculator& calculator = *contexts.appState->ntpTimeHandler().TimeCalculator;
    const IdleTimeCalculator::SavedTime time{save.NetTime, save.WallTime, save.HasNetTime};
    if (save.Version < SaveUpgrades::kFirstVersionWithNetTime) calculator.MaxUntrustedDeltaSeconds = 14 * 24 * 3600;
    calculator.FeedLastNtpTimeFromSaveGameIfLocalTimeUntrusted(time);
    calculator.SetLastRewardTimeFromSaveGame(time);
}

}  // namespace

GameLoadSystem::GameLoadSystem(const SystemPlace& place) : contexts_(place.contexts), simulation_(place.simulation) {}

void GameLoadSystem::PreloadMainSaveGame() { SavePreloader::Instance()->Start(); }
bool GameLoadSystem::WillLoadAnySaveGame() { return SaveGameTools::HasSaveGame(); }

void GameLoadSystem::Initialize() {
    GameEventsContext& events = *contexts_.gameEvents;
    Group<GameEventsEntity>* const requests = events.GetGroup(GameEventsMatcher::LoadCustomGameEvent);
    requests_ = requests->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) { Answer(event); });

    const bool isReset = IsResetUnderWay(events);
    if (isReset && requests->count() > 0) throw std::runtime_error("Reset and loadgame at same time");
    if (isReset || (requests->count() == 0 && !WillLoadAnySaveGame())) return;

    const SettingUp settingUp(*contexts_.appState);
    if (requests->count() > 0) {
        LoadRequested(requests->GetEntities().front()->loadCustomGameEvent());
    } else {
        LoadStored();
    }
    const bool isDeveloper = GameSaveSystem::EnsureSaveGameInfo(contexts_).Dm;
    if (isDeveloper || engine::Preferences::Main().GetInt("DM") == 1) contexts_.appState->isDungeonMaster(true);
}

void GameLoadSystem::TearDown() { requests_.End(); }

void GameLoadSystem::LoadStored() {
    const ReadSave read = SavePreloader::Instance()->Take();
    Reload(contexts_, *read.save.game);
    GameSaveSystem::ReuseMemoryOf(read.save.game);
    GameSaveSystem::EnsureSaveGameInfo(contexts_).Dirty |= read.save.tampered;
    if (read.damage.empty()) return;

    Logger::Error("The newest save is damaged, the one before it was loaded: " + read.damage);
    SaveGameTools::PutAsideNewest();
    Notices::Tell(T("Notification/SaveDamaged"), "warning");
}

void GameLoadSystem::LoadRequested(LoadCustomGameEvent& event) {
    const std::shared_ptr<UnpackedSave> read = std::exchange(event.Unpacked, {});
    const UnpackedSave save = read ? std::move(*read) : SaveText::Unpack(event.SaveData);
    Reload(contexts_, *save.game);
    GameSaveSystem::ReuseMemoryOf(save.game);
    SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(contexts_);
    info.Dirty = save.tampered;
    Logger::Debug("Storing version ID in savegame: " + event.VersionId);
    info.VersionId = event.VersionId;
    info.CloudSaveTime = event.Timestamp;
    SaveGameInfoExt::AddToSaveHistory(info, event.Timestamp);
    if (!event.ReapplyCheckpoint) return;
    Logger::Debug("Applying srv checkpoint " + TextOf(*event.ReapplyCheckpoint));
    TransactionTools::ApplyCheckpoint(*contexts_.gameMetaState, *event.ReapplyCheckpoint);
}

/// Runs while the event is being added. It goes once it has done its work: a reset may follow at once. While one is
/// under way, the running game stays.
void GameLoadSystem::Answer(GameEventsEntity& event) {
    const EntityRef<GameEventsEntity> request = &event;
    if (!IsResetUnderWay(*contexts_.gameEvents) && Accept(event.loadCustomGameEvent())) Replace();
    if (request) contexts_.gameEvents->DestroyEntity(request.Get());
}

/// Only a save of a later version stops the game, since the player must update it.
bool GameLoadSystem::Accept(LoadCustomGameEvent& event) {
    if (event.Unpacked) return true;
    try {
        event.Unpacked = std::make_shared<UnpackedSave>(SaveText::Unpack(event.SaveData));
        return true;
    } catch (const ClientTooOldForSaveGameException&) {
        throw;
    } catch (const std::exception& error) {
        Logger::Error(std::string("The running game goes on, since the other one cannot be read: ") + error.what());
        Notices::Tell(T("Notification/SaveRefused"), "warning");
        return false;
    }
}

/// The simulation that begins anew finds the event, and listens to the next ones.
void GameLoadSystem::Replace() {
    const SettingUp settingUp(*contexts_.appState);
    DestroyGame();
    simulation_.TearDown();
    simulation_.Initialize();
}

void GameLoadSystem::DestroyGame() {
    if (contexts_.input->hasSelectedGridCell()) contexts_.input->RemoveSelectedGridCell();
    DestroyAll(*contexts_.game);
    DestroyAll(*contexts_.gameMetaState);
    DestroyAll(*contexts_.resourceCollectors);
    DestroyAll(*contexts_.gameEvents, GameEventsMatcher::TimeLeapEvent);
    DestroyAll(*contexts_.gameEvents, GameEventsMatcher::FastforwardResultEvent);
    // What was still to be done would happen in the other game.
    DestroyAll(*contexts_.gameEvents, GameEventsMatcher::BuildEvent);
    using M = InputMatcher;
    DestroyAll(*contexts_.input, M::AnyOf(M::BuildInputCommand, M::DestroyBuildingInputCommand,
                                          M::CancelConstructionInputCommand, M::BuyCollectionAutomationInputCommand,
                                          M::BuyProductionAutomationInputCommand, M::AttackBanditInputCommand));
}

void GameLoadSystem::Reload(Contexts& contexts, SaveGame& save) {
    LoadGameStateToContext(*contexts.game, save);
    LoadMetaStateToContext(*contexts.gameMetaState, save);
    SaveUpgrades::Apply(contexts, save);
    ActivateContent(contexts);

    SaveUpgrades::RepairCarts(contexts, save);
    TransactionTools::EnsureInitialCheckpoint(*contexts.gameMetaState);
    TransactionTools::ReattachBoostsToItemsAndCheckExpiration(contexts);
    ClearForeignStocks(*contexts.game);
    EnsureTerrain(contexts);
    UnlockWhatTheCastleBrings(contexts);
    TellTime(contexts, save);
    contexts.appState->ReplaceSolverStats(save.LastUsedLpScale);
    EnsureRuntimeSaveId(contexts);
    ContentVersionManager::SwitchToLatestUncriticalContentVersion(contexts);

    Analytics::LogEvent("SaveGameAction", "action", "GameLoadSystem.Reload");
    Logger::Debug("Posting load event");
    contexts.gameEvents->CreateEntity()->AddGameLoadedEvent(std::make_shared<SaveGame>(save));
}

void GameLoadSystem::LoadMetaStateToContext(GameMetaStateContext& meta, const SaveGame& save) {
    meta.ResetCreationIndex();
    for (const SavedEntity& entity : save.GameMetaState) entity.CreateIn(meta);
    TransactionTools::RepairLog(meta);
    KeepFirstResearch(meta);
    EnsureContentVersion(meta);
}

void GameLoadSystem::EnsureRuntimeSaveId(Contexts& contexts) {
    if (!contexts.gameMetaState->hasSaveGameRuntimeId()) contexts.gameMetaState->SetSaveGameRuntimeId(NewGuid());
}

SYSTEM(GameLoadSystem)

}  // namespace game
