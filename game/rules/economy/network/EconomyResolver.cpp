#include "game/rules/economy/network/EconomyResolver.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/time/Stopwatch.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/rules/economy/network/ReadSolution.h"
#include "game/rules/economy/network/ResourceCollectorSchedule.h"

namespace game {
namespace {

constexpr double kLongestSolve = 15;  // seconds of this thread alone
constexpr int kMostReports = 10;
constexpr float kLargestExtraScale = 100, kExtraScaleUnit = 7.1f;
constexpr int kRounds = 5, kAttemptsInARound = 10, kMoreIterations = 2500;
constexpr int kColumnsPerIteration = 1;  // of a large program; a first solve takes up to a third of that

float NextExtraScale(float scale) { return scale + 1 > kLargestExtraScale ? 1 : scale + 1; }

}  // namespace

EconomyResolver::EconomyResolver(Contexts& contexts, const std::stop_token& stop)
    : contexts_(contexts),
      stop_(stop),
      builder_(contexts, stop),
      runner_([this](const std::string& line) { lpOutputMessage_ += line + "\n"; },
              [this](const std::string& line, bool) { lpOutputMessage_ += line + "\n"; }, stop) {}

void EconomyResolver::LastSuccessfulExtraScale(float scale) {
    lastSuccessfulExtraScale_ = std::isfinite(scale) ? std::clamp(scale, 1.0f, kLargestExtraScale) : 1;
}

void EconomyResolver::Report(const char* problem, double seconds) {
    std::string text = std::string("Solve error ") + problem;
    if (reports_ < kMostReports) {
        ++reports_;
        text += "\n" + lpOutputMessage_;
        problem_.kind = problem;
        problem_.milliseconds = 1000 * seconds;
        problem_.messages = lpOutputMessage_;
        if (const auto listener = SolveProblem::Listener().load()) listener(contexts_, problem_);
    }
    Logger::Error(text);
}

bool EconomyResolver::Do(bool maximumProductionSurplus, float intervalSeconds, HexCoord overloadTestTarget) {
    const double began = engine::Stopwatch::ThreadProcessorSeconds();
    Result.Clear();
    lpOutputMessage_.clear();
    problem_ = {.maximumProductionSurplus = maximumProductionSurplus,
                .intervalSeconds = intervalSeconds,
                .overloadTestTarget = overloadTestTarget,
                .extraScaleStart = lastSuccessfulExtraScale_};
    try {
        Result.Success = maximumProductionSurplus ? SolveForTimeAway(intervalSeconds)
                                                  : SolveForGame(intervalSeconds, overloadTestTarget);
    } catch (const std::exception& error) {
        lpOutputMessage_ += error.what();
    }
    if (!Result.Success) {
        if (!stop_.stop_requested()) Report("LPError");
        return false;
    }
    const double seconds = engine::Stopwatch::ThreadProcessorSeconds() - began;
    if (seconds > kLongestSolve) Report("TooLong", seconds);
    try {
        Result.CollectorSchedule = ResourceCollectorSchedule::CreateScheduleFromResult(contexts_, Result.WithBacklog);
    } catch (const std::exception& error) {
        lpOutputMessage_ += error.what();
        Report("CartSchedError");
    }
    if (lpOutputMessage_.find("fatal") != std::string::npos) {
        Report("LPError");
    } else if (!lpOutputMessage_.empty()) {
        Logger::Debug(lpOutputMessage_);
    }
    return true;
}

bool EconomyResolver::SolveForGame(float intervalSeconds, HexCoord overloadTestTarget) {
    builder_.BuildNetwork(Result.WithoutBacklog, false);
    Result.WithBacklog = Result.WithoutBacklog;
    Result.WithoutBacklog.OverloadTestTarget = overloadTestTarget;
    return SolvePass(Result.WithoutBacklog, {.intervalSeconds = intervalSeconds}) &&
           SolvePass(
               Result.WithBacklog,
               {.withBacklog = true, .intervalSeconds = intervalSeconds, .withoutBacklog = &Result.WithoutBacklog});
}

bool EconomyResolver::SolveForTimeAway(float intervalSeconds) {
    builder_.BuildNetwork(Result.WithBacklog, true);
    return SolvePass(Result.WithBacklog,
                     {.withBacklog = true, .maximizeProductionSurplus = true, .intervalSeconds = intervalSeconds});
}

bool EconomyResolver::SolvePass(EconomyNetwork& network, const ProgramTask& task) {
    if (stop_.stop_requested()) return false;
    if (network.Buildings.empty()) return true;
    WriteProgram(contexts_, task, network, linearProgram_);
    if (!RunWithRetries(task)) return false;
    ReadSolution(linearProgram_, task.withBacklog, network);
    return true;
}

bool EconomyResolver::RunWithRetries(const ProgramTask& task) {
    GameMetaStateContext& meta = *contexts_.gameMetaState;
    const double scale = meta.hasPrestige() ? (meta.prestige().Value + 1) * 0.01 : 1;

    lastMaxIterations_ = std::max(lastMaxIterations_, linearProgram_.Columns() / kColumnsPerIteration);
    int maxIterations = lastMaxIterations_;
    float begin = lastSuccessfulExtraScale_;
    for (int round = 0; round < kRounds; ++round, maxIterations += kMoreIterations) {
        int fewest = std::numeric_limits<int>::max();
        float extraScale = begin;
        for (int attempt = 0; attempt < kAttemptsInARound; ++attempt, extraScale = NextExtraScale(extraScale)) {
            const bool isSolved = runner_.RunProblem(linearProgram_, scale, task.withBacklog, task.intervalSeconds,
                                                     extraScale * kExtraScaleUnit, maxIterations);
            if (stop_.stop_requested()) return false;
            const int iterations = runner_.LastRunIterations;
            if (isSolved) {
                const bool wasHard = iterations >= lastMaxIterations_;
                lastSuccessfulExtraScale_ = wasHard ? NextExtraScale(extraScale) : extraScale;
                lastMaxIterations_ = maxIterations;
                return true;
            }
            if (iterations >= fewest) continue;
            fewest = iterations;
            begin = extraScale;  // of the next round
        }
        if (runner_.LastRunIterations < maxIterations) return false;  // more of them would not help
    }
    return false;
}

}  // namespace game
