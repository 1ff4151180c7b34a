#include "game/saves/SaveGameTools.h"

#include <algorithm>
#include <limits>

#include "engine/device/DeviceModel.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/Guid.h"

namespace game {
namespace {

constexpr const char *kSave = "save2", *kSaveBefore = "save2_old", *kDamaged = "save2_damaged", *kBackup = "bak_save5",
                     *kBackupSaveId = "bak_save5_Sid", *kTransition = "0_3_transition_key", *kHardReset = "Hr",
                     *kOnlineSaves = "OnlineSaves", *kDeviceId = "SaveSystem.DeviceId",
                     *kDeviceModel = "SaveSystem.DeviceModel", *kSavedAt = "SavedAt", *kBreaks = "Breaks",
                     *kReplaced = "Replaced";

int epoch = 0;
double lastSaveTime = 0;

engine::Preferences& Stored() { return engine::Preferences::Main(); }

void SetOrDelete(const char* key, std::string save) {
    if (save.empty()) {
        Stored().Delete(key);
    } else {
        Stored().SetString(key, std::move(save));
    }
}

bool IsWhole(const std::string& save) {
    try {
        SaveText::Unpack(save);
        return true;
    } catch (const ClientTooOldForSaveGameException&) {
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

struct SaveViper : engine::Component {
    engine::Routine Wipe(Contexts* contexts) {
        co_await engine::NextFrame();
        SaveGameTools::WipeSaveAndRestart(*contexts);
    }
};

}  // namespace

bool SaveGameTools::HasSaveGame() { return Stored().Has(kSave); }

std::string SaveGameTools::GetSaveGameRaw() { return SaveText::TextOf(Stored().GetString(kSave)); }

bool SaveGameTools::SaveDirectToPrefs(std::string save) {
    const StoredSaves onDisk = GetStoredSaves();
    SetOrDelete(kSaveBefore, onDisk.newest);
    SetOrDelete(kSave, std::move(save));
    for (const char* key : {kBreaks, kReplaced}) Stored().Delete(key);
    const int64_t now = engine::Clock::Main().Now().ToUnixSeconds() + 1;
    Stored().SetInt(kSavedAt, static_cast<int>(std::min<int64_t>(now, std::numeric_limits<int>::max())));
    if (Stored().Save()) {
        lastSaveTime = engine::Clock::Main().RealTimeSinceStart();
        return true;
    }
    SetOrDelete(kSaveBefore, onDisk.before);
    SetOrDelete(kSave, onDisk.newest);
    return false;
}

std::optional<engine::DateTimeOffset> SaveGameTools::LastSaved() {
    const int seconds = HasSaveGame() ? Stored().GetInt(kSavedAt) : 0;
    if (seconds <= 0) return {};
    return engine::DateTimeOffset::FromUnixSeconds(seconds);
}

SaveGameTools::StoredSaves SaveGameTools::GetStoredSaves() {
    return {Stored().GetString(kSave), Stored().GetString(kSaveBefore)};
}

void SaveGameTools::PutAsideNewest() {
    Stored().SetString(kDamaged, Stored().GetString(kSave));
    Stored().SetString(kSave, Stored().GetString(kSaveBefore));
    Stored().Save();
}

void SaveGameTools::TakeFromDamagedPreferences() {
    if (HasSaveGame() || !Stored().WereDamaged()) return;
    std::string save = Stored().DamagedText(kSave);
    if (save.empty()) save = Stored().GetString(kSaveBefore);
    if (!save.empty()) Stored().SetString(kSave, std::move(save));
}

std::string SaveGameTools::OlderSave() {
    const std::string newest = Stored().GetString(kSave), aside = Stored().GetString(kDamaged);
    for (const char* key : {kSaveBefore, kBackup}) {
        std::string save = Stored().GetString(key);
        if (!save.empty() && save != newest && save != aside && IsWhole(save)) return save;
    }
    return {};
}

void SaveGameTools::ReplaceNewest(std::string save) {
    EndEpoch();
    if (!Stored().Has(kReplaced)) Stored().SetString(kDamaged, Stored().GetString(kSave));
    Stored().SetInt(kReplaced, 1);
    SetOrDelete(kSave, std::move(save));
    Stored().Delete(kSaveBefore);
    Stored().Save();
}

void SaveGameTools::CountBreak() {
    Stored().SetInt(kBreaks, Breaks() + 1);
    Stored().Save();
}
int SaveGameTools::Breaks() { return Stored().GetInt(kBreaks); }

void SaveGameTools::BackupSave() {
    for (const char* old : {"bak_save2", "bak_save3", "bak_save4"}) Stored().Delete(old);
    if (Stored().Has(kBackup) || !HasSaveGame()) return;
    const StoredSaves stored = GetStoredSaves();
    Stored().SetString(kBackup, stored.before.empty() || IsWhole(stored.newest) ? stored.newest : stored.before);
    Stored().SetString(kBackupSaveId, engine::Preferences::Secrets().GetString("SaveId"));
    Stored().Save();
}

int SaveGameTools::Epoch() { return epoch; }
void SaveGameTools::EndEpoch() { ++epoch; }

void SaveGameTools::WipeSave(bool keepTransitionKey) {
    EndEpoch();
    engine::Files::Delete(engine::Files::DataFolder() / "save2.json");
    for (const char* key : {kSave, kSaveBefore, kDamaged, kBreaks, kReplaced}) Stored().Delete(key);
    if (keepTransitionKey) return;
    Stored().Delete(kTransition);
    Stored().Save();
}

void SaveGameTools::WipeSaveAndRestart(Contexts& contexts) {
    WipeSave(false);
    contexts.appState->CreateEntity()->AddSaveSuppressed("Wiping");
    engine::Scenes::Load(0);
}

void SaveGameTools::WipeSaveAndRestartNextFrame(Contexts& contexts) {
    auto* viper = engine::SceneObject::Create("SaveViper")->Add<SaveViper>();
    viper->StartRoutine(viper->Wipe(&contexts));
}

void SaveGameTools::RememberHardReset() {
    Stored().SetInt(kHardReset, 1);
    Stored().Save();
}
bool SaveGameTools::DidHardReset() { return Stored().GetInt(kHardReset) == 1; }
void SaveGameTools::ForgetHardReset() {
    Stored().Delete(kHardReset);
    Stored().Save();
}

std::string SaveGameTools::GetDeviceId() {
    const std::string machine = engine::DeviceModel() + engine::MachineMark();
    const std::string known = Stored().GetString(kDeviceId);
    if (!known.empty() && Stored().GetString(kDeviceModel, machine) == machine) return known;
    const std::string id = NewGuid().substr(0, 5);
    Stored().SetString(kDeviceId, id);
    Stored().SetString(kDeviceModel, machine);
    return id;
}
void SaveGameTools::ResetDeviceId() { Stored().Delete(kDeviceId); }

void SaveGameTools::RememberHasOnlineSaveAlready(int count) {
    Stored().SetInt(kOnlineSaves, count);
    Stored().Save();
}
int SaveGameTools::GetOnlineSaveAmountCached() { return Stored().GetInt(kOnlineSaves); }
void SaveGameTools::ForgetOnlineSaveAmountCached() {
    Stored().Delete(kOnlineSaves);
    Stored().Save();
}

double SaveGameTools::LastSaveTime() { return lastSaveTime; }
void SaveGameTools::ResetLastSaveTime() { lastSaveTime = engine::Clock::Main().RealTimeSinceStart(); }

}  // namespace game
