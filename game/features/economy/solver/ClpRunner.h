#pragma once
#include <array>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>

namespace game {

class ClpModelHandle;
class LinearProgram;
class LinearProgramResultSet;

/// Solves linear programs with changing settings until one works. What worked is tried first the next time.
class ClpRunner {
public:
    using Logger = std::function<void(const std::string& line)>;
    using ErrorLogger = std::function<void(const std::string& line, bool isLastTry)>;

    /// A stop ends the running solve, and every later one at its start; the problem then counts as unsolved.
    ClpRunner(Logger logger, ErrorLogger errorLogger, std::stop_token stop = {});

    /// Solves the program into its result sets: with backlog that problem alone, else the main problem and its variants.
    /// Answers whether all were solved.
    bool RunProblem(LinearProgram& data, double scale, bool withBacklog, float intervalSeconds, float extraScale,
                    int maxIterations);

    /// The most that one try of the last problem took.
    int LastRunIterations = 0;

private:
    Logger logger_;
    ErrorLogger errorLogger_;
    std::stop_token stop_;
};

}  // namespace game
