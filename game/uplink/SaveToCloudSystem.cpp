#include "game/uplink/SaveToCloudSystem.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/device/DeviceModel.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/ComponentTexts.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Logger.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/ConsentWrapper.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGameInfoExt.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/PlayersGame.h"
#include "game/uplink/ServerSaves.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

constexpr float kNever = std::numeric_limits<float>::lowest();
constexpr double kDay = 24 * 3600;
constexpr double kRest = 15;  // after the player's last act
constexpr int kLandWorthKeeping = 4;

double Now() { return engine::Clock::Main().RealTimeSinceStart(); }
float RealTime() { return static_cast<float>(Now()); }

void LogAction(std::string_view action) { Analytics::LogEvent("SaveGameAction", "action", action); }

/// What has come of a save, for those who watch over all players.
void LogResult(std::string_view result, std::string_view exception) {
    Analytics::LogEvent("SaveGameAction", "result", result);
    if (!exception.empty()) Logger::Exception(std::runtime_error(std::string(exception)));
}

/// Also when the clock was set back a little since; a time that is far ahead was never true.
bool IsLessThanADayAgo(engine::DateTimeOffset time, engine::DateTimeOffset now) {
    return std::abs((now - time).TotalSeconds()) < kDay;
}

/// An upload to another backend keeps nothing safe on this one.
bool IsStoredThere() {
    const engine::Preferences& secrets = engine::Preferences::Secrets();
    return secrets.Has(UplinkKeys::kUploadedTo) &&
           secrets.GetString(UplinkKeys::kUploadedTo) == BackendChoice::Address();
}

bool IsUploadedForToday(Contexts& contexts) {
    if (!IsStoredThere() || !contexts.gameMetaState->hasSaveGameInfo()) return false;
    // That is the backend's time, and the device's clock may be days behind it.
    return IsLessThanADayAgo(contexts.gameMetaState->saveGameInfo().CloudSaveTime,
                             ContextsExt::GetCheckedTime(contexts).value_or(engine::Clock::Main().Now()));
}

/// Whether a server lacks something that the player has done.
bool IsServerBehind(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    return !BackendChoice::IsBuiltIn() && meta.hasSaveGameInfo() && meta.saveGameInfo().UnsentActs > 0;
}

/// Whether the game may be sent without being asked for.
bool MayGoByItself(Contexts& contexts) {
    return !Uplink::Instance()->IsClientTooOld && PlayersGame::MayBeSent(contexts, false);
}
bool IsWorthIt(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    return (meta.hasPrestige() && meta.prestige().Value != 0) ||
           GameContextExt::GetTotalLandAmount(*contexts.game) > kLandWorthKeeping;
}

int LatestCheckpointId(Contexts& contexts) {
    const GameMetaStateEntity* const latest = TransactionTools::GetLatestCheckpoint(*contexts.gameMetaState);
    return latest ? latest->txCp().CpId : -1;
}

}  // namespace

SaveToCloudSystem::SaveToCloudSystem(Contexts& contexts) : contexts_(contexts) {}

void SaveToCloudSystem::Initialize() {
    contexts_.appState->ReplaceLastCloudSave(kNever);
    watch_.emplace(contexts_);
    ContextsExt::NotePlayersAct(contexts_);  // what was not sent before waits as long as what he does now
    listening_.push_back(
        contexts_.appState->GetGroup(AppStateMatcher::PlayersLastAct)->Listen(GroupEvent::Added, [this] { OnAct(); }));
    listening_.push_back(contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::Tx)->Listen(GroupEvent::Added, [this] {
        ContextsExt::NotePlayersAct(contexts_);
    }));
    GameEventsContext& events = *contexts_.gameEvents;
    listening_.push_back(
        events.GetGroup(GameEventsMatcher::TickEvent)->Listen(GroupEvent::Added, [this] { SaveWhenDue(); }));
    listening_.push_back(events.GetGroup(GameEventsMatcher::GameSavedEvent)
                             ->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) { OnSaved(event); }));
}

void SaveToCloudSystem::TearDown() {
    listening_.clear();
    watch_.reset();
    contexts_.appState->ReplaceLastCloudSave(kNever);
    contexts_.appState->isCloudSaveUnderWay(false);
}

