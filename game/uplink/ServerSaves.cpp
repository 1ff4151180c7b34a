#include "game/uplink/ServerSaves.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/input/Input.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/text/TextPieces.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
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
#include "game/uplink/AccountHandler.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/HardReset.h"
#include "game/uplink/PlayersGame.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

Contexts& Game() { return Contexts::sharedInstance(); }

void LogAction(std::string_view action) { Analytics::LogEvent("SaveGameAction", "action", action); }

bool IsThere(const Matcher<GameEventsEntity>& event) { return Game().gameEvents->GetGroup(event)->count() > 0; }

/// None in saves from the first days.
const SaveGameInfo* InfoOf(const SaveGame& save) {
    const auto* const info = &GameMetaStateEntity::Info().components[GameMetaStateComponentsLookup::SaveGameInfo];
    for (const SavedEntity& entity : save.GameMetaState) {
        const auto found = std::ranges::find(entity.components, info, &SavedEntity::Component::info);
        if (found != entity.components.end()) return &As<SaveGameInfo>(found->values.get());
    }
    return nullptr;
}

/// Whether the backend, whose newest save has this version, lacks something of the running game: the player has acted
/// since, it was uploaded to another backend, or this one has lost what it had. A tutorial is not worth keeping, and
/// his own game waits for who has signed in.
bool HasNewsFor(const std::string& version) {
    if (!CreateNewQuestsSystem::IsTutorialComplete(Game()) || PlayersGame::IsOwnRunning(Game())) return false;
    const SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(Game());
    const bool isElsewhere =
        engine::Preferences::Secrets().GetString(UplinkKeys::kUploadedTo) != BackendChoice::Address();
    return isElsewhere || info.VersionId > version || info.UnsentActs > 0;
}

/// Where the running game is kept. Another player has others, and another game of his another one.
std::string Slot() { return AwsUplink::Instance()->SaveId() + AwsUplink::Instance()->SavePw(); }

int OwnedLand() { return GameContextExt::GetTotalLandAmount(*Game().game); }

/// Whether the other game is the same kingdom, but does not go on from the running one's last cloud save: a backend
/// that has lost its file may have got it anew from a machine that was behind. Earlier versions did not note it.
bool HasLeftOut(const LoadGameResponseData& other, const SaveGame& save) {
    const SaveGameInfo& own = GameSaveSystem::EnsureSaveGameInfo(Game());
    const SaveGameInfo* const others = InfoOf(save);
    if (!others || others->SaveStart != own.SaveStart || others->LastUploads.empty()) return false;
    return std::ranges::any_of(own.LastUploads, [&](const auto& upload) {
        const auto& [device, version] = upload;
        return version == own.VersionId && device != other.DeviceId &&
               others->LastUploads.ValueOr(device, "") < version;
    });
}

/// Whether the running game has more prestige than the other, or as much and more land.
bool IsAheadOf(const LoadGameResponseData& other, const SaveGame& save) {
    GameMetaStateContext& meta = *Game().gameMetaState;
    const double own = meta.hasPrestige() ? meta.prestige().Value : 0, others = std::atof(other.Prestige.c_str());
    if (std::abs(own - others) > 1e-6 * own) return own > others;
    const auto* const owned = &GameEntity::Info().components[GameComponentsLookup::PlayerOwned];
    const auto land = std::ranges::count_if(save.Data, [&](const SavedEntity& entity) {
        return std::ranges::find(entity.components, owned, &SavedEntity::Component::info) != entity.components.end();
    });
    return OwnedLand() > land;
}

}  // namespace

void ServerSaves::OnCreated() {
    SceneSingleton::OnCreated();
    Uplink& uplink = *Uplink::Instance();
    Keep(uplink.LoginSuccessful.Subscribe([this](const auto& login) { CheckForSavegameConflict(login); }));
    if (const LoginResponseData* const login = uplink.LastLoginResponse()) CheckForSavegameConflict(*login);
    Keep(engine::Input::PointerDown().Subscribe([this](const auto&) { OnTouch(); }));
    // The link hears of it first, and knows the own save again.
    Keep(AccountHandler::Instance()->AuthTokenRemoved.Subscribe([this](const auto&) { BringOwnBack(); }));
    BringOwnBack();  // the program may have ended in the middle of a sign-out
}

void ServerSaves::OnFocus(bool focused) {
    if (focused) AskWhoHasPlayed();
}

void ServerSaves::OnTouch() {
    constexpr double kAway = 60;
    const double now = engine::Clock::Main().RealTimeSinceStart();
    if (now - std::exchange(lastTouch_, now) >= kAway) AskWhoHasPlayed();
}

/// The login's answer tells. Nobody waits for it.
void ServerSaves::AskWhoHasPlayed() {
    constexpr double kFresh = 5;
    if (BackendChoice::IsBuiltIn()) return;
    Uplink::Instance()->ResetErrorBackoff();
    Uplink::Instance()->SendInitialLogin(false, kFresh);
}

