#include "game/rules/economy/solver/RecomputeOptimalEconomyOrchestratorSystem.h"

#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/Text.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/economy/solver/EconomyWorker.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

constexpr float kInterval = 15;
constexpr int kWaits = 700;
constexpr double kWaitSeconds = 0.1;

}  // namespace

RecomputeOptimalEconomyOrchestratorSystem::RecomputeOptimalEconomyOrchestratorSystem(Contexts& contexts)
    : contexts_(contexts),
      loading_(contexts.gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->Listen(GroupEvent::Added, [this] {
          isInitialSchedule_ = true;
      })) {}

RecomputeOptimalEconomyOrchestratorSystem::~RecomputeOptimalEconomyOrchestratorSystem() = default;

void RecomputeOptimalEconomyOrchestratorSystem::Initialize() {
    worker_ = std::make_unique<EconomyWorker>(contexts_);
    isInitialSchedule_ = true;
    isGivenUp_ = false;
}

void RecomputeOptimalEconomyOrchestratorSystem::TearDown() { worker_.reset(); }

void RecomputeOptimalEconomyOrchestratorSystem::Execute() {
    AppStateContext& app = *contexts_.appState;
    const bool isDirty = contexts_.resourceCollectors->isResourceCollectionScheduleDirty();
    if (!worker_ || (!isDirty && !worker_->IsOpen())) return;
    if (app.isFastForwarding() || app.isLoading()) return;

    if (isDirty && app.isForceImmediateSystemExecution()) {
        AskAndWait();
        return;
    }
    if (worker_->IsOpen()) {
        // A run that must be repeatable gets each result in the frame after its request.
        const bool isRepeatable = engine::Clock::Main().IsDrivenByHand();
        if (isRepeatable ? WaitLong() : worker_->WaitForAnswer(0)) Apply();
        return;
    }
    if (isInitialSchedule_) {
        AskAndWait();
        return;
    }
    Ask(engine::Clock::Main().IsDrivenByHand());
}

bool RecomputeOptimalEconomyOrchestratorSystem::ExecuteForFastForward(float seconds) {
    if (seconds <= 0) engine::Log::Information(Format("XXXX {0}", seconds));
    return AskAndWait(seconds);
}

void RecomputeOptimalEconomyOrchestratorSystem::Ask(bool isUrgent, std::optional<float> fastForwardSeconds) {
    contexts_.resourceCollectors->isResourceCollectionScheduleDirty(false);
    // The scale that worked last is kept over loads and resets.
    AppStateContext& app = *contexts_.appState;
    if (isInitialSchedule_ && app.hasSolverStats()) worker_->SolverScale(app.solverStats().LastUsedSolverScale);
    isGivenUp_ = false;

    EconomyWorker::Request request{fastForwardSeconds.has_value(), fastForwardSeconds.value_or(kInterval)};
    request.isUrgent = isUrgent;
    const GameEntity* selected = GridEntityExt::GetSelectedCellEntity(contexts_);
    if (!request.isFastForward && selected && GridEntityExt::WantsOverloadTest(*selected))
        request.overloadTestTarget = GridEntityExt::GetCellPosition(*selected);
    worker_->Ask(request);
}

bool RecomputeOptimalEconomyOrchestratorSystem::AskAndWait(std::optional<float> fastForwardSeconds) {
    const engine::Clock& clock = engine::Clock::Main();
    const double before = clock.SecondsSinceFrameBegan();
    bool isAnswered = !worker_->IsOpen() || WaitLong();  // an older question: its answer is of no use now
    if (isAnswered) {
        Ask(true, fastForwardSeconds);
        isAnswered = WaitLong();
    }
    bool isApplied = false;
    if (isAnswered) {
        isApplied = Apply();
        contexts_.appState->ReplaceSolverStats(worker_->SolverScale());
    } else {
        isGivenUp_ = true;
        MainThreadDispatcher::Main().ProcessLogQueue();
        Logger::Error("CRCS No result before timeout");
        Logger::Exception(std::runtime_error("STUCK"));
    }
    isInitialSchedule_ = false;
    const auto busy = static_cast<float>(clock.SecondsSinceFrameBegan() - before);
    contexts_.appState->CreateEntity()->AddMainThreadWasBusySignal(busy);
    return isApplied;
}

bool RecomputeOptimalEconomyOrchestratorSystem::WaitLong() {
    for (int i = 0; i < kWaits; ++i) {
        if (worker_->WaitForAnswer(kWaitSeconds)) return true;
        MainThreadDispatcher::Main().ProcessLogQueue();
    }
    return false;
}

bool RecomputeOptimalEconomyOrchestratorSystem::Apply() {
    return !isGivenUp_ && worker_->Result().ApplyToSimulation(contexts_);
}

SYSTEM(RecomputeOptimalEconomyOrchestratorSystem)

}  // namespace game
