#include "game/rules/economy/solver/ClpRunner.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <malloc.h>
#include <stdexcept>
#include <system_error>
#include <thread>

#include "engine/base/Thread.h"
#include "engine/time/Clock.h"
#include "engine/time/Stopwatch.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/economy/program/LinearProgram.h"
#include "game/rules/economy/solver/ClpModelHandle.h"

namespace game {
namespace {

constexpr std::array kPresolveModes{0, 3, 2, 1};
constexpr std::array kScalingModes{3, 1, 0};
constexpr std::array kPerturbModes{52, 100};
constexpr int kMaxTries = static_cast<int>(kPresolveModes.size() * kScalingModes.size() * kPerturbModes.size());

// In the solver's numbers.
constexpr double kSmallestAmount = ClpModelHandle::kTolerance;  // less is nothing
constexpr double kSmallError = 1e-6;                            // of a value that misses its limits
constexpr double kSmallShare = 0.01;                            // of the smallest limit is a small error too

constexpr double kTimeoutSeconds = 15;  // of the processor, so that a busy machine changes no result
constexpr long kSlowMilliseconds = 500;
constexpr int kThreadTries = 10;

std::atomic<int> runningCalls = 0;

/// Each call has a thread of its own, at whose end its memory would go back to the system, only to be asked for again.
void KeepMemoryOfThreads() {
    constexpr int kMegabyte = 1 << 20;
    [[maybe_unused]] static const bool isKept =
        mallopt(M_MMAP_THRESHOLD, 32 * kMegabyte) && mallopt(M_TRIM_THRESHOLD, 64 * kMegabyte);
}

/// None in runs that can be repeated: they have the same log each time.
long Milliseconds(double seconds) { return engine::Clock::Main().IsDrivenByHand() ? 0 : std::lround(seconds * 1000); }

bool IsFinite(const std::vector<double>& values) {
    return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

bool IsSound(const LinearProgram& data) {
    return IsFinite(data.objectives) && IsFinite(data.varLl) && IsFinite(data.varUl) && IsFinite(data.coefficient) &&
           IsFinite(data.rowLl) && IsFinite(data.rowUl);
}

}  // namespace

/// One problem with its variants, in numbers that the solver can handle for as long as this lives.
struct ClpRunner::Run {
    LinearProgram& data;
    const float intervalSeconds, extraScale;
    const int maxIterations;
    const uint64_t shape;
    const double factor;

    Run(LinearProgram& program, double scale, float interval, float extra, int iterations)
        : data(program),
          intervalSeconds(interval),
          extraScale(extra),
          maxIterations(iterations),
          shape(program.ComputeShapeHash()),
          factor(program.ScaleDown(scale, extra)) {}
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;
    ~Run() { data.ScaleUp(factor); }
};

/// By how much the value of a column misses its limits.
struct ClpRunner::Error {
    int column = 0;
    double amount = 0;
};

/// One of the problems, with the settings of the running try.
struct ClpRunner::Solve {
    const Run& run;
    const char* name;
    LinearProgramResultSet& results;
    Model model;
    bool isWarm = false;  // the model knows an earlier solution
    int tries = 0;
    int presolve = kPresolveModes[0], scaling = kScalingModes[0], perturbation = kPerturbModes[0];
    int iterations = 0;
    engine::Stopwatch watch;
    double processorBegan = 0;

    void UseSettings(int number) {
        constexpr int kPresolves = kPresolveModes.size(), kScalings = kScalingModes.size();
        presolve = kPresolveModes[number % kPresolves];
        scaling = kScalingModes[number / kPresolves % kScalings];
        perturbation = kPerturbModes[number / (kPresolves * kScalings) % kPerturbModes.size()];
        model->SetPresolveType(presolve);
        model->SetScaling(scaling);
        model->SetPerturbation(perturbation);
    }

    void TakeColumns() {
        std::ranges::copy(model->GetColSolution(), results.lastResultColumnResult.begin());
        for (double& value : results.lastResultColumnResult) {
            if (std::abs(value) < kSmallestAmount) value = 0;
        }
    }

    /// Puts all columns within their limits. Answers what was changed most.
    Error CutOffErrors() {
        const LinearProgram& data = run.data;
        Error largest;
        for (int column = 0; column < data.Columns(); ++column) {
            double& value = results.lastResultColumnResult[column];
            const double inside = std::min(std::max(value, data.varLl[column]), data.varUl[column]);
            const double amount = std::isnan(value) ? LinearProgram::kUnlimited : std::abs(value - inside);
            if (amount > largest.amount) largest = {column, amount};
            value = inside;
        }
        return largest;
    }

    bool Matters(const Error& error) const {
        if (error.amount <= kSmallError) return false;
        double smallestLimit = LinearProgram::kUnlimited;
        for (const double limit : run.data.varUl) {
            if (limit > 0) smallestLimit = std::min(smallestLimit, limit);
        }
        return error.amount >= smallestLimit * kSmallShare;
    }

