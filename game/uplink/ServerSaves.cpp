#include "game/uplink/ServerSaves.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/storage/Preferences.h"
#include "engine/text/TextPieces.h"
#include "engine/time/DateText.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveGameInfoExt.h"
#include "game/saves/SaveGameTools.h"
#include "game/saves/SaveText.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/HardReset.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

Contexts& Game() { return Contexts::sharedInstance(); }

void LogAction(std::string_view action) { Analytics::LogEvent("SaveGameAction", "action", action); }

bool IsThere(const Matcher<GameEventsEntity>& event) { return Game().gameEvents->GetGroup(event)->count() > 0; }

bool HasInfo(const SaveGame& save) {
    const auto* const info = &GameMetaStateEntity::Info().components[GameMetaStateComponentsLookup::SaveGameInfo];
    return std::ranges::any_of(save.GameMetaState, [&](const SavedEntity& entity) {
        return std::ranges::find(entity.components, info, &SavedEntity::Component::info) != entity.components.end();
    });
}

/// Whether the backend, whose newest save has this version, lacks something of the running game: the device has played
/// on since, uploaded to another backend, or this one has lost what it had. A tutorial is not worth keeping.
bool HasNewsFor(const std::string& version) {
    constexpr double kSavedAtOnce = 10;
    const auto saved = SaveGameTools::LastSaved();
    if (!saved || !CreateNewQuestsSystem::IsTutorialComplete(Game())) return false;
    const SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(Game());
    const bool isElsewhere =
        engine::Preferences::Secrets().GetString(UplinkKeys::kUploadedTo) != BackendChoice::Address();
    return isElsewhere || info.VersionId > version ||
           std::abs((*saved - info.CloudSaveTime).TotalSeconds()) > kSavedAtOnce;
}

/// The backend refuses the running game, and keeps what it refuses.
void KeepBeside() {
    const auto land = static_cast<int>(Game().game->GetGroup(GameMatcher::PlayerOwned)->count());
    std::string save = SaveText::Pack(SaveText::ToJson(*GameSaveSystem::TakeSnapshot(Game())));
    auto request =
        std::make_shared<SaveGameRequestData>(SaveToCloudSystem::CreateSaveRequest(std::move(save), land, &Game()));
    request->LastSaveVersionId = "0";  // it goes on from nothing that is there
    Uplink::Instance()->Queue().AddRequest(RequestType::SaveGame, std::move(request));
}

}  // namespace

void ServerSaves::OnCreated() {
    SceneSingleton::OnCreated();
    Uplink& uplink = *Uplink::Instance();
    Keep(uplink.LoginSuccessful.Subscribe([this](const auto& login) { CheckForSavegameConflict(login); }));
    if (const LoginResponseData* const login = uplink.LastLoginResponse()) CheckForSavegameConflict(*login);
}

void ServerSaves::CheckForSavegameConflict(const LoginResponseData& login) {
    GameMetaStateContext& meta = *Game().gameMetaState;
    const SaveGameInfo* const info = meta.hasSaveGameInfo() ? &meta.saveGameInfo() : nullptr;
    const std::string version = info ? info->VersionId : "";
    const engine::DateTimeOffset start = info ? info->SaveStart : engine::DateTimeOffset();
    const std::string device = SaveGameTools::GetDeviceId();
    Logger::Debug(Format("Login Result: Local Id: {0} Version: {1} Start: {2} Remote Id: {3} Version {4} Start {5}",
                         device, version, ToText(start), login.SaveGameDeviceId, login.SaveGameVersionCode,
                         login.SaveGameStart ? ToText(*login.SaveGameStart) : ""));

    const bool isOtherStart = login.SaveGameStart && *login.SaveGameStart != start;
    const bool isOtherVersion = !login.SaveGameDeviceId.empty() && version != login.SaveGameVersionCode;
    if (isOtherStart || (isOtherVersion && login.SaveGameDeviceId != device)) {
        LogAction("ConflictRequestReload");
        Logger::Debug("Login Result: Requesting Load.");
        isKeptBeside_ = HasNewsFor(login.SaveGameVersionCode);
        if (isKeptBeside_) KeepBeside();
        ForceDownloadServerSave(false);
    } else if (isOtherVersion && info &&
               // Without a version the answer to the first upload has never come.
               (version.empty() || SaveGameInfoExt::IsServerTimestampNewer(*info, login.SaveGameVersionCode))) {
        LogAction("ServerSaveNewerForceSync");
        Logger::Debug("Login Result: Requesting Save to check sync.");
        Game().appState->isForceCloudSyncAfterNextLocalSave(true);
    }
}

