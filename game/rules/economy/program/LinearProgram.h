#pragma once
#include <cstdint>
#include <limits>
#include <vector>

#include "game/rules/economy/program/LinearProgramPatch.h"
#include "game/rules/economy/program/LinearProgramResultSet.h"

namespace game {

/// The economy as a linear program, in the form in which solvers take it: the matrix column by column, limits for
/// columns and rows, and a price for each column; the sum of prices times values is to be as small as possible. All
/// values are amounts per second. It is filled anew for each solve and keeps its memory, its results and its variants'
/// results.
class LinearProgram {
public:
    /// As an upper limit: none. Such limits are never scaled.
    static constexpr double kUnlimited = std::numeric_limits<double>::max();

    // Columns. The entries of column c are those from start[c] up to start[c + 1].
    std::vector<double> objectives, varLl, varUl;
    std::vector<int> start{0};
    std::vector<int> rowIdx;
    std::vector<double> coefficient;
    // Rows. All are equations: their sum is 0.
    std::vector<double> rowLl, rowUl;

    int Columns() const { return static_cast<int>(objectives.size()); }
    int Rows() const { return static_cast<int>(rowUl.size()); }

    // Filling. Columns and their entries are added in order.

    /// Empties the program and its variants.
    void Setup(int rows);
    /// Answers the column's number. Its value is 0 or more.
    int AddColumn(double objective = 0, double upperLimit = kUnlimited);
    /// Into the column added last.
    void AddEntry(int row, double value);
    /// After the last column: makes room for the results.
    void Finish();

    // Solving. The hash is that of the program as it stands, scaled and with the variant that is applied.

    uint64_t ComputeProblemHash() const;
    /// Of the places of all entries. Programs of one shape have the same buildings and routes.
    uint64_t ComputeShapeHash() const;
    /// Turns all amounts, also those of variants and results, into numbers that the solver can handle. Answers the
    /// factor.
    double ScaleDown(double scale, double extraScale);
    void ScaleUp(double factor);
    /// The patch holds the program's own values until it is reverted.
    void ApplyPatch(LinearProgramPatch& patch);
    void RevertPatchAndGetResult(LinearProgramPatch& patch, const std::vector<double>& result);

    // Variants of the problem without backlog, solved after it.

    LinearProgramPatch outputBottleneckDetectionVariant{false};  // which producers could send more
    LinearProgramPatch inputBottleneckDetectionVariant{true};    // which input a converter lacks
    LinearProgramPatch collectorOverloadTestVariant{true};  // what the tested building would take in without limits
    int collectorOverloadTestVariantTotalIngressResultIndex = -1;  // its entry for that; -1 without a tested building
    double GetOverloadTestVariantTotalIngress() const;

    // Results, with backlog and without.
    LinearProgramResultSet nbl, nblOverloadTest, nblInputBottleneck, nblOutputBottleneck, bl;

private:
    /// All limits, and what the variants found.
    void Multiply(double factor);
};

}  // namespace game
