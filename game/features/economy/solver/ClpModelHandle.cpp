#include "game/features/economy/solver/ClpModelHandle.h"

#include <atomic>
#include <coin/ClpEventHandler.hpp>
#include <coin/ClpSimplex.hpp>
#include <coin/ClpSolve.hpp>
#include <mutex>

#include "game/lib/Text.h"

namespace game {
namespace {

constexpr double kTolerance = 1e-20, kRoughTolerance = 1e-9;
constexpr double kUnbounded = 1e20;  // with more, the library ends the process now and then
constexpr int kStoppedByEvent = 5, kNeedsOtherMethod = 10;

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
    int roughIterations = 0;
    ClpSolve options;
    ClpSimplex model;

    void SetTolerance(double tolerance) {
        model.setPrimalTolerance(tolerance);
        model.setDualTolerance(tolerance);
    }
};

ClpModelHandle::ClpModelHandle(Log log) : native_(std::make_unique<Native>(std::move(log))) {
    native_->model.passInMessageHandler(&native_->messages);
    const Stopper stopper(native_->isGivenUp);
    native_->model.passInEventHandler(&stopper);  // keeps a copy
}

ClpModelHandle::~ClpModelHandle() = default;

void ClpModelHandle::LoadProblem(const Problem& problem, int maxIterations) {
    ClpSimplex& model = native_->model;
    model.loadProblem(problem.columns, problem.rows, problem.start, problem.rowIndex, problem.value,
                      problem.columnLower, problem.columnUpper, problem.objective, problem.rowLower, problem.rowUpper);
    native_->SetTolerance(kTolerance);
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

/// Roughly right numbers come fast, and from there it is not far to the right ones. The straight way takes ten times as
/// many steps now and then.
int ClpModelHandle::InitialSolveWithOptions() {
    native_->roughIterations = 0;
    native_->SetTolerance(kRoughTolerance);
    const int status = native_->model.initialSolve(native_->options);
    native_->SetTolerance(kTolerance);
    if (native_->isGivenUp) return kStoppedByEvent;
    if (status != 0) return status;
    native_->roughIterations = native_->model.numberIterations();
    const int exact = Primal();
    return exact == kNeedsOtherMethod ? Dual() : exact;
}
int ClpModelHandle::Primal() {
    const int status = native_->model.primal();
    return native_->isGivenUp ? kStoppedByEvent : status;
}
int ClpModelHandle::Dual() {
    const int status = native_->model.dual();
    return native_->isGivenUp ? kStoppedByEvent : status;
}

void ClpModelHandle::GiveUp() {
    native_->messages.Silence();
    native_->isGivenUp = true;
}

int ClpModelHandle::NumberIterations() const { return native_->roughIterations + native_->model.numberIterations(); }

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
