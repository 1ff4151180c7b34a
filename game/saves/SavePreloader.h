#pragma once
#include <future>
#include <string>

#include "game/lib/SceneSingleton.h"
#include "game/saves/SaveGameTools.h"

namespace game {

/// The newest stored save that can be read, and what was wrong with a newer one.
struct ReadSave {
    UnpackedSave save;
    std::string damage;  // empty when the newest one was read
};
/// Any thread. When neither can be read, the error is that of the newest.
ReadSave ReadStoredSave(const SaveGameTools::StoredSaves& stored);

/// Reads the stored save on another thread while the game starts. It outlives the scenes, not the program.
class SavePreloader final : public SceneSingleton<SavePreloader> {
public:
    void Start();
    /// Waits for the end. What was read is given away; without any it is read now.
    ReadSave Take();
    /// Whether the last Take found saves, and none that is whole.
    bool IsAllDamaged() const { return isAllDamaged_; }

private:
    std::future<ReadSave> reading_;
    bool isAllDamaged_ = false;
};

}  // namespace game