void ServerSaves::ForceDownloadServerSave(bool dueToError) {
    Uplink::Instance()->Queue().AddRequest(
        RequestType::LoadGame, std::make_shared<RequestData>(),
        [self = engine::Handle(this), dueToError](const Request& request, const RequestError& error) {
            if (self) self->OnDownloadedSavegame(request, error, dueToError);
        });
}

void ServerSaves::OnDownloadedSavegame(const Request& request, const RequestError& error, bool dueToError) {
    if (error) return;
    const auto answer = std::dynamic_pointer_cast<const LoadGameResponseData>(request.Response);
    if (!answer) return Logger::Debug("OnDownloadedSavegame: Empty Result");
    if (!answer->Error) {
        Logger::Debug("Got cloud savegame from device " + answer->DeviceName);
        LogAction("DownloadedSave");
        if (dueToError) Analytics::LogException(std::runtime_error("ForcedReloadLog"));
        return Unpack(answer);
    }
    GameMetaStateContext& meta = *Game().gameMetaState;
    if (dueToError && meta.hasSaveGameInfo() && !SaveGameInfoExt::HasSuccessfulCloudSave(meta.saveGameInfo())) {
        Logger::Exception(std::runtime_error("Force game reset due to save error and no rollback save on server."));
        LogAction("NoSaveOnServerForceReset");
        StartRoutine(ForceReset());
    } else {
        LogAction("NoSaveOnServerDoNothing");
        Logger::Debug("OnDownloadedSavegame: Server reported no savegame to load");
    }
}

/// Reads it on another thread first: it may be large, or damaged.
void ServerSaves::Unpack(std::shared_ptr<const LoadGameResponseData> answer) {
    LogAction("DownloadedSave.Unpack");
    background_.Start(
        "Downloaded save", [answer](const std::stop_token&) { return SaveText::TryUnpack(answer->SaveGame); },
        [this, answer, number = ++downloads_](const SaveText::Reading& reading) {
            if (number != downloads_) return;  // a later one has come
            if (!reading.save) {
                LogAction("DeserializeError");
                return Logger::Exception(std::runtime_error("The downloaded save cannot be read: " + reading.damage));
            }
            if (!HasInfo(*reading.save->game)) {
                // The next upload takes its place.
                SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(Game());
                info.VersionId = answer->VersionId;
                info.CloudSaveTime = answer->Time;
                Logger::Debug("Ignoring server save due to missing savegame info");
                return LogAction("DownloadedSave.IgnoreMissingData");
            }
            StopRoutine(replacing_);
            replacing_ = StartRoutine(Replace(answer, reading.save));
        });
}

engine::Routine ServerSaves::Replace(std::shared_ptr<const LoadGameResponseData> answer,
                                     std::shared_ptr<UnpackedSave> save) {
    co_await engine::Until(
        [] { return !IsThere(GameEventsMatcher::GameLoadedEvent) && !IsThere(GameEventsMatcher::ResetGameEvent); });
    Game().gameEvents->CreateEntity()->AddLoadCustomGameEvent(answer->SaveGame, answer->VersionId, answer->Time,
                                                              answer->ReapplyCheckpoint, std::move(save));
    LogAction("DownloadedSave.EventPosted");
    GameSaveSystem::RequestManualSave(Game());
    if (std::exchange(isKeptBeside_, false)) TellWhoseGameRuns(answer->DeviceName, true);
}

void ServerSaves::TellWhoseGameRuns(const std::string& device, bool isOwnKept) {
    const std::string text = T("SaveManager/LoadedFromCloud", engine::Literal(device));
    Notices::Announce(T("SaveManager/CloudSave"), isOwnKept ? text + "\n\n" + T("SaveManager/KeptBeside") : text);
}

engine::Routine ServerSaves::ForceReset() {
    co_await engine::Until([] { return !IsThere(GameEventsMatcher::GameLoadedEvent); });
    co_await engine::Until([] { return !Notices::IsAnnouncing(); });
    HardReset::Wipe(Game());
}

}  // namespace game