/// The game of the player who was signed in goes on wherever he plays it. This machine begins anew with its own.
void ServerSaves::BringOwnBack() {
    GameMetaStateContext& meta = *Game().gameMetaState;
    if (PlayersGame::IsSignedIn() || !meta.hasSaveGameInfo() || !meta.saveGameInfo().IsGuest) return;
    meta.saveGameInfo().IsGuest = false;
    if (PlayersGame::BringOwnBack(Game())) engine::Scenes::Load(0);
}

/// The backend refuses the running game, and keeps what it refuses.
void ServerSaves::KeepBeside() {
    std::string save = SaveText::Pack(SaveText::ToJson(*GameSaveSystem::TakeSnapshot(Game())));
    auto request = std::make_shared<SaveGameRequestData>(
        SaveToCloudSystem::CreateSaveRequest(std::move(save), OwnedLand(), &Game()));
    request->LastSaveVersionId = "0";  // it goes on from nothing that is there
    Uplink::Instance()->Queue().AddRequest(RequestType::SaveGame, std::move(request));
    NoteKept(GameSaveSystem::EnsureSaveGameInfo(Game()).UnsentActs);
    isToBeTold_ = true;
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
    // The backend inside the game may know this device by an earlier id. From a server an older save is taken, too: the
    // player may have chosen it elsewhere.
    const bool isPast = BackendChoice::IsBuiltIn() && info &&
                        info->LastUploads.ValueOr(login.SaveGameDeviceId, "") >= login.SaveGameVersionCode;
    if (isOtherStart || (isOtherVersion && !isPast && login.SaveGameDeviceId != device)) {
        LogAction("ConflictRequestReload");
        Logger::Debug("Login Result: Requesting Load.");
        keptActs_.reset();
        isToBeTold_ = false;
        if (HasNewsFor(login.SaveGameVersionCode)) KeepBeside();
        ForceDownloadServerSave(false);
        return;
    }
    if (login.SaveGameStart) PlayersGame::NoteStored(Game());  // the same kingdom
    if (isOtherVersion && info &&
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
void ServerSaves::Unpack(const std::shared_ptr<const LoadGameResponseData>& answer) {
    LogAction("DownloadedSave.Unpack");
    background_.Start(
        "Downloaded save", [answer](const std::stop_token&) { return SaveText::TryUnpack(answer->SaveGame); },
        [this, answer, number = ++downloads_, slot = Slot()](const SaveText::Reading& reading) {
            if (number != downloads_) return;  // a later one has come
            if (!reading.save) {
                LogAction("DeserializeError");
                return Logger::Exception(std::runtime_error("The downloaded save cannot be read: " + reading.damage));
            }
            if (!InfoOf(*reading.save->game)) {
                // The next upload takes its place.
                SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(Game());
                info.VersionId = answer->VersionId;
                info.CloudSaveTime = answer->Time;
                Logger::Debug("Ignoring server save due to missing savegame info");
                return LogAction("DownloadedSave.IgnoreMissingData");
            }
            StopRoutine(replacing_);
            replacing_ = StartRoutine(Replace(answer, reading.save, slot));
        });
}

engine::Routine ServerSaves::Replace(std::shared_ptr<const LoadGameResponseData> answer,
                                     std::shared_ptr<UnpackedSave> save, std::string slot) {
    co_await engine::Until(
        [] { return !IsThere(GameEventsMatcher::GameLoadedEvent) && !IsThere(GameEventsMatcher::ResetGameEvent); });
    if (slot != Slot()) co_return;  // the player has signed in or out meanwhile, or chosen another game
    if (PlayersGame::IsOwnRunning(Game())) {
        PlayersGame::PutOwnAside(Game());
    } else if (IsWorthKeeping(*answer, *save->game)) {
        const bool isKept = keptActs_.has_value();
        KeepBeside();
        // Once more: that is answered only when the backend has kept the running game. Whoever plays on meanwhile is
        // not waited for again.
        if (!isKept) co_return ForceDownloadServerSave(false);
    }
    Game().gameEvents->CreateEntity()->AddLoadCustomGameEvent(answer->SaveGame, answer->VersionId, answer->Time,
                                                              answer->ReapplyCheckpoint, std::move(save));
    LogAction("DownloadedSave.EventPosted");
    PlayersGame::SaveLoaded(Game(), answer->DeviceId);
    if (std::exchange(isToBeTold_, false)) TellWhoseGameRuns(answer->DeviceName, true);
    keptActs_.reset();
}

/// Whether the running game has something that neither the other one nor the backend has.
bool ServerSaves::IsWorthKeeping(const LoadGameResponseData& other, const SaveGame& save) const {
    if (!CreateNewQuestsSystem::IsTutorialComplete(Game())) return false;
    if (GameSaveSystem::EnsureSaveGameInfo(Game()).UnsentActs > keptActs_.value_or(0)) return true;
    return !keptActs_ && (IsAheadOf(other, save) || HasLeftOut(other, save));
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
