#pragma once
#include <atomic>
#include <string>

#include "game/lib/HexCoord.h"

namespace game {

class Contexts;

/// A solve that went wrong, with all that is needed to try it again.
struct SolveProblem {
    std::string kind = {};  // "LPError", "TooLong" or "CartSchedError"
    double milliseconds = 0;
    bool maximumProductionSurplus = false;
    float intervalSeconds = 0;
    HexCoord overloadTestTarget;
    float extraScaleStart = 1;
    std::string messages = {};  // all that the solver said

    /// Who reports it. Called on the solver's thread, with the contexts that were solved.
    static std::atomic<void (*)(Contexts& contexts, const SolveProblem& problem)>& Listener() {
        static std::atomic<void (*)(Contexts&, const SolveProblem&)> listener = nullptr;
        return listener;
    }
};

}  // namespace game
