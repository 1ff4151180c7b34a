#include "game/saves/GameSaveSystem.h"

#include <algorithm>
#include <atomic>

#include "engine/base/Thread.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "engine/time/Stopwatch.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/AppVersion.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/System.h"
#include "game/rules/prestige/GameReset.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/BootFlags.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveGameTools.h"

namespace game {
namespace {

/// A save on its way to the device.
struct Job {
    Contexts& contexts;
    std::shared_ptr<SaveGame> game;
    int number;
    GameSaveSystem::On thread;
    int run, epoch;  // in which it was begun
    int acts;        // of the player's that it holds and the backend does not
};

// Main thread only.
int saves = 0;        // so far, also those that were forbidden
int newestSaved = 0;  // the highest number that has come to the device
int runs = 0;         // rises with every beginning and end of a simulation: the contexts of the one before may be gone
std::unique_ptr<engine::Thread> writer;  // of the last save that had a thread

engine::Event<>& SaveFailed() {
    static engine::Event<> failed;
    return failed;
}

double Now() { return engine::Clock::Main().RealTimeSinceStart(); }

/// Tells a player who has asked for the save why there will be none.
bool IsForbidden(Contexts& contexts) {
    const auto suppressors = contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities();
    if (suppressors.empty()) return false;
    if (contexts.gameEvents->isManualSaveRequestEvent()) {
        std::string reasons;
        for (const AppStateEntity* entity : suppressors) {
            reasons += (reasons.empty() ? "" : ", ") + entity->saveSuppressed().Reason;
        }
        contexts.gameEvents->CreateEntity()->AddManualSaveResultEvent(false, reasons);
    }
    return true;
}

bool Fail(const std::string& problem) {
    const std::string text = "The game could not be saved: " + problem;
    if (engine::Scenes::IsQuitting()) {
        BootFlags::SetSaveFailed();
        throw std::runtime_error(text);  // nobody would see a notice: the terminal and the exit code tell
    }
    Logger::Error(text);
    Notices::Tell(T("Notification/NotSaved"), "warning");
    SaveFailed().Raise();
    return false;
}

void Announce(const Job& job, const std::string& save) {
    Logger::Debug("Saved to device.");
    Analytics::LogEvent("SaveGameAction", "action", "SavedToDevice");
    GameEventsContext& events = *job.contexts.gameEvents;
    GameEventsEntity* event = events.manualSaveRequestEventEntity();
    if (!event || event->hasGameSavedEvent()) event = events.CreateEntity();
    event->AddGameSavedEvent(save, job.game, job.acts);
}

bool Store(const Job& job, const std::string& save) {
    if (job.epoch != SaveGameTools::Epoch()) {
        Logger::Debug(Format("Save {0} skipped, its game has ended", job.number));
        return false;
    }
    if (job.number < newestSaved) {
        Logger::Debug(Format("Save {0} skipped, newer save {1} is present", job.number, newestSaved));
        return false;
    }
    if (!SaveGameTools::SaveDirectToPrefs(save)) return Fail("the device does not take it");
    newestSaved = job.number;
    const bool isThreaded = job.thread == GameSaveSystem::On::ItsOwnThread;
    Logger::Debug(Format("Save written ({0}): {1}", isThreaded ? "threaded" : "unthread", job.number));
    if (job.run == runs) Announce(job, save);
    return true;
}

void AddToFreeze(Contexts& contexts, int change) {
    AppStateContext& appState = *contexts.appState;
    const int saving = appState.hasFreezeSimForSaving() ? appState.freezeSimForSaving().Value : 0;
    appState.ReplaceFreezeSimForSaving(std::max(0, saving + change));
}

/// Runs that can be repeated have the same log each time.
void LogTime(std::string_view step, const engine::Stopwatch& watch) {
    const double seconds = engine::Clock::Main().IsDrivenByHand() ? 0 : watch.Seconds();
    Logger::Debug(std::string(step) + engine::ToText(engine::TimeSpan::FromSeconds(seconds)));
}

std::string Serialized(const SaveGame& game) {
    const engine::Stopwatch watch;
    std::string json = SaveText::ToJson(game);
    LogTime("Serialized in ", watch);
    return json;
}

/// Throws for a game that could not be loaded again: it must not take the place of one that can.
std::string Packed(std::string json) {
    SaveText::Unpack(json);
    const engine::Stopwatch watch;
    json = SaveText::AddChecksumToJson(std::move(json));
    LogTime("Checksum in ", watch);
    return CompressionUtil::CompressToBase64(json);
}

/// The simulation stands still until the save has become a text.
void WriteOnOwnThread(const Job& job) {
    writer.reset();
    AddToFreeze(job.contexts, 1);
    writer = std::make_unique<engine::Thread>("Save", [job](const std::stop_token&) {
        MainThreadDispatcher& main = MainThreadDispatcher::Main();
        const auto attempt = [&main](auto step) {
            try {
                step();
            } catch (const std::exception& error) {
                main.Enqueue([problem = std::string(error.what())] { Fail(problem); });
            }
        };
        std::string json;
        attempt([&] { json = Serialized(*job.game); });
        main.Enqueue([job] {
            if (job.run == runs) AddToFreeze(job.contexts, -1);
        });
        if (json.empty()) return;
        attempt([&] {
            std::string save = Packed(std::move(json));
            Logger::Debug(Format("Save submitted to main thread: {0}", job.number));
            main.Enqueue([job, save = std::move(save)] { Store(job, save); });
        });
    });
    // A run that must be repeatable always stands still for one frame.
    if (engine::Clock::Main().IsDrivenByHand()) writer.reset();
}

bool WriteNow(const Job& job) {
    std::string save;
    try {
        save = Packed(Serialized(*job.game));
    } catch (const std::exception& error) {
        return Fail(error.what());
    }
    return Store(job, save);
}

/// One that is about to start counts already: its item has been used.
bool WasNeverStarted(const GameEntity& entity) {
    if (!entity.hasBoostId() || entity.hasFsmTransition()) return false;
    return !entity.hasFsmData() || entity.fsmData().State == FsmData_FsmState::Ready;
}

/// The last save that was made or loaded. Its memory serves the next one, once nobody else holds it.
std::shared_ptr<SaveGame>& Spare() {
    static std::shared_ptr<SaveGame> spare;
    return spare;
}

/// `choose` answers whom the save has in an entity's place, or none.
template <class E, class Choose>
void CopyEntities(const Context<E>& context, std::vector<SavedEntity>& list, Choose choose) {
    size_t count = 0;
    for (const E* entity : context.GetEntities()) {
        if (count == list.size()) list.emplace_back();
        const E* const saved = choose(*entity);
        const bool isInSave = saved && list[count].Take(*saved, E::Info()) && !list[count].components.empty();
        if (isInSave) ++count;
    }
    list.resize(count);
}

std::shared_ptr<SaveGame> CopyOf(Contexts& contexts, bool withIdleBoosts, std::shared_ptr<SaveGame> memory) {
    const auto save = memory ? std::move(memory) : std::make_shared<SaveGame>();
    *save = {.Data = std::move(save->Data), .GameMetaState = std::move(save->GameMetaState)};
    save->Version = SaveGame::kFormatVersion;
    save->AppPackageVersion = kAppPackageVersion;
    save->AppVersion = kAppVersion;
    if (contexts.appState->hasSolverStats())
        save->LastUsedLpScale = contexts.appState->solverStats().LastUsedSolverScale;
    if (contexts.appState->hasNtpTimeHandler()) {
        const auto time = contexts.appState->ntpTimeHandler().TimeCalculator->WriteTimeInfoToSaveGame();
        save->WallTime = time.WallTime;
        save->NetTime = time.NetTime;
        save->HasNetTime = time.HasNetTime;
    }
    CopyEntities(*contexts.game, save->Data, [&](const GameEntity& entity) {
        return withIdleBoosts || !WasNeverStarted(entity) ? &entity : nullptr;
    });
    // A loaded castle's places are filled in the order of the save: its governors stand there as they do in the castle.
    OrderedMap<HexCoord, size_t> saved;
    CopyEntities(*contexts.gameMetaState, save->GameMetaState, [&](const GameMetaStateEntity& entity) {
        if (!entity.hasGridPosition()) return &entity;
        const HexCoord place = entity.gridPosition().Data;
        const auto& here = contexts.gameMetaState->GetEntitiesWithGridPosition(place);
        return here.Contains(&entity) ? here.GetEntities()[saved[place]++] : &entity;
    });
    return save;
}

}  // namespace

GameSaveSystem::GameSaveSystem(Contexts& contexts) : contexts_(contexts) {}

GameSaveSystem::~GameSaveSystem() {
    ++runs;
    writer.reset();
}

void GameSaveSystem::Initialize() {
    if (listening_.empty()) Subscribe();
    ++runs;
    SaveGameTools::EndEpoch();
    contexts_.appState->ReplaceFreezeSimForSaving(0);
}

void GameSaveSystem::Subscribe() {
    const auto listen = [this](auto& event, auto react) {
        listening_.push_back(event.Subscribe([this, react](auto& entity, auto&&...) {
            if (!contexts_.appState->isGameIsSettingUp()) react(entity);
        }));
    };
    GameEventsContext& events = *contexts_.gameEvents;
    listen(contexts_.game->GetGroup(GameMatcher::PlayerOwned)->OnEntityAdded,
           [this](GameEntity&) { TryTimeBasedSave(2, false); });
    listen(events.GetGroup(GameEventsMatcher::ApplyFastforwardResultEvent)->OnEntityRemoved, [this](GameEventsEntity&) {
        const auto transactions = TransactionTools::GetTransactionsAfterLastCheckpoint(*contexts_.gameMetaState);
        if (transactions.size() > 1) TryTimeBasedSave(5, false);
    });
    listen(
        contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::Tx)->OnEntityAdded, [this](GameMetaStateEntity& entry) {
            const bool isBoughtChest = entry.hasTxProductId() && entry.tx().Type == Tx_TxType::Gem2Item &&
                                       TxProductIdExt::GetIdType(entry.txProductId().Data) == ProductIdType::LootChest;
            if (isBoughtChest) TryTimeBasedSave(0.1f, true);
        });
    listen(events.GetGroup(GameEventsMatcher::RequestBoostActivationInputCommand)->OnEntityAdded,
           [this](GameEventsEntity& request) { OnBoostRequested(request); });

