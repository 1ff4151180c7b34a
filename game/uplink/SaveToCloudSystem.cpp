#include "game/uplink/SaveToCloudSystem.h"

#include <cmath>
#include <limits>

#include "engine/device/DeviceModel.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Logger.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/System.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/ConsentWrapper.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGameInfoExt.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/ServerSaves.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

constexpr float kNever = std::numeric_limits<float>::lowest();
constexpr double kDay = 24 * 3600;
constexpr int kLandWorthKeeping = 4;

float RealTime() { return static_cast<float>(engine::Clock::Main().RealTimeSinceStart()); }

void LogAction(std::string_view action) { Analytics::LogEvent("SaveGameAction", "action", action); }

/// What has come of a save, for those who watch over all players.
void LogResult(std::string_view result, std::string_view exception) {
    Analytics::LogEvent("SaveGameAction", "result", result);
    if (!exception.empty()) Logger::Exception(std::runtime_error(std::string(exception)));
}

/// The rules' clock where there is one.
engine::DateTimeOffset TrustedNow(Contexts& contexts) {
    if (!contexts.appState->hasNtpTimeHandler()) return engine::Clock::Main().Now();
    return contexts.appState->ntpTimeHandler().TimeCalculator->GetCurrentTimeClamped();
}

/// Also when the clock was set back a little since; a time that is far ahead was never true.
bool IsLessThanADayAgo(engine::DateTimeOffset time, engine::DateTimeOffset now) {
    return std::abs((now - time).TotalSeconds()) < kDay;
}

/// An upload to another backend keeps nothing safe on this one. Whoever has signed in gives the machine whose key he
/// used a day to bring its kingdom, before his own may fill the empty place.
bool IsUploadedForToday(Contexts& contexts) {
    const engine::Preferences& secrets = engine::Preferences::Secrets();
    const engine::DateTimeOffset now = engine::Clock::Main().Now();
    const auto signedIn =
        engine::DateTimeOffset::FromUnixSeconds(std::atoll(secrets.GetString(UplinkKeys::kSignedInAt).c_str()));
    if (IsLessThanADayAgo(signedIn, now)) return true;
    const bool isThere =
        secrets.Has(UplinkKeys::kUploadedTo) && secrets.GetString(UplinkKeys::kUploadedTo) == BackendChoice::Address();
    if (!isThere || !contexts.gameMetaState->hasSaveGameInfo()) return false;
    // That is the server's time, and the device's clock may be days behind it.
    AppStateContext& app = *contexts.appState;
    return IsLessThanADayAgo(contexts.gameMetaState->saveGameInfo().CloudSaveTime,
                             app.hasNtpTimeHandler() ? app.ntpTimeHandler().TimeCalculator->GetCurrentTime() : now);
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
    Group<GameEventsEntity>* const saved = contexts_.gameEvents->GetGroup(GameEventsMatcher::GameSavedEvent);
    saves_ = saved->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) { OnSaved(event); });
}

void SaveToCloudSystem::TearDown() {
    saves_.End();
    watch_.reset();
    contexts_.appState->ReplaceLastCloudSave(kNever);
    saveInProgress_ = false;
}

void SaveToCloudSystem::OnSaved(GameEventsEntity& event) {
    if (engine::Scenes::IsQuitting()) return;  // nothing is sent any more
    const std::string save = event.gameSavedEvent().SaveData;
    event.isManualSaveRequestEvent() ? UploadAsAsked(save) : UploadWhenDue(save);
}

void SaveToCloudSystem::UploadWhenDue(const std::string& save) {
    AppStateContext& app = *contexts_.appState;
    GameMetaStateContext& meta = *contexts_.gameMetaState;
    if (saveInProgress_) return;
    if (app.isAppSuspended()) {
        Logger::Debug("Skipping daily save upload - app suspending");
        return LogAction("SkipDailyUploadAppSuspending");
    }
    if (!app.isForceCloudSyncAfterNextLocalSave() && !TransactionTools::HasUnconfirmedChest(meta)) {
        const bool isWorthIt = (meta.hasPrestige() && meta.prestige().Value != 0) || OwnedLand() > kLandWorthKeeping;
        if (!isWorthIt || IsUploadedForToday(contexts_)) return;
        if (RealTime() - app.lastCloudSave().LastSaveEngineSecond < kSaveDelaySeconds) return;
    }
    app.ReplaceLastCloudSave(RealTime() - kSaveDelaySeconds - 30);
    LogAction("AutoSaveDaily");
    app.isForceCloudSyncAfterNextLocalSave(false);
    SendSave(save);
}

