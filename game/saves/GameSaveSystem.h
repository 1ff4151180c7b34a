#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "game/entities/Systems.h"

namespace game {

class Contexts;
class GameEventsEntity;
class SaveGame;
struct SaveGameInfo;

/// Decides when the game is saved, and brings it to the device. A save owns copies of all it holds, so the game may go
/// on while another thread writes the text. An older save never takes the place of a newer one.
class GameSaveSystem final : public IInitializeSystem {
public:
    enum class On { ThisThread, ItsOwnThread };

    explicit GameSaveSystem(Contexts& contexts);
    ~GameSaveSystem() override;

    /// The end of every load too.
    void Initialize() override;

    /// Answers whether the game was saved or, with a thread of its own, will be. Nothing is saved while anybody forbids
    /// it (SaveSuppressed).
    static bool Save(Contexts& contexts, On thread);
    /// Saves at once, and the backend gets the game too. A ManualSaveResultEvent says what came of it.
    static void RequestManualSave(Contexts& contexts);
    /// Saves in so many seconds, at the next tick after; without a delay now, if a save is due.
    void TryTimeBasedSave(float delay, bool ignoreMinimumInterval);

    /// Made when it is missing.
    static SaveGameInfo& EnsureSaveGameInfo(Contexts& contexts);
    /// What Save stores. The game's state keeps some of the save's bookkeeping from it.
    static std::shared_ptr<SaveGame> TakeSnapshot(Contexts& contexts);
    /// For the next save, of one that was loaded and is no longer needed. A long log would else take its time.
    static void ReuseMemoryOf(std::shared_ptr<SaveGame> save);
    /// The game as it is, for problem reports, with boosts that were never started. Changes nothing.
    static std::shared_ptr<const SaveGame> CopyForReport(Contexts& contexts);
    /// The game as compact JSON for problem reports, with boosts that were never started. Changes nothing.
    static std::string InstantSaveToJsonNoTamperProtection(Contexts& contexts);

private:
    static constexpr double kAutoSaveInterval = 180, kMinSaveInterval = 30;

    void Subscribe();
    void OnBoostRequested(const GameEventsEntity& request);

    Contexts& contexts_;
    std::vector<engine::Subscription> listening_;
    double lastSave_ = 0, nextSave_ = 0;  // real seconds since the start; nextSave_ 0: nothing is planned
};

}  // namespace game
