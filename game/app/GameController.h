#pragma once
#include <limits>
#include <memory>
#include <optional>
#include <string>

#include "engine/base/Event.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "engine/time/Routine.h"
#include "game/entities/Systems.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/LocalDateTimeJumpChecker.h"

namespace game {

class Contexts;

/// Owns the running game while its scene lives: the contexts and the tree of systems, which it plays once a frame.
/// The first exception that reaches the log stops the game for good, behind the crash view; nothing is saved any more.
///
/// When the game comes back, from a save or from a pause, it leaps: the world's clock begins anew at 0, and a
/// TimeLeapEvent says how many seconds are owed to the player.
class GameController : public engine::Component {
public:
    /// The live controller, or none.
    static GameController* Instance();

    /// The world stands, and the interface may be used.
    engine::Event<> OnGameStarted;
    bool IsRunning() const { return running_ && !hadAnException_; }

    /// Saves before the player leaves, unless that was done a moment ago and he has done nothing since.
    void SaveImmediate();
    /// The player has left: whether the program must go on until a server has what he did.
    bool IsFinishing();

    void OnCreated() override;
    void OnFixedStep() override { CheckForAndCreateTimeLeap(); }
    void OnFrame() override;
    void OnPaused(bool paused) override;
    void OnFocus(bool focused) override;
    void OnQuit() override;
    void OnDestroyed() override;

private:
    static constexpr float kTickInterval = 1, kNever = std::numeric_limits<float>::lowest();

    engine::Routine StartGame();
    engine::Routine AskForUpdate();
    engine::Routine ShowWhatIsNew();
    void AdvanceClock();
    void BeginClockAnew();

    void FollowServerTime();
    void AskForServerTime();
    void OnlineOnServerTimeUpdated(engine::DateTimeOffset time);
    void CheckForAndCreateTimeLeap();
    void StartWaitForNtpTimeThenLeap();
    engine::Routine WaitForNtpTimeThenLeap();
    double GenerateIdleRewardTimeAndResetGameTime(bool& limited, IdleTimeCalculator::Diagnostics& diagnostics);

    bool SaveNow();
    void LeaveOnBackKey();
    bool IsEditingMap() const;
    void HandleException(const std::string& text);

    std::unique_ptr<IdleTimeCalculator> idleTimeCalculator_;
    LocalDateTimeJumpChecker timeChecker_;
    engine::RoutineId leap_;
    std::shared_ptr<Contexts> contexts_;
    std::unique_ptr<Feature> systems_;
    double time_ = 0;         // the game clock, with what its component's float cannot hold
    float lastSaveTime_ = 0;  // of the engine's clock
    int farewells_ = 0;       // saves since the player left
    std::optional<engine::DateTimeOffset> lastUpdateHint_;
    bool running_ = false, hadAnException_ = false;
    std::string exceptionMessage_;
};

}  // namespace game
