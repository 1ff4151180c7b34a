/*
 * A patch collects its entries and pins while the program is filled, and later takes their open
 * limits from the main solution. That solution must be in the same scale as the program into which
 * the patch is swapped.
 */
#include "game/rules/economy/program/LinearProgramPatch.h"

namespace game {

/// Solvers may miss a limit by a little, so what is pinned may fall by a little.
constexpr double kPinnedShare = 0.99999999;

int LinearProgramPatch::AddPatch(int column, double upperLimit, double objective) {
    entries_.push_back({column, upperLimit, objective});
    return Count() - 1;
}

int LinearProgramPatch::AddPatchWithMainResultAsLimit(int column, double objective) {
    // The limit 0 only holds the place until SetFlaggedColumnBoundsFromResult fills it in.
    entries_.push_back({column, 0, objective, true});
    return Count() - 1;
}

void LinearProgramPatch::Reset() {
    entries_.clear();
    pins_.clear();
}

void LinearProgramPatch::SetFlaggedColumnBoundsFromResult(std::span<const double> mainResult) {
    for (Pin& pin : pins_) pin.lowerLimit = mainResult[static_cast<size_t>(pin.column)] * kPinnedShare;
    for (Entry& entry : entries_) {
        if (entry.hasMainResultAsLimit) entry.upperLimit = mainResult[static_cast<size_t>(entry.column)];
    }
}

// The cursor never moves back. With entries for columns 2 and 5, asking for 3 stops at 5 and
// answers `otherwise`; asking for 5 next finds its result.
double LinearProgramPatch::GetResultOrDefault(int column, double otherwise, int& cursor) const {
    while (cursor < Count() && (*this)[cursor].column < column) ++cursor;
    return cursor < Count() && (*this)[cursor].column == column ? (*this)[cursor].result : otherwise;
}

}  // namespace game