void SaveToCloudSystem::OnAct() {
    if (contexts_.appState->isGameIsSettingUp()) return;
    ++GameSaveSystem::EnsureSaveGameInfo(contexts_).UnsentActs;
    if (firstAct_ == 0) firstAct_ = Now();
}

/// Whether a server is behind, and the player rests or has played on for long enough.
bool SaveToCloudSystem::IsDue() {
    const double now = Now(), lastAct = contexts_.appState->playersLastAct().EngineSecond;
    return IsServerBehind(contexts_) && now >= notBefore_ &&
           (now - lastAct >= kRest || now - firstAct_ >= kSaveDelaySeconds);
}

void SaveToCloudSystem::SaveWhenDue() {
    if (Now() < nextSave_ || contexts_.appState->isCloudSaveUnderWay() || !IsDue()) return;
    if (!IsWorthIt(contexts_) || !MayGoByItself(contexts_)) return;
    nextSave_ = Now() + kRest;  // a large game takes its time until it is saved
    GameSaveSystem::Save(contexts_, GameSaveSystem::On::ItsOwnThread);
}

bool SaveToCloudSystem::SendLastActs(Contexts& contexts) {
    if (!IsServerBehind(contexts) || !IsWorthIt(contexts) || !MayGoByItself(contexts)) return false;
    contexts.appState->isForceCloudSyncAfterNextLocalSave(true);
    return GameSaveSystem::Save(contexts, GameSaveSystem::On::ThisThread);
}

void SaveToCloudSystem::OnSaved(GameEventsEntity& event) {
    if (engine::Scenes::IsQuitting()) return;  // nothing is sent any more
    const GameSavedEvent saved = event.gameSavedEvent();
    event.isManualSaveRequestEvent() ? UploadAsAsked(saved) : UploadWhenDue(saved);
}

void SaveToCloudSystem::UploadWhenDue(const GameSavedEvent& saved) {
    AppStateContext& app = *contexts_.appState;
    const bool isForced = app.isForceCloudSyncAfterNextLocalSave();
    const bool isOnlyAnswer = std::exchange(isAnswerToBeStored_, false) && !isForced;
    if (app.isCloudSaveUnderWay() || isOnlyAnswer) return;
    if (app.isAppSuspended()) {
        Logger::Debug("Skipping daily save upload - app suspending");
        return LogAction("SkipDailyUploadAppSuspending");
    }
    if (!MayGoByItself(contexts_)) return;
    if (!isForced && !TransactionTools::HasUnconfirmedChest(*contexts_.gameMetaState)) {
        if (!IsWorthIt(contexts_)) return;
        const bool isFresh = RealTime() - app.lastCloudSave().LastSaveEngineSecond < kSaveDelaySeconds;
        if (BackendChoice::IsBuiltIn() ? isFresh || IsUploadedForToday(contexts_) : IsStoredThere() && !IsDue()) return;
    }
    app.ReplaceLastCloudSave(RealTime() - kSaveDelaySeconds - 30);
    LogAction("AutoSaveDaily");
    SendSave(saved, isForced ? Wish::Awaited : Wish::None);
}

void SaveToCloudSystem::UploadAsAsked(const GameSavedEvent& saved) {
    isAnswerToBeStored_ = false;  // this save holds it too
    AppStateContext& app = *contexts_.appState;
    if (app.isCloudSaveUnderWay()) return Tell(false, Result::kStillSaving);
    if (app.isAppSuspended()) {
        Logger::Debug("Skipping manual save upload - app suspending");
        return LogAction("SkipAutoUploadAfterManualSaveRequest");
    }
    if (!PlayersGame::MayBeSent(contexts_, true)) return Tell(false, Result::kTooSoon);
    app.ReplaceLastCloudSave(RealTime() - kSaveDelaySeconds - 5);
    LogAction("AutoUploadAfterManualSaveRequest");
    SendSave(saved, Wish::Asked);
    Tell(true, Result::kSaving);
}

