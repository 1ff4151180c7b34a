#pragma once
#include <memory>

#include "engine/base/ResetEvent.h"
#include "engine/base/Thread.h"
#include "game/entities/Contexts.h"
#include "game/rules/economy/network/EconomyResolver.h"
#include "game/rules/economy/solver/StateCopySyncer.h"

namespace game {

struct BalanceData;
class FreezableFeature;

/// Solves the economy on a thread of its own, one request at a time. While a request is open, the contexts in which it
/// is solved and its result belong to that thread, else to the main thread; so neither ever waits for a lock. The end
/// stops a running solve.
class EconomyWorker {
public:
    explicit EconomyWorker(Contexts& contexts);
    ~EconomyWorker();

    struct Request {
        bool isFastForward = false;
        float intervalSeconds = 0;
        HexCoord overloadTestTarget = HexCoord::Invalid;
        bool isUrgent = false;  // else the thread rests a little between two solves
    };
    /// The game as it is now. Only when no request is open.
    void Ask(const Request& request);
    bool IsOpen() const { return isOpen_; }

    /// Closes the request if it is answered within so many seconds. Throws when the thread has come to its end.
    bool WaitForAnswer(double seconds);
    /// Of the last request that was closed.
    const EconomyResult& Result() const { return resolver_->Result; }

    /// The scale with which the solver coped last. Only when no request is open.
    float SolverScale() const { return resolver_->LastSuccessfulExtraScale(); }
    void SolverScale(float scale) { resolver_->LastSuccessfulExtraScale(scale); }

private:
    void Work(const std::stop_token& stop);
    void Solve();

    Contexts contexts_;
    StateCopySyncer syncer_;
    std::unique_ptr<FreezableFeature> boostCaches_;
    std::stop_source stopSolving_;
    std::unique_ptr<EconomyResolver> resolver_;

    Request request_;
    std::shared_ptr<const BalanceData> rules_;
    bool isOpen_ = false;  // as the main thread knows it
    engine::ResetEvent asked_{engine::ResetEvent::Kind::Automatic}, answered_{engine::ResetEvent::Kind::Automatic};
    engine::ResetEvent hurry_{engine::ResetEvent::Kind::Automatic};
    engine::Thread thread_;
};

}  // namespace game
