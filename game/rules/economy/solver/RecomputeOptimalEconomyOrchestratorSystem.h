#pragma once
#include <memory>
#include <optional>

#include "engine/base/Event.h"
#include "game/entities/Systems.h"

namespace game {

class Contexts;
class EconomyWorker;

/// Has the economy solved again when ResourceCollectionScheduleDirty asks for it, and makes the result the game's in a
/// later frame. The first solve after a start or a load is waited for.
class RecomputeOptimalEconomyOrchestratorSystem : public IInitializeSystem,
                                                  public IExecuteSystem,
                                                  public ITearDownSystem {
public:
    explicit RecomputeOptimalEconomyOrchestratorSystem(Contexts& contexts);
    ~RecomputeOptimalEconomyOrchestratorSystem() override;

    void Initialize() override;
    void Execute() override;
    void TearDown() override;

    /// Solves for time away, and waits for the result. Answers whether there is a new one.
    bool ExecuteForFastForward(float seconds);

private:
    void Ask(bool isUrgent, std::optional<float> fastForwardSeconds = {});
    bool AskAndWait(std::optional<float> fastForwardSeconds = {});
    bool WaitLong();
    bool Apply();

    Contexts& contexts_;
    std::unique_ptr<EconomyWorker> worker_;
    bool isInitialSchedule_ = false;  // the next solve is the first since a start or a load
    bool isGivenUp_ = false;          // nobody wants the answer to the open request any more
    engine::Subscription loading_;
};

}  // namespace game