void SaveToCloudSystem::SendSave(const GameSavedEvent& saved, Wish wish) {
    AppStateContext& app = *contexts_.appState;
    app.isForceCloudSyncAfterNextLocalSave(false);
    app.isCloudSaveUnderWay(true);
    wish_ = wish;
    sentActs_ = saved.Acts;
    firstAct_ = 0;
    const int land = GameContextExt::GetTotalLandAmount(*contexts_.game);
    auto request = std::make_shared<SaveGameRequestData>(CreateSaveRequest(saved.SaveData, land, &contexts_));
    // Under another device id the next start would take this save for that of another machine.
    engine::Preferences::Main().Save();
    Uplink::Instance()->ResetErrorBackoff();  // uploads have a pace of their own
    Uplink::Instance()->Queue().AddRequest(
        RequestType::SaveGame, std::move(request),
        [this, alive = std::weak_ptr(alive_)](const Request& request, const RequestError& error) {
            if (alive.expired()) return;
            // Only after all of it, the device's own save too: until a chest is confirmed each save is sent.
            const std::shared_ptr<void> whenHandled(nullptr,
                                                    [this](void*) { contexts_.appState->isCloudSaveUnderWay(false); });
            notBefore_ = Now() + kSaveDelaySeconds;  // unless it is accepted
            OnAnswer(request, error);
        });
}

SaveGameRequestData SaveToCloudSystem::CreateSaveRequest(std::string save, int land, Contexts* contexts) {
    SaveGameRequestData data;
    data.SaveGame = std::move(save);
    data.Land = land;
    data.DeviceName = engine::DeviceModel();
    data.DeviceId = SaveGameTools::GetDeviceId();
    data.Country = Uplink::Instance()->Country().Country();
    data.AdCookieConsentDate = ConsentWrapper::GetDate();
    data.AdCookieConsentType = ConsentWrapper::GetConsentType();
    data.AdCookieConsentAppVersion = ConsentWrapper::GetAppVersion();
    if (!contexts) return data;
    GameMetaStateContext& meta = *contexts->gameMetaState;
    if (meta.hasPrestige()) data.Prestige = meta.prestige().Value;
    if (meta.hasSaveGameInfo()) data.LastSaveVersionId = meta.saveGameInfo().VersionId;
    if (meta.hasSaveGameRuntimeId()) data.RequestId = meta.saveGameRuntimeId().Id;
    return data;
}

void SaveToCloudSystem::OnAnswer(const Request& request, const RequestError& error) {
    if (error) {
        LogResult(error.summary, error.summary);
        return Tell(false, error.IsDiscarded() ? Result::kDiscarded : Result::kServerError);
    }
    const std::string& game = static_cast<const SaveGameRequestData&>(*request.Payload).RequestId;
    GameMetaStateContext& meta = *contexts_.gameMetaState;
    const std::string current = meta.hasSaveGameRuntimeId() ? meta.saveGameRuntimeId().Id : "";
    if (game != current) {
        Logger::Debug("Save result is for different savegame. result: " + game + ", current game " + current);
        return LogResult("Wrong savegame", "Wrong savegame");
    }
    if (wish_ == Wish::Asked) contexts_.appState->ReplaceLastCloudSave(RealTime());
    const auto* const answer = dynamic_cast<const SaveGameResponseData*>(request.Response.get());
    if (!answer) {
        Logger::Debug("No response for savegame saverequest");
        Tell(false, Result::kServerError);
        return LogResult("Empty response", "Savegame empty response");
    }
    answer->OutOfSyncError ? OnOutOfSync(*answer) : OnAccepted(*answer);
}

void SaveToCloudSystem::OnOutOfSync(const SaveGameResponseData& answer) {
    if (answer.CheckpointFail) {
        LogResult("sync error - checkpoint fail", "sync error - checkpoint fail");
        Notices::Announce(T("SaveManager/SyncError"), T("Error/SyncError"));
    } else if (answer.ClientTooOld) {
        LogResult("sync error - Client too old", "sync error - Client too old for saving");
        Notices::Announce(T("SaveManager/CloudSave"), T("SaveManager/ClientTooOld"));
        Uplink::Instance()->IsClientTooOld = true;
    } else {
        LogResult("sync error - generic", "sync error - generic");
        const bool isKept = !answer.SavegameMissing || !answer.ReplacementPw.empty();
        ServerSaves::TellWhoseGameRuns(answer.OtherDevice, isKept);
    }
    if (answer.SavegameMissing) {
        Logger::Debug("Save failed: savegame missing on server");
        AwsUplink& link = *AwsUplink::Instance();
        if (!answer.ReplacementPw.empty()) {
            LogResult("missing savegame - switch pw", "");
            link.ChangeSavegamePassword(answer.ReplacementPw);
        }
        link.RequestSync();
        LogResult("missing savegame", "missing savegame");
    }
    Logger::Debug("Save failed: Server says need to refresh from server");
    ServerSaves::Instance()->NoteKept(sentActs_);
    ServerSaves::Instance()->ForceDownloadServerSave(answer.CheckpointFail);
    Tell(false, "Found savegame from device " + answer.OtherDevice + ". Fetching...");
}

