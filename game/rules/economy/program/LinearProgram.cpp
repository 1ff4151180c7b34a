/*
 * Columns are appended one after another to a sparse matrix, and Finish then sizes all result sets
 * to it. ScaleDown and ScaleUp multiply limits and results by one factor and its inverse, so the
 * factor from the first must be handed to the second. A variant is swapped into the program's own
 * limits and prices, and swapped out again after solving. The hashes read whatever stands in the
 * arrays at that moment.
 */
#include "game/rules/economy/program/LinearProgram.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace game {
namespace {

constexpr double kLargestScaledLimit = 1e12;

// An unlimited column is known only by its exact value; scaled, it would become an ordinary limit
// or overflow to infinity.
void MultiplyLimit(double& limit, double factor) {
    if (limit != LinearProgram::kUnlimited) limit *= factor;
}

uint64_t Mix(uint64_t hash, uint64_t bits) {
    hash = (hash ^ bits) * 0x9E3779B97F4A7C15;
    return hash ^ hash >> 32;
}

// The size goes in first, so that {1}, {2, 3} and {1, 2}, {3} are hashed as different sequences.
void AddTo(uint64_t& hash, const std::vector<double>& values) {
    hash = Mix(hash, values.size());
    for (const double value : values) hash = Mix(hash, std::bit_cast<uint64_t>(value));
}

void AddTo(uint64_t& hash, const std::vector<int>& values) {
    hash = Mix(hash, values.size());
    for (const int value : values) hash = Mix(hash, static_cast<uint64_t>(value));
}

}  // namespace

void LinearProgram::Setup(int rows) {
    objectives.clear();
    varLl.clear();
    varUl.clear();
    // AddColumn copies the last element, so the leading 0 must be there before the first column.
    start.assign(1, 0);
    rowIdx.clear();
    coefficient.clear();
    rowLl.assign(static_cast<size_t>(rows), 0);
    rowUl.assign(static_cast<size_t>(rows), 0);
    outputBottleneckDetectionVariant.Reset();
    inputBottleneckDetectionVariant.Reset();
    collectorOverloadTestVariant.Reset();
    collectorOverloadTestVariantTotalIngressResultIndex = -1;
}

int LinearProgram::AddColumn(double objective, double upperLimit) {
    objectives.push_back(objective);
    varLl.push_back(0);
    varUl.push_back(upperLimit);
    start.push_back(start.back());
    return Columns() - 1;
}

void LinearProgram::AddEntry(int row, double value) {
    rowIdx.push_back(row);
    coefficient.push_back(value);
    // The last element is the end of the open column: two entries in the first column and one in
    // the second give 0, 2, 3.
    ++start.back();
}

void LinearProgram::Finish() {
    for (LinearProgramResultSet* result : {&nbl, &nblOverloadTest, &nblInputBottleneck, &nblOutputBottleneck, &bl})
        result->Setup(Columns(), Rows());
}

uint64_t LinearProgram::ComputeProblemHash() const {
    uint64_t hash = ComputeShapeHash();
    for (const auto* values : {&objectives, &rowUl, &rowLl, &varUl, &varLl, &coefficient}) AddTo(hash, *values);
    return hash;
}

uint64_t LinearProgram::ComputeShapeHash() const {
    uint64_t hash = 0;
    AddTo(hash, rowIdx);
    AddTo(hash, start);
    return hash;
}

// The divisor grows only if the largest finite limit would still exceed 1e12. With scale 1,
// extraScale 10 and a limit of 1e15, it rises from 10 to 1000, and that limit becomes 1e12.
double LinearProgram::ScaleDown(double scale, double extraScale) {
    double largest = -kUnlimited;
    const auto look = [&](double limit) {
        if (limit != kUnlimited) largest = std::max(largest, limit);
    };
    for (const double limit : varUl) look(limit);
    for (const LinearProgramPatch* patch :
         {&outputBottleneckDetectionVariant, &inputBottleneckDetectionVariant, &collectorOverloadTestVariant}) {
        for (const LinearProgramPatch::Entry& entry : patch->entries_) look(entry.upperLimit);
    }

    double divisor = extraScale * scale;
    if (largest / divisor > kLargestScaledLimit) divisor *= largest / divisor / kLargestScaledLimit;
    const double factor = 1 / divisor;
    Multiply(factor);
    for (LinearProgramResultSet* result : {&nbl, &nblOverloadTest, &nblInputBottleneck, &nblOutputBottleneck, &bl})
        result->ScaleDown(factor);
    return factor;
}

void LinearProgram::ScaleUp(double factor) {
    Multiply(1 / factor);
    for (LinearProgramResultSet* result : {&nbl, &nblOverloadTest, &nblInputBottleneck, &nblOutputBottleneck, &bl})
        result->ScaleUp(factor);
}

// Prices and coefficients stay as they are: the rows sum to 0, so multiplying all amounts by one
// factor keeps them fulfilled.
void LinearProgram::Multiply(double factor) {
    for (double& limit : varUl) MultiplyLimit(limit, factor);
    for (double& limit : varLl) limit *= factor;
    for (LinearProgramPatch* patch :
         {&outputBottleneckDetectionVariant, &inputBottleneckDetectionVariant, &collectorOverloadTestVariant}) {
        for (LinearProgramPatch::Entry& entry : patch->entries_) {
            MultiplyLimit(entry.upperLimit, factor);
            entry.result *= factor;
        }
    }
}

// Swapping makes this its own inverse, provided that a column occurs only once among the entries
// and once among the pins.
void LinearProgram::ApplyPatch(LinearProgramPatch& patch) {
    for (LinearProgramPatch::Entry& entry : patch.entries_) {
        const auto column = static_cast<size_t>(entry.column);
        std::swap(varUl[column], entry.upperLimit);
        if (patch.withObjective_) std::swap(objectives[column], entry.objective);
    }
    for (LinearProgramPatch::Pin& pin : patch.pins_) std::swap(varLl[static_cast<size_t>(pin.column)], pin.lowerLimit);
}

// The second swap restores the program; the results are then picked from the full solution,
// indexed by column.
void LinearProgram::RevertPatchAndGetResult(LinearProgramPatch& patch, const std::vector<double>& result) {
    ApplyPatch(patch);
    for (LinearProgramPatch::Entry& entry : patch.entries_) entry.result = result[static_cast<size_t>(entry.column)];
}

double LinearProgram::GetOverloadTestVariantTotalIngress() const {
    const int index = collectorOverloadTestVariantTotalIngressResultIndex;
    return index >= 0 ? collectorOverloadTestVariant[index].result : 0;
}

}  // namespace game
