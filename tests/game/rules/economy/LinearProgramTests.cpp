#include <gmock/gmock.h>

#include "game/rules/economy/program/LinearProgram.h"

namespace game {
namespace {

constexpr double kUnlimited = LinearProgram::kUnlimited;

class LinearProgramTests : public testing::Test {
protected:
    LinearProgramTests() {
        program.Setup(1);
        for (const double limit : {3.0, kUnlimited, 5.0}) {
            program.AddColumn(-1, limit);
            program.AddEntry(0, 1);
        }
        program.Finish();
    }
    LinearProgram program;
};

TEST_F(LinearProgramTests, AVariantLeavesNoTrace) {
    LinearProgramPatch& variant = program.inputBottleneckDetectionVariant;
    variant.AddPatch(0, kUnlimited, -2);
    variant.AddPatchWithMainResultAsLimit(2, 7);
    variant.PinToMainResult(1);
    const uint64_t before = program.ComputeProblemHash();

    variant.SetFlaggedColumnBoundsFromResult(std::vector<double>{1, 2, 4});
    program.ApplyPatch(variant);
    EXPECT_THAT(program.varUl, testing::ElementsAre(kUnlimited, kUnlimited, 4));
    EXPECT_THAT(program.objectives, testing::ElementsAre(-2, -1, 7));
    EXPECT_THAT(program.varLl, testing::ElementsAre(0, 2 * 0.99999999, 0));
    EXPECT_NE(program.ComputeProblemHash(), before);

    program.RevertPatchAndGetResult(variant, {10, 20, 30});
    EXPECT_EQ(program.ComputeProblemHash(), before);
    int cursor = 0;
    EXPECT_EQ(variant.GetResultOrDefault(0, -1, cursor), 10);
    EXPECT_EQ(variant.GetResultOrDefault(1, -1, cursor), -1);
    EXPECT_EQ(variant.GetResultOrDefault(2, -1, cursor), 30);
    EXPECT_EQ(variant.GetResultOrDefault(3, -1, cursor), -1);
}

TEST_F(LinearProgramTests, TheLargestLimitSetsTheScale) {
    const struct { double limit, scaled; } cases[] = {{10, 10 / 0.071}, {1e20, 1e12}};
    for (const auto& [limit, scaled] : cases) {
        program.varUl[0] = limit;
        const double factor = program.ScaleDown(0.01, 7.1);
        EXPECT_DOUBLE_EQ(program.varUl[0], scaled);
        EXPECT_EQ(program.varUl[1], kUnlimited);
        program.ScaleUp(factor);
        EXPECT_DOUBLE_EQ(program.varUl[0], limit);
    }
}

TEST_F(LinearProgramTests, TheSameScaleGivesTheSolverItsOwnNumbersBack) {
    const std::vector<double> found{0.1, 1.0 / 3, 12345.678};
    const double factor = program.ScaleDown(0.01, 7.1);
    program.nbl.lastResultColumnResult = found;
    program.ScaleUp(factor);
    EXPECT_DOUBLE_EQ(program.nbl.lastResultColumnResult[0], 0.1 * 0.071);
    program.ScaleDown(0.01, 7.1);
    EXPECT_EQ(program.nbl.lastResultColumnResult, found);
}

}  // namespace
}  // namespace game