void SaveToCloudSystem::OnAccepted(const SaveGameResponseData& answer) {
    if (answer.Checkpoint) {
        Logger::Debug("Applying checkpoint " + TextOf(*answer.Checkpoint));
        TransactionTools::ApplyCheckpoint(*contexts_.gameMetaState, *answer.Checkpoint);
    }
    Logger::Debug("Server saved game with vcode " + answer.VersionCode);
    SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(contexts_);
    info.VersionId = answer.VersionCode;
    info.LastUploads[SaveGameTools::GetDeviceId()] = answer.VersionCode;
    info.CloudSaveTime = ContextsExt::GetCheckedTimeClamped(contexts_).value_or(engine::Clock::Main().Now());
    if (wish_ == Wish::Asked) SaveGameInfoExt::AddToSaveHistory(info, info.CloudSaveTime);
    info.UnsentActs = std::max(0, info.UnsentActs - sentActs_);
    notBefore_ = 0;
    PlayersGame::NoteStored(contexts_);
    Tell(true, Result::kSaved);
    // Who waits for it gets it at once. Others play on while a large game is being written.
    isAnswerToBeStored_ = wish_ == Wish::None;
    const auto thread = isAnswerToBeStored_ ? GameSaveSystem::On::ItsOwnThread : GameSaveSystem::On::ThisThread;
    if (!GameSaveSystem::Save(contexts_, thread)) isAnswerToBeStored_ = false;  // nothing may be saved now
    LogResult(Format("checkpoint set and saved s:{0} c:{1}", answer.Checkpoint ? answer.Checkpoint->CpId : -1,
                     LatestCheckpointId(contexts_)),
              "");
}

void SaveToCloudSystem::Tell(bool ok, std::string result) {
    contexts_.gameEvents->CreateEntity()->AddManualSaveResultEvent(ok, std::move(result));
}

std::shared_ptr<ErrorSaveRequestData> SaveToCloudSystem::MakeReport(Contexts* contexts, const Problem& problem) {
    auto report = std::make_shared<ErrorSaveRequestData>();
    report->SaveGameData = CreateSaveRequest(CompressionUtil::CompressToBase64(problem.json), 0, contexts);
    report->ErrorType = problem.type;
    report->Reason = problem.reason;
    report->Messages = problem.messages;
    report->Data1 = problem.data1;
    report->Data2 = problem.data2;
    return report;
}

void SaveToCloudSystem::UploadProblemSavegame(Contexts* contexts, const Problem& problem) {
    if (problem.json.empty()) return;
    Uplink::Instance()->Queue().AddRequest(RequestType::ErrorSave, MakeReport(contexts, problem));
    Logger::FlushLogs();
    Logger::CrashlyticsLog(problem.reason);
    Analytics::LogException(std::runtime_error(std::string(NameOf(problem.type)) + ' ' + problem.reason));
}

void SaveToCloudSystem::UploadGovernorQuestSavegame(Contexts& contexts, bool success,
                                                    OrderedMap<std::string, AnyValue> data) {
    std::string json = GameSaveSystem::InstantSaveToJsonNoTamperProtection(contexts);
    if (json.empty()) return;
    using Type = ErrorSaveRequestData::Type;
    const auto report = MakeReport(&contexts, {.type = success ? Type::GovernorEasy : Type::GovernorHard,
                                               .reason = success ? "TooEasy" : "TooHard",
                                               .json = std::move(json)});
    report->Data = std::move(data);
    Uplink::Instance()->Queue().AddRequest(RequestType::ErrorSave, report);
}

SYSTEM(SaveToCloudSystem)

}  // namespace game
