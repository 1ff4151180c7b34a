#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace game {

/// The last solution of a problem. The next solve starts from it when the program has kept its shape, and is skipped
/// when nothing has changed.
class LinearProgramResultSet {
public:
    std::vector<double> lastResultColumnResult;  // one value for each column
    std::vector<uint8_t> resultStatusData;       // the solver's status of each column, then of each row
    bool hasValidResult = false;                 // whether the status is that of a solution
    // The problem that the values solve. A solve that fails leaves other values here and must clear the flag.
    bool isHashKnown = false;
    uint64_t problemHash = 0;
    uint64_t shapeHash = 0;  // of the program that the status belongs to

    /// Makes room. The last solution stays, as long as it is large enough to begin with.
    void Setup(int columns, int rows);

    // The numbers that the solver found are kept beside the amounts, so that the same problem finds the very same ones.
    void ScaleDown(double factor);
    void ScaleUp(double factor);

    /// Whether a program of that shape may start from here.
    bool Fits(uint64_t shape) const { return hasValidResult && shapeHash == shape; }
    /// Whether these are the values of that very problem.
    bool Solves(uint64_t hash) const { return hasValidResult && isHashKnown && problemHash == hash; }

private:
    std::vector<double> solverNumbers_;
    double factor_ = 0;  // between the two; 0 when there are none
};

}  // namespace game
