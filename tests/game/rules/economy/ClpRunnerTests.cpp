#include <cmath>
#include <gmock/gmock.h>

#include "game/rules/economy/program/LinearProgram.h"
#include "game/rules/economy/solver/ClpRunner.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ClpRunnerTests : public testing::Test {
protected:
    /// A mine gives up to `most`; a near store takes 3 of it, a far one the rest at a price.
    void Fill(double most) {
        program.Setup(1);
        program.AddColumn(-1, most);
        program.AddEntry(0, 1);
        program.AddColumn(0.1, 3);
        program.AddEntry(0, -1);
        program.AddColumn(0.5);
        program.AddEntry(0, -1);
        program.Finish();
    }
    bool Solve(std::stop_token stop = {}) {
        errors.clear();
        ClpRunner runner([](const std::string&) {}, [this](const std::string& line, bool) { errors.push_back(line); },
                         std::move(stop));
        const bool isSolved = runner.RunProblem(program, 1, false, 15, 7.1f, 5000);
        return isSolved;
    }

    LinearProgram program;
    std::vector<std::string> errors;
};

TEST_F(ClpRunnerTests, FindsTheBestFlow) {
    Fill(10);
    ASSERT_TRUE(Solve());
    EXPECT_THAT(program.nbl.lastResultColumnResult,
                ElementsAre(testing::DoubleNear(10, 1e-9), testing::DoubleNear(3, 1e-9), testing::DoubleNear(7, 1e-9)));
}

TEST_F(ClpRunnerTests, AFailedSolveIsNotTakenForASolution) {
    Fill(10);
    ASSERT_TRUE(Solve());

    Fill(2);
    program.varLl[1] = 3;  // the store takes more than there is
    EXPECT_FALSE(Solve());
    EXPECT_EQ(errors.size(), 24u) << "one line for each setting";
    EXPECT_THAT(errors.front(), HasSubstr("LP pinf tm_nbl"));

    Fill(10);
    ASSERT_TRUE(Solve());
    EXPECT_NEAR(program.nbl.lastResultColumnResult[0], 10, 1e-9);

    Fill(std::nan(""));
    EXPECT_FALSE(Solve());
    EXPECT_THAT(errors, ElementsAre(HasSubstr("LP damaged")));
}

TEST_F(ClpRunnerTests, AStopEndsAllSolvesInSilence) {
    std::stop_source stop;
    stop.request_stop();
    Fill(10);
    EXPECT_FALSE(Solve(stop.get_token()));
    EXPECT_THAT(errors, IsEmpty());
}

}  // namespace
}  // namespace game
