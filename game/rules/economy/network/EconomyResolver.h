#pragma once
#include <stop_token>
#include <string>

#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/economy/network/NetworkBuilder.h"
#include "game/rules/economy/network/SolveProblem.h"
#include "game/rules/economy/network/WriteProgram.h"
#include "game/rules/economy/program/LinearProgram.h"
#include "game/rules/economy/solver/ClpRunner.h"

namespace game {

class Contexts;

/// Finds the best flows for a game: who delivers what to whom, and over which ways. It reads the contexts that it is
/// given, which nobody else may use meanwhile, and the balance data of its thread. It lives as long as the solver's
/// thread, since each solve starts from the last one.
class EconomyResolver {
public:
    explicit EconomyResolver(Contexts& contexts, const std::stop_token& stop = {});

    /// For a running game: what flows in `intervalSeconds`, first from production alone, then with what the stocks
    /// hold. For time away (`maximumProductionSurplus`) only the latter, and producers fill their own stores. The cell
    /// under test may be Invalid. The result says whether it worked; the reason of a failure is logged.
    bool Do(bool maximumProductionSurplus, float intervalSeconds, HexCoord overloadTestTarget);

    EconomyResult Result;

    /// The scale with which the solver coped last. Saves keep it, so that the next start finds it at once.
    float LastSuccessfulExtraScale() const { return lastSuccessfulExtraScale_; }
    /// What is no number from 1 to 100 becomes one.
    void LastSuccessfulExtraScale(float scale);

private:
    /// Tells the log what went wrong and, the first few times, all that the solver said.
    void Report(const char* problem, double seconds = 0);

    bool SolveForGame(float intervalSeconds, HexCoord overloadTestTarget);
    bool SolveForTimeAway(float intervalSeconds);
    bool SolvePass(EconomyNetwork& network, const ProgramTask& task);
    /// Tries one scale after the other, and gives the solver more time when it runs out of it.
    bool RunWithRetries(const ProgramTask& task);

    Contexts& contexts_;
    const std::stop_token stop_;
    NetworkBuilder builder_;
    LinearProgram linearProgram_;
    std::string lpOutputMessage_;  // what the solver said in this solve: nothing while all goes well
    SolveProblem problem_;         // what this solve is, should it fail
    int reports_ = 0;              // with all that the solver said
    ClpRunner runner_;
    float lastSuccessfulExtraScale_ = 1;
    int lastMaxIterations_ = 5000;
};

}  // namespace game