    std::string Settings() const {
        return Format("{0} interval {1} try {2} pm {3} sm {4} pt {5} eScale {6} ", name, run.intervalSeconds, tries,
                      presolve, scaling, perturbation, run.extraScale);
    }
    std::string Times() const {
        return Format("{0}/{1} wtime: {2} ttime: {3}", iterations, run.maxIterations, Milliseconds(watch.Seconds()),
                      Milliseconds(engine::Stopwatch::ThreadProcessorSeconds() - processorBegan));
    }
};

/// A call of the library on its own thread. The model stays until the thread has ended.
struct ClpRunner::Call {
    Model model;
    int status = Fatal;
    engine::Thread thread;

    Call(Model used, int (ClpModelHandle::*work)())
        : model(std::move(used)), thread("SWork", [this, work](const std::stop_token&) {
              ++runningCalls;
              try {
                  status = ((*model).*work)();
              } catch (...) {
                  status = Fatal;
              }
              --runningCalls;
          }) {}
};

ClpRunner::ClpRunner(Logger logger, ErrorLogger errorLogger, std::stop_token stop)
    : logger_(std::move(logger)), errorLogger_(std::move(errorLogger)), stop_(std::move(stop)) {
    KeepMemoryOfThreads();
}

ClpRunner::~ClpRunner() = default;

bool ClpRunner::RunProblem(LinearProgram& data, double scale, bool withBacklog, float intervalSeconds, float extraScale,
                           int maxIterations) {
    LastRunIterations = 0;
    if (!IsSound(data)) {
        errorLogger_("LP damaged: a rate, a price or a limit is not a finite number", true);
        return false;
    }
    Run run(data, scale, intervalSeconds, extraScale, maxIterations);
    return (withBacklog ? RunProblemWithBacklog(run) : RunProblemWithoutBacklog(run)) == Optimal;
}

int ClpRunner::RunProblemWithBacklog(Run& run) { return RunCore(run, Backlog, "tm_bl", run.data.bl); }

int ClpRunner::RunProblemWithoutBacklog(Run& run) {
    LinearProgram& data = run.data;
    int status = RunCore(run, Main, "tm_nbl", data.nbl);
    if (status != Optimal) return status;

    const std::vector<double>& mainResult = data.nbl.lastResultColumnResult;
    data.collectorOverloadTestVariant.SetFlaggedColumnBoundsFromResult(mainResult);
    data.inputBottleneckDetectionVariant.SetFlaggedColumnBoundsFromResult(mainResult);

    const struct {
        LinearProgramPatch& patch;
        LinearProgramResultSet& results;
        Variant variant;
        const char* name;
    } variants[] = {
        {data.outputBottleneckDetectionVariant, data.nblOutputBottleneck, Bottleneck, "tm_nblout"},
        {data.inputBottleneckDetectionVariant, data.nblInputBottleneck, Bottleneck, "tm_nblin"},
        {data.collectorOverloadTestVariant, data.nblOverloadTest, OverloadTest, "tm_nblnolim"},
    };
    for (const auto& [patch, results, variant, name] : variants) {
        if (patch.IsEmpty() || status != Optimal) continue;
        data.ApplyPatch(patch);
        status = RunCore(run, variant, name, results);
        data.RevertPatchAndGetResult(patch, results.lastResultColumnResult);
    }
    return status;
}

int ClpRunner::RunCore(Run& run, Variant variant, const char* name, LinearProgramResultSet& results) {
    LinearProgram& data = run.data;
    const uint64_t hash = data.ComputeProblemHash();
    if (results.Solves(hash)) return Optimal;

    Solve solve{run, name, results, std::make_shared<ClpModelHandle>(logger_)};
    ClpModelHandle& model = *solve.model;
    model.LoadProblem(
        {data.Columns(), data.Rows(), data.start.data(), data.rowIdx.data(), data.coefficient.data(), data.varLl.data(),
         data.varUl.data(), data.objectives.data(), data.rowLl.data(), data.rowUl.data()},
        run.maxIterations);
    const LinearProgramResultSet& last = results.Fits(run.shape) ? results : data.nbl;
    if (last.Fits(run.shape)) {
        model.SetColSolution(last.lastResultColumnResult);
        model.CopyinStatus(last.resultStatusData);
        solve.isWarm = true;
    }

    results.isHashKnown = false;
    int& offset = tryOffset_[variant];
    if (offset != 0) solve.UseSettings(offset);
    int status = Fatal;
    bool isWorthALine = false;
    while (true) {
        status = Try(solve);
        if (stop_.stop_requested()) return Fatal;
        isWorthALine |= status != Optimal || Milliseconds(solve.watch.Seconds()) > kSlowMilliseconds;
        if (status == Optimal || status == Fatal || ++solve.tries == kMaxTries) break;
        solve.UseSettings(solve.tries + offset);
        solve.model->StartAnew();  // the last solution may be what it stumbles over
        solve.isWarm = false;
    }

    if (status == Optimal) {
        results.problemHash = hash;
        results.isHashKnown = true;
        offset += solve.tries;
    }
    if (isWorthALine) {
        const size_t bytes = data.start.size() * sizeof(int) + data.coefficient.size() * sizeof(double);
        logger_(
            Format("LP({0}) res {1} scale {2} ", name, status, NumberExt::ToIdleNum(1 / run.factor)) +
            Format("* {0} pm {1} sm {2} pt {3} ", run.extraScale, solve.presolve, solve.scaling, solve.perturbation) +
            solve.Times() + Format(" @{0}x{1} try {2} ", data.Columns(), data.Rows(), solve.tries) +
            NumberExt::ToIdleNumShort(static_cast<double>(bytes)) + "b");
    }
    return status;
}

int ClpRunner::Try(Solve& solve) {
    solve.watch.Restart();
    solve.processorBegan = engine::Stopwatch::ThreadProcessorSeconds();
    // A warm start differs from the last solution mostly in its limits, which the dual method mends.
    const auto work = solve.isWarm ? &ClpModelHandle::Dual : &ClpModelHandle::InitialSolveWithOptions;
    const int status = Execute(solve.model, work, "main");
    if (stop_.stop_requested()) return Fatal;
    if (status == Fatal) {
        ReportFailure(solve, status);
        return status;
    }
    solve.iterations = solve.model->NumberIterations();
    LastRunIterations = std::max(LastRunIterations, solve.iterations);
    solve.TakeColumns();
    if (status != Optimal) {
        ReportFailure(solve, status);
        return status;
    }
    std::ranges::copy(solve.model->StatusArray(), solve.results.resultStatusData.begin());
    solve.results.hasValidResult = true;
    solve.results.shapeHash = solve.run.shape;
    return EnsurePrecision(solve);
}

void ClpRunner::ReportFailure(const Solve& solve, int status) {
    static constexpr std::array kReasons{"", "LP pinf ", "LP dinf ", "LP maxit ", "LP math error ", "LP fatal "};
    if (status > Fatal) return;
    const char* reason = kReasons[status < 0 ? Unbounded : status];
    errorLogger_(reason + solve.Settings() + solve.Times(), status == Fatal || solve.tries == kMaxTries - 1);
}

int ClpRunner::EnsurePrecision(Solve& solve) {
    const Error error = solve.CutOffErrors();
    if (!solve.Matters(error)) return Optimal;
    ReportError(solve, error);
    const int status = Rerun(solve, true);
    return status == Optimal || status == Fatal ? status : Rerun(solve, false);
}

void ClpRunner::ReportError(const Solve& solve, const Error& error) {
    const LinearProgram& data = solve.run.data;
    const std::vector<double>& values = solve.results.lastResultColumnResult;
    int smallest = error.column;
    for (int i = 0; i < data.Columns(); ++i) {
        const double value = std::abs(values[i]);
        if (value > 0 && (values[smallest] == 0 || value < std::abs(values[smallest]))) smallest = i;
    }
    const char* limit = values[error.column] == data.varUl[error.column] ? "UL" : "LL";
    errorLogger_("LP cprec " + solve.Settings() + solve.Times() +
                     Format(" @ c{0} {1}: {2:e} ", error.column, limit, -error.amount) +
                     Format("minres @c{0} {1:e} LL {2:e} UL {3:e}", smallest, std::abs(values[smallest]),
                            data.varLl[smallest], data.varUl[smallest]),
                 solve.tries == kMaxTries - 1);
}

int ClpRunner::Rerun(Solve& solve, bool primal) {
    solve.model->SetColSolution(solve.results.lastResultColumnResult);
    const int status = Execute(solve.model, primal ? &ClpModelHandle::Primal : &ClpModelHandle::Dual, "precision");
    if (status == Fatal) return status;
    solve.TakeColumns();
    if (status != Optimal) {
        logger_(Format("{0} rerun failed {1}", primal ? "primal" : "dual", status));
        return status;
    }
    if (solve.Matters(solve.CutOffErrors())) return Imprecise;
    logger_(primal ? "fixed p" : "fixed d");
    return Optimal;
}

int ClpRunner::Execute(const Model& model, int (ClpModelHandle::*work)(), const char* scope) {
    std::erase_if(late_, [](const auto& call) { return call->thread.WaitForEnd({}); });

    std::unique_ptr<Call> call;
    for (int failed = 0; !call;) {
        try {
            call = std::make_unique<Call>(model, work);
        } catch (const std::system_error&) {
            if (++failed == kThreadTries) {
                errorLogger_(
                    Format("couldn't start thread after repeated tries. s_threadCount {0}.", runningCalls.load()),
                    false);
                throw std::runtime_error("Couldn't start worker thread");
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(100 * failed));
        }
    }

    const std::stop_callback giveUp(stop_, [&] { model->GiveUp(); });
    for (double left = kTimeoutSeconds; left > 0; left = kTimeoutSeconds - call->thread.ProcessorSeconds()) {
        if (call->thread.WaitForEnd(std::chrono::duration<double>(left))) return call->status;
    }
    model->GiveUp();
    errorLogger_(Format("thread aborted after {0}s with {1} running threads in {2}", kTimeoutSeconds,
                        runningCalls.load(), scope),
                 false);
    late_.push_back(std::move(call));
    return Fatal;
}

}  // namespace game