void SaveToCloudSystem::UploadAsAsked(const std::string& save) {
    AppStateContext& app = *contexts_.appState;
    if (saveInProgress_) return Tell(false, Result::kStillSaving);
    if (app.isAppSuspended()) {
        Logger::Debug("Skipping manual save upload - app suspending");
        return LogAction("SkipAutoUploadAfterManualSaveRequest");
    }
    app.ReplaceLastCloudSave(RealTime() - kSaveDelaySeconds - 5);
    LogAction("AutoUploadAfterManualSaveRequest");
    SendSave(save);
    app.isForceCloudSyncAfterNextLocalSave(false);
    Tell(true, Result::kSaving);
}

void SaveToCloudSystem::SendSave(const std::string& save) {
    saveInProgress_ = true;
    auto request = std::make_shared<SaveGameRequestData>(CreateSaveRequest(save, OwnedLand(), &contexts_));
    // Under another device id the next start would take this save for that of another machine.
    engine::Preferences::Main().Save();
    Uplink::Instance()->Queue().AddRequest(
        RequestType::SaveGame, std::move(request),
        [this, alive = std::weak_ptr(alive_)](const Request& request, const RequestError& error) {
            if (alive.expired()) return;
            // Only after all of it, the device's own save too: until a chest is confirmed each save is sent.
            const std::shared_ptr<void> whenHandled(nullptr, [this](void*) { saveInProgress_ = false; });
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
    contexts_.appState->ReplaceLastCloudSave(RealTime());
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
    } else {
        LogResult("sync error - generic", "sync error - generic");
        ServerSaves::TellWhoseGameRuns(answer.OtherDevice, !answer.SavegameMissing);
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
    ServerSaves::Instance()->ForceDownloadServerSave(answer.CheckpointFail);
    Tell(false, "Found savegame from device " + answer.OtherDevice + ". Fetching...");
}

void SaveToCloudSystem::OnAccepted(const SaveGameResponseData& answer) {
    if (answer.Checkpoint) {
        Logger::Debug(Format("Applying checkpoint {0}", answer.Checkpoint->CpId));
        TransactionTools::ApplyCheckpoint(*contexts_.gameMetaState, *answer.Checkpoint);
    }
    Logger::Debug("Server saved game with vcode " + answer.VersionCode);
    SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(contexts_);
    info.VersionId = answer.VersionCode;
    info.CloudSaveTime = TrustedNow(contexts_);
    SaveGameInfoExt::AddToSaveHistory(info, info.CloudSaveTime);
    engine::Preferences::Secrets().SetString(UplinkKeys::kUploadedTo, BackendChoice::Address());
    Tell(true, Result::kSaved);
    GameSaveSystem::Save(contexts_, GameSaveSystem::On::ThisThread);
    LogResult(Format("checkpoint set and saved s:{0} c:{1}", answer.Checkpoint ? answer.Checkpoint->CpId : -1,
                     LatestCheckpointId(contexts_)),
              "");
}

void SaveToCloudSystem::Tell(bool ok, std::string result) {
    contexts_.gameEvents->CreateEntity()->AddManualSaveResultEvent(ok, std::move(result));
}

int SaveToCloudSystem::OwnedLand() const {
    return static_cast<int>(contexts_.game->GetGroup(GameMatcher::PlayerOwned)->count());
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
    const std::string json = GameSaveSystem::InstantSaveToJsonNoTamperProtection(contexts);
    if (json.empty()) return;
    using Type = ErrorSaveRequestData::Type;
    auto report = std::make_shared<ErrorSaveRequestData>();
    report->SaveGameData = CreateSaveRequest(CompressionUtil::CompressToBase64(json), 0, &contexts);
    report->Reason = success ? "TooEasy" : "TooHard";
    report->ErrorType = success ? Type::GovernorEasy : Type::GovernorHard;
    report->Data = std::move(data);
    Uplink::Instance()->Queue().AddRequest(RequestType::ErrorSave, std::move(report));
}

SYSTEM(SaveToCloudSystem)

}  // namespace game
