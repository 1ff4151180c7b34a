#include "game/rules/economy/program/LinearProgramResultSet.h"

namespace game {

void LinearProgramResultSet::Setup(int columns, int rows) {
    const auto values = static_cast<size_t>(columns), states = values + static_cast<size_t>(rows);
    if (lastResultColumnResult.size() >= values && resultStatusData.size() >= states) return;
    lastResultColumnResult.assign(values, 0);
    resultStatusData.assign(states, 0);
    hasValidResult = false;
    factor_ = 0;
}

void LinearProgramResultSet::ScaleDown(double factor) {
    if (factor == factor_) {
        lastResultColumnResult = solverNumbers_;
    } else {
        for (double& value : lastResultColumnResult) value *= factor;
    }
}

void LinearProgramResultSet::ScaleUp(double factor) {
    solverNumbers_ = lastResultColumnResult;
    factor_ = factor;
    for (double& value : lastResultColumnResult) value /= factor;
}

}  // namespace game
