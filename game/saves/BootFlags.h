#pragma once
#include "engine/time/DateTime.h"

namespace game {

/// Marks in the preferences by which the next start of the game learns that this one broke off while it was loading the
/// game or saving it on the way out.
namespace BootFlags {

/// The mark outlasts a crash in the save that follows, not the save itself: whatever the save writes takes it away.
void SetSaving();
/// This mark gets onto a full disk too.
void SetSaveFailed();
bool DidFinishSavingLastTime();
void ClearUnfinishedSaveFlag();

void SetLoadFlag();
bool DidFinishLoadingLastTime();
/// 1970 when nothing is unfinished.
engine::DateTimeOffset LastLoadAttempt();
void ClearUnfinishedLoadFlag();

}  // namespace BootFlags
}  // namespace game