    // Also while a world is being made.
    listening_.push_back(events.GetGroup(GameEventsMatcher::TickEvent)->OnEntityAdded.Subscribe([this](auto&&...) {
        TryTimeBasedSave(0, false);
    }));
    listening_.push_back(
        events.GetGroup(GameEventsMatcher::ManualSaveRequestEvent)->OnEntityAdded.Subscribe([this](auto&&...) {
            Save(contexts_, On::ThisThread);
        }));
    listening_.push_back(GameReset::Finished.Subscribe([this](Contexts& contexts) {
        if (&contexts == &contexts_) Save(contexts_, On::ThisThread);
    }));
    // What could not be saved is due again.
    listening_.push_back(SaveFailed().Subscribe([this] { nextSave_ = Now(); }));
}

void GameSaveSystem::OnBoostRequested(const GameEventsEntity& request) {
    if (request.isShowRewardedAdRequest()) return;
    const GameEntity* boost = request.requestBoostActivationInputCommand().BoostEntity.Get();
    if (boost && boost->hasBoostId() && BoostIds::IsAdBoost(boost->boostId().Data)) Save(contexts_, On::ThisThread);
}

void GameSaveSystem::TryTimeBasedSave(float delay, bool ignoreMinimumInterval) {
    const double now = Now();
    if (delay > 0) {
        nextSave_ = now + delay;
        if (ignoreMinimumInterval) lastSave_ = now - kMinSaveInterval - 1;
        return;
    }
    const bool isPlanned = nextSave_ > 0 && now > nextSave_, isOverdue = now - lastSave_ > kAutoSaveInterval;
    if (!(isPlanned || isOverdue) || now - lastSave_ <= kMinSaveInterval) return;
    if (!Save(contexts_, On::ItsOwnThread)) return;
    nextSave_ = 0;
    lastSave_ = now;
}

