#include "game/rules/economy/solver/ClpModelHandle.h"

#include <atomic>
#include <coin/ClpEventHandler.hpp>
#include <coin/ClpSimplex.hpp>
#include <coin/ClpSolve.hpp>
#include <mutex>

#include "game/lib/Text.h"

namespace game {
namespace {

constexpr double kUnbounded = 1e20;  // with more, the library ends the process now and then
constexpr int kStoppedByEvent = 5;

/// Hands on the warnings and errors of the library, until it is silenced.
class Messages : public CoinMessageHandler {
public:
    explicit Messages(ClpModelHandle::Log log) : log_(std::move(log)) { setLogLevel(1); }

    void Silence() {
        const std::lock_guard lock(mutex_);
        log_ = nullptr;
    }

private:
    int print() override {
        const std::string_view text = messageBuffer();
        const bool isNoise = currentMessage().severity() == 'I' || text.starts_with("Clp3002W") /* empty */ ||
                             text.starts_with("Clp3006W") /* tiny values */;
        if (isNoise) return 0;
        const std::lock_guard lock(mutex_);
        if (log_) log_(Format("CLP says {0} {1}", currentMessage().externalNumber(), text));
        return 0;
    }

    std::mutex mutex_;
    ClpModelHandle::Log log_;
};

/// The library asks after each iteration, also in the smaller models that it makes for itself.
class Stopper : public ClpEventHandler {
public:
    explicit Stopper(const std::atomic<bool>& isGivenUp) : isGivenUp_(isGivenUp) {}

    int event(Event) override { return isGivenUp_ ? 0 : -1; }
    ClpEventHandler* clone() const override { return new Stopper(*this); }

private:
    const std::atomic<bool>& isGivenUp_;
};

}  // namespace

struct ClpModelHandle::Native {
    explicit Native(Log log) : messages(std::move(log)) {}

    Messages messages;  // the model writes to it until its own end
    std::atomic<bool> isGivenUp = false;
    ClpSolve options;
    ClpSimplex model;

    int StatusAfter(int status) const { return isGivenUp ? kStoppedByEvent : status; }
};

ClpModelHandle::ClpModelHandle(Log log) : native_(std::make_unique<Native>(std::move(log))) {
    native_->model.passInMessageHandler(&native_->messages);
    const Stopper stopper(native_->isGivenUp);
    native_->model.passInEventHandler(&stopper);  // keeps a copy
    native_->options.setSolveType(ClpSolve::useDual);
}

ClpModelHandle::~ClpModelHandle() = default;

void ClpModelHandle::LoadProblem(const Problem& problem, int maxIterations) {
    ClpSimplex& model = native_->model;
    model.loadProblem(problem.columns, problem.rows, problem.start, problem.rowIndex, problem.value,
                      problem.columnLower, problem.columnUpper, problem.objective, problem.rowLower, problem.rowUpper);
    model.setPrimalTolerance(kTolerance);
    model.setDualTolerance(kTolerance);
    model.setDualBound(kUnbounded);
    model.setInfeasibilityCost(kUnbounded);
    model.setMaximumIterations(maxIterations);
    SetPerturbation(100);
    SetPresolveType(0);
}

void ClpModelHandle::SetPresolveType(int type) {
    native_->options.setPresolveType(static_cast<ClpSolve::PresolveType>(type), -1);
}
void ClpModelHandle::SetScaling(int mode) { native_->model.scaling(mode); }
void ClpModelHandle::SetPerturbation(int value) { native_->model.setPerturbation(value); }

int ClpModelHandle::InitialSolveWithOptions() {
    return native_->StatusAfter(native_->model.initialSolve(native_->options));
}
int ClpModelHandle::Primal() { return native_->StatusAfter(native_->model.primal()); }
int ClpModelHandle::Dual() { return native_->StatusAfter(native_->model.dual()); }

void ClpModelHandle::GiveUp() {
    native_->messages.Silence();
    native_->isGivenUp = true;
}

int ClpModelHandle::NumberIterations() const { return native_->model.numberIterations(); }

std::span<const double> ClpModelHandle::GetColSolution() const {
    return {native_->model.getColSolution(), static_cast<size_t>(native_->model.numberColumns())};
}
void ClpModelHandle::SetColSolution(std::span<const double> values) { native_->model.setColSolution(values.data()); }

void ClpModelHandle::StartAnew() { native_->model.allSlackBasis(true); }

std::span<const unsigned char> ClpModelHandle::StatusArray() const {
    const size_t size = native_->model.numberColumns() + native_->model.numberRows();
    return {native_->model.statusArray(), size};
}
void ClpModelHandle::CopyinStatus(std::span<const unsigned char> status) { native_->model.copyinStatus(status.data()); }

}  // namespace game
