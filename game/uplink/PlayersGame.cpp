#include "game/uplink/PlayersGame.h"

#include <cmath>

#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

engine::Preferences& Secrets() { return engine::Preferences::Secrets(); }
std::filesystem::path OwnAside() { return engine::Files::DataFolder() / "own-kingdom"; }

bool IsFirstDay() {
    constexpr double kDay = 24 * 3600;
    const auto signedIn = static_cast<double>(std::atoll(Secrets().GetString(UplinkKeys::kSignedInAt).c_str()));
    return std::abs(static_cast<double>(engine::Clock::Main().Now().ToUnixSeconds()) - signedIn) < kDay;
}

}  // namespace

bool PlayersGame::IsSignedIn() { return Secrets().Has(UplinkKeys::kOwnSaveId); }

bool PlayersGame::IsOwnRunning(Contexts& contexts) {
    return IsSignedIn() && Secrets().Has(UplinkKeys::kSignedInAt) &&
           !GameSaveSystem::EnsureSaveGameInfo(contexts).IsGuest;
}

bool PlayersGame::MayBeSent(Contexts& contexts, bool isAsked) {
    if (!IsSignedIn() || GameSaveSystem::EnsureSaveGameInfo(contexts).IsGuest) return true;
    const LoginResponseData* const login = Uplink::Instance()->LastLoginResponse();
    return login && login->SaveGameDeviceId.empty() && (isAsked || !IsFirstDay());
}

void PlayersGame::NoteStored(Contexts& contexts) {
    GameSaveSystem::EnsureSaveGameInfo(contexts).IsGuest = IsSignedIn();
    Secrets().SetString(UplinkKeys::kUploadedTo, BackendChoice::Address());
}

void PlayersGame::SaveLoaded(Contexts& contexts, const std::string& device) {
    NoteStored(contexts);
    SaveGameInfo& info = GameSaveSystem::EnsureSaveGameInfo(contexts);
    info.UnsentActs = 0;
    info.LastUploads[device] = info.VersionId;
    if (BackendChoice::IsBuiltIn()) return GameSaveSystem::RequestManualSave(contexts);
    std::erase(info.CloudSaveHistory, info.CloudSaveTime.ToUnixSeconds());  // the player has sent nothing
    GameSaveSystem::Save(contexts, GameSaveSystem::On::ItsOwnThread);
}

void PlayersGame::PutOwnAside(Contexts& contexts) {
    GameSaveSystem::Save(contexts, GameSaveSystem::On::ThisThread);
    if (!engine::Files::Write(OwnAside(), SaveGameTools::GetStoredSaves().newest))
        Logger::Error("This machine's own game lies at the backend alone");
}

bool PlayersGame::BringOwnBack(Contexts& contexts) {
    auto own = engine::Files::Read(OwnAside());
    if (!own || own->empty()) return false;
    SaveGameTools::EndEpoch();
    if (!SaveGameTools::SaveDirectToPrefs(std::move(*own))) return false;
    contexts.appState->CreateEntity()->AddSaveSuppressed("SignOut");
    ForgetOwnAside();
    return true;
}

void PlayersGame::ForgetOwnAside() { engine::Files::Delete(OwnAside()); }

}  // namespace game
