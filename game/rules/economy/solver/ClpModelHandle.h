#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>

namespace game {

/// A linear program inside the CLP library. Calls on it may run on a thread of their own, which shares the model: one
/// that was given up ends in its own time, and nobody else uses the model again.
class ClpModelHandle {
public:
    using Log = std::function<void(const std::string& line)>;

    /// By how much a solution may miss a limit or a better price. The numbers of the solver hold no more: asked for
    /// less, it goes on for up to fifty times as many steps and finds the same.
    static constexpr double kTolerance = 1e-9;

    /// What the library says goes to the log, on the thread that solves.
    explicit ClpModelHandle(Log log);
    ~ClpModelHandle();

    /// The columns' values stand one after the other; `start` has one more entry than there are columns.
    struct Problem {
        int columns = 0, rows = 0;
        const int *start = nullptr, *rowIndex = nullptr;
        const double* value = nullptr;
        const double *columnLower = nullptr, *columnUpper = nullptr, *objective = nullptr;
        const double *rowLower = nullptr, *rowUpper = nullptr;
    };
    void LoadProblem(const Problem& problem, int maxIterations);

    void SetPresolveType(int type);
    void SetScaling(int mode);
    void SetPerturbation(int value);

    // The library's status: 0 optimal, 1 infeasible, 2 unbounded, 3 out of iterations, 4 stopped on errors, 5 stopped.
    /// Makes the problem smaller first, which pays where nothing is known of the solution.
    int InitialSolveWithOptions();
    // From the values and the basis that the model has.
    int Primal();
    int Dual();

    /// Ends a running call soon, and silences it at once. Any thread may ask.
    void GiveUp();

    int NumberIterations() const;
    std::span<const double> GetColSolution() const;
    void SetColSolution(std::span<const double> values);
    /// Forgets what earlier calls and the start values have led to.
    void StartAnew();
    /// How each column, then each row stands in the basis.
    std::span<const unsigned char> StatusArray() const;
    void CopyinStatus(std::span<const unsigned char> status);

private:
    struct Native;
    const std::unique_ptr<Native> native_;
};

}  // namespace game
