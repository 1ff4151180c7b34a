#include "game/features/economy/program/LinearProgramResultSet.h"

namespace game {

void LinearProgramResultSet::Setup(int columns, int rows) {
    const auto values = static_cast<size_t>(columns), states = values + static_cast<size_t>(rows);
    if (lastResultColumnResult.size() >= values && resultStatusData.size() >= states) return;
    lastResultColumnResult.assign(values, 0);
    resultStatusData.assign(states, 0);
    hasValidResult = false;
}

void LinearProgramResultSet::Scale(double factor) {
    for (double& value : lastResultColumnResult) value *= factor;
}

}  // namespace game