bool GameSaveSystem::Save(Contexts& contexts, On thread) {
    const int number = ++saves;
    if (IsForbidden(contexts)) return false;
    Logger::Debug(Format("Serializing... {0}", number));
    const Job job{contexts,
                  TakeSnapshot(contexts),
                  number,
                  thread,
                  runs,
                  SaveGameTools::Epoch(),
                  EnsureSaveGameInfo(contexts).UnsentActs};
    if (thread == On::ThisThread) return WriteNow(job);
    WriteOnOwnThread(job);
    return true;
}

/// An older request may still stand: only a new one is heard.
void GameSaveSystem::RequestManualSave(Contexts& contexts) {
    contexts.gameEvents->isManualSaveRequestEvent(false);
    contexts.gameEvents->isManualSaveRequestEvent(true);
}

SaveGameInfo& GameSaveSystem::EnsureSaveGameInfo(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasSaveGameInfo()) {
        const auto played = engine::TimeSpan::FromSeconds(GameContextExt::GetGameTime(*contexts.game));
        const engine::DateTimeOffset start = engine::Clock::Main().Now() - played;
        meta.SetSaveGameInfo(start, kAppPackageVersion, std::string(kAppVersion), false, false, "", {}, {}, {}, 0,
                             false, {});
    }
    return meta.saveGameInfo();
}

std::shared_ptr<SaveGame> GameSaveSystem::TakeSnapshot(Contexts& contexts) {
    contexts.gameMetaState->ReplaceCurrentTime(GameContextExt::GetGameTime(*contexts.game));
    SaveGameInfo& info = EnsureSaveGameInfo(contexts);
    TransactionTools::EnsureInitialCheckpoint(*contexts.gameMetaState);
    info.Dm |= contexts.appState->isDungeonMaster();
    if (info.Dm) engine::Preferences::Main().SetInt("DM", 1);
    std::shared_ptr<SaveGame>& spare = Spare();
    if (spare.use_count() > 1) spare = nullptr;
    std::atomic_thread_fence(std::memory_order_acquire);  // another thread may have been the last to read it
    return spare = CopyOf(contexts, false, std::move(spare));
}

void GameSaveSystem::ReuseMemoryOf(std::shared_ptr<SaveGame> save) { Spare() = std::move(save); }

std::shared_ptr<const SaveGame> GameSaveSystem::CopyForReport(Contexts& contexts) {
    return CopyOf(contexts, true, nullptr);
}

std::string GameSaveSystem::InstantSaveToJsonNoTamperProtection(Contexts& contexts) {
    return SaveText::ToJson(*CopyForReport(contexts));
}

SYSTEM(GameSaveSystem)

}  // namespace game
