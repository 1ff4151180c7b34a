#include "game/rules/economy/solver/EconomyWorker.h"

#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/lib/Logger.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/SystemTree.h"

namespace game {
namespace {

constexpr std::chrono::milliseconds kRest(500);
constexpr std::chrono::seconds kLongestEnd(1);

}  // namespace

EconomyWorker::EconomyWorker(Contexts& contexts)
    : syncer_(contexts, contexts_),
      boostCaches_(SystemTree::CreateForSolver(contexts_)),
      resolver_(std::make_unique<EconomyResolver>(contexts_, stopSolving_.get_token())),
      thread_(
          "CRCS Worker", [this](const std::stop_token& stop) { Work(stop); }, engine::Thread::Priority::Highest) {
    BalanceTools::InitForContext(contexts_);
    boostCaches_->Initialize();
}

EconomyWorker::~EconomyWorker() {
    stopSolving_.request_stop();
    thread_.RequestStop();
    if (!thread_.WaitForEnd(kLongestEnd)) Logger::Error("CRCS Teardown Join failed");
}

void EconomyWorker::Ask(const Request& request) {
    syncer_.Update();
    request_ = request;
    rules_ = BalanceTools::Share();
    isOpen_ = true;
    asked_.Set();
    if (request.isUrgent) hurry_.Set();
}

bool EconomyWorker::WaitForAnswer(double seconds) {
    if (thread_.WaitForEnd({})) throw std::runtime_error("Worker is gone");
    if (!answered_.WaitFor(std::chrono::duration<double>(seconds))) return false;
    isOpen_ = false;
    return true;
}

void EconomyWorker::Work(const std::stop_token& stop) {
    while (asked_.Wait(stop)) {
        Solve();
        const bool isUrgent = request_.isUrgent;
        hurry_.Reset();
        answered_.Set();
        if (!isUrgent) hurry_.WaitFor(kRest, stop);
    }
}

/// A solve that fails leaves a result without success, and the next one may do better.
void EconomyWorker::Solve() {
    resolver_->Result.Success = false;
    try {
        const BalanceTools::Using rules(rules_);
        boostCaches_->Execute();
        resolver_->Do(request_.isFastForward, request_.intervalSeconds, request_.overloadTestTarget);
    } catch (const std::exception& exception) {
        resolver_->Result.Success = false;
        Logger::Exception(exception);
    }
}

}  // namespace game
