#include "game/saves/BootFlags.h"

#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"

namespace game {
namespace {
constexpr const char* kSaving = "GC.Saving";
constexpr const char* kLoading = "GC.Loading";
engine::Preferences& Stored() { return engine::Preferences::Main(); }
std::filesystem::path FailureMark() { return engine::Files::DataFolder() / "unsaved"; }
}  // namespace

void BootFlags::SetSaving() {
    Stored().SetInt(kSaving, 1);
    Stored().Save();
    Stored().Delete(kSaving);
}
void BootFlags::SetSaveFailed() { engine::Files::Write(FailureMark(), ""); }
bool BootFlags::DidFinishSavingLastTime() {
    // The state before a save, which stands in for damaged preferences, always holds the flag.
    const bool wasBrokenOff = Stored().GetInt(kSaving) != 0 && !Stored().WereDamaged();
    return !wasBrokenOff && !std::filesystem::exists(FailureMark());
}
void BootFlags::ClearUnfinishedSaveFlag() {
    Stored().Delete(kSaving);
    engine::Files::Delete(FailureMark());
}

void BootFlags::SetLoadFlag() {
    Stored().SetInt(kLoading, static_cast<int>(engine::Clock::Main().Now().ToUnixSeconds()));
    Stored().Save();
}
bool BootFlags::DidFinishLoadingLastTime() { return Stored().GetInt(kLoading) == 0; }
engine::DateTimeOffset BootFlags::LastLoadAttempt() {
    return engine::DateTimeOffset::FromUnixSeconds(Stored().GetInt(kLoading));
}
void BootFlags::ClearUnfinishedLoadFlag() {
    Stored().Delete(kLoading);
    Stored().Save();
}

}  // namespace game
