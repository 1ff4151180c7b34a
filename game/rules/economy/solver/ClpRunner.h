#pragma once
#include <array>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

namespace game {

class ClpModelHandle;
class LinearProgram;
class LinearProgramResultSet;

/// Solves linear programs, with other settings when it fails. What has worked is tried first the next time.
class ClpRunner {
public:
    using Logger = std::function<void(const std::string& line)>;
    using ErrorLogger = std::function<void(const std::string& line, bool isLastTry)>;

    /// A stop ends the running solve, and every later one at its start; the problem then counts as unsolved.
    ClpRunner(Logger logger, ErrorLogger errorLogger, std::stop_token stop = {});
    ~ClpRunner();

    /// Solves the program into its result sets: with backlog that problem alone, else the main problem and its
    /// variants. Answers whether all were solved.
    bool RunProblem(LinearProgram& data, double scale, bool withBacklog, float intervalSeconds, float extraScale,
                    int maxIterations);

    /// The most that one try of the last problem took.
    int LastRunIterations = 0;

private:
    enum Variant { Main, Bottleneck, OverloadTest, Backlog };
    enum Status {
        Optimal = 0,
        Infeasible = 1,
        Unbounded = 2,
        OutOfIterations = 3,
        MathError = 4,
        Fatal = 5,
        Imprecise = 33
    };
    struct Run;
    struct Solve;
    struct Error;
    struct Call;
    using Model = std::shared_ptr<ClpModelHandle>;

    int RunProblemWithoutBacklog(Run& run);
    int RunProblemWithBacklog(Run& run);
    int RunCore(Run& run, Variant variant, const char* name, LinearProgramResultSet& results);
    int Try(Solve& solve);
    int EnsurePrecision(Solve& solve);
    /// Solves on from values that are almost right.
    int Rerun(Solve& solve, bool primal);
    void ReportFailure(const Solve& solve, int status);
    void ReportError(const Solve& solve, const Error& error);
    /// Lets the library work on a thread of its own. Fatal when it takes too long.
    int Execute(const Model& model, int (ClpModelHandle::*work)(), const char* scope);

    Logger logger_;
    ErrorLogger errorLogger_;
    std::stop_token stop_;
    std::array<int, 4> tryOffset_{};           // for each variant: how many settings failed before one worked
    std::vector<std::unique_ptr<Call>> late_;  // calls that took too long and have not ended yet
};

}  // namespace game
