#pragma once
#include <optional>
#include <string>

#include "engine/time/DateTime.h"
#include "game/saves/SaveText.h"

namespace game {

class Contexts;

/// Where saves lie on the device, and the few facts about the player that outlast them: all in the preferences. Used by
/// the main thread alone.
namespace SaveGameTools {

bool HasSaveGame();
/// The newest save as its text is stored, unpacked where that is possible; empty without one.
std::string GetSaveGameRaw();
/// The save before the newest one is kept. Answers whether the new one is safely on the disk; else all stays as it was.
bool SaveDirectToPrefs(std::string save);

/// None without a save, and for one that does not say so.
std::optional<engine::DateTimeOffset> LastSaved();

/// The newest and the save before it, as they are stored.
struct StoredSaves {
    std::string newest, before;
};
StoredSaves GetStoredSaves();
/// Where damaged preferences have lost the newest save, what is left of it is tried as it is, or else the one before.
void TakeFromDamagedPreferences();

/// The newest one cannot be read: it is put aside, and the one before takes its place.
void PutAsideNewest();

/// What can be played where the newest save cannot: the one before it, or else the backup. Empty without either. What
/// was put aside before is not offered again.
std::string OlderSave();
/// The newest save cannot be played: it is put aside. This one takes its place, or a new game does. Of several that are
/// put aside before a game is saved again, the first is kept.
void ReplaceNewest(std::string save);

// How often the game broke since it was last saved.
void CountBreak();
int Breaks();

/// Keeps the first save that this version of the game has found, for good. When that one is damaged, the one before.
void BackupSave();

/// Rises whenever the stored game ends for good. A save that was begun before does not bring it back.
int Epoch();
void EndEpoch();

/// Deletes the stored game. `keepTransitionKey` leaves a mark of an older version, and the rest of the preferences
/// unsaved.
void WipeSave(bool keepTransitionKey);
/// Starts the game anew, from its first scene.
void WipeSaveAndRestart(Contexts& contexts);
void WipeSaveAndRestartNextFrame(Contexts& contexts);

// Whether the player has once thrown the game away. Outlasts wipes.
void RememberHardReset();
bool DidHardReset();
void ForgetHardReset();

/// Five characters that tell this device from the player's others, also when the data folder was copied from one.
std::string GetDeviceId();
void ResetDeviceId();

// How many saves the backend last listed.
void RememberHasOnlineSaveAlready(int count);
int GetOnlineSaveAmountCached();
void ForgetOnlineSaveAmountCached();

// In real seconds since the start. The start of the game counts as a save.
double LastSaveTime();
void ResetLastSaveTime();

}  // namespace SaveGameTools
}  // namespace game
