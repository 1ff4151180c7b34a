/*
 * Compares generated governors with a stored table, so that a seed goes on giving the same
 * governor. For each row the test creates the governor from map and seed, checks his class, face
 * and traits, then rerolls two traits and checks them again. Smaller tests cover content with too
 * few traits, the degrees drawn from a roll and the seeds of the offer slots. A change to the
 * order or number of random draws shows up here first.
 */
#include <array>
#include <sstream>

#include "engine/storage/Files.h"
#include "game/lib/Random.h"
#include "game/lib/StringSerializationApi.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorOperations.h"
#include "tests/game/Rules.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {
namespace {

using namespace GovernorTools;

std::string TextOf(const GameMetaStateEntity& governor) {
    std::string text;
    for (const auto& [id, roll] : governor.governorTraits().Roll) {
        std::array<char, 32> number{};
        // Nine significant digits tell any two float values apart, so the texts are equal only if
        // the rolls are identical.
        std::snprintf(number.data(), number.size(), "%.9g", double{roll});
        text += (text.empty() ? "" : " ") + id + ":" + number.data() + ":" +
                std::to_string(governor.governorTraits().Degree.at(id));
    }
    return text;
}

class GovernorGeneration : public Rules {
protected:
    /// The content that the table was made with.
    void Use(const std::string& version) {
        const auto text = engine::Files::Read("tools/governors/content" + version + ".json").value();
        const auto content = StringSerializationApi::Deserialize<BalanceData>(text);
        // Only the fields that generation depends on are taken from the file; the rest stays as
        // the fixture has it. Working on a copy leaves data untouched for the next call.
        auto used = std::make_shared<BalanceData>(*data);
        used->GovernorTraits = content.GovernorTraits;
        used->GovernorTraitSpawnTableData = content.GovernorTraitSpawnTableData;
        used->MapCampaign = content.MapCampaign;
        used->TraitRerollMax = content.TraitRerollMax;
        used->TraitRerollDeltaStep = content.TraitRerollDeltaStep;
        used->DataVersion = content.DataVersion;
        ASSERT_TRUE(BalanceTools::Activate(used, used->DataVersion, used->DataVersion));
    }

    GameMetaStateContext& meta = *contexts.gameMetaState;
};

TEST_F(GovernorGeneration, GivesEachSeedTheGovernorOfTheTable) {
    // The list of faces is shared by the whole program, so it is filled here and emptied at the
    // end. A face number is taken modulo its size: with five faces, 7 gives C.
    Faces() = {"A", "B", "C", "D", "E"};
    std::istringstream table(engine::Files::Read("tools/governors/governors.tsv").value());
    std::string line;
    std::getline(table, line);
    std::string version;
    int rows = 0;
    for (; std::getline(table, line); ++rows) {
        SCOPED_TRACE(line);
        std::vector<std::string> row;
        std::istringstream cells(line);
        for (std::string cell; std::getline(cells, cell, '\t');) row.push_back(cell);
        ASSERT_EQ(row.size(), 8);
        // The content is replaced only when the version in the first column changes, so rows of
        // one version should stand together to save loading it again.
        if (row[0] != version) Use(version = row[0]);

        const int seed = std::stoi(row[3]), highestMap = std::stoi(row[2]);
        GameMetaStateEntity& governor = *CreateGovernorEntityFromSeed(meta, std::stoi(row[1]), highestMap, seed);
        EXPECT_EQ(governor.txProductId().Data, "Gov." + row[4] + ".Rnd." + row[2]);
        EXPECT_EQ(governor.assetId().Id, Faces()[std::stoul(row[5]) % Faces().size()]);
        EXPECT_EQ(TextOf(governor), row[6]);

        // The rerolls have a generator of their own. For seeds from 0 on, its seed is negative,
        // 134 giving -135, and so differs from any that governors are made with.
        MersenneTwister random(-1 - seed);
        const std::vector<std::string> traits = TraitsOf(governor);
        // Both rerolls draw from the same generator, so their order is part of what the table
        // records.
        const bool isHighest = PerformTraitReroll(governor, traits.front(), 3, false, 10, random);
        PerformTraitReroll(governor, traits.back(), 1, true, 0, random);
        EXPECT_EQ(TextOf(governor) + (isHighest ? " max" : ""), row[7]);
    }
    // An empty or truncated table would otherwise pass.
    EXPECT_GE(rows, 30);
    Faces().clear();
}

TEST_F(GovernorGeneration, MakesNobodyWhenTheContentHasTooFewTraits) {
    Use("25");
    // Every table is cut down to two rows that cannot yield enough different traits. Dt.Few is
    // added after the loop, which would otherwise overwrite it with a table that refers to itself.
    BalanceTools::ChangeActive([](BalanceData& changed) {
        for (auto& [id, table] : changed.GovernorTraitSpawnTableData)
            table = {{"Dt.Few", 1, 0}, {table[0].TraitId, 0, 0}};
        changed.GovernorTraitSpawnTableData["Dt.Few"] = {{"Trt.FGG.FoodProd", 1, 0}, {"Trt.MGG.MatProd", 1, 9}};
    });
    constexpr int kFoodSeed = 134;
    const int before = meta.count();
    EXPECT_THROW(CreateGovernorEntityFromSeed(meta, 0, 0, kFoodSeed), std::runtime_error);
    // The failure must leave no half-made governor behind in the context.
    EXPECT_EQ(meta.count(), before);
}

TEST_F(GovernorGeneration, DrawsHighDegreesOnTheLatestMapsOnly) {
    // Nearly the same high roll gives degree 1, 2 or 4 depending on the two map numbers. On map 3
    // of 3, 0.95 is the lowest roll for degree 1.
    EXPECT_EQ(GetTraitDegreeFromRoll(0, 0, 0.9999), 1);
    EXPECT_EQ(GetTraitDegreeFromRoll(1, 2, 0.9999), 2);
    EXPECT_EQ(GetTraitDegreeFromRoll(2, 3, 0.9999), 2);
    EXPECT_EQ(GetTraitDegreeFromRoll(3, 3, 0.9998), 4);
    EXPECT_EQ(GetTraitDegreeFromRoll(3, 3, 0.95), 1);
    EXPECT_EQ(GetTraitDegreeFromRoll(3, 3, 0.9499), 0);
}

TEST_F(GovernorGeneration, GivesEachSlotASeedOfItsOwnForEachInterval) {
    constexpr int kDay = 86400;
    // The time lies 100 seconds after a day's beginning, so adding a day less 101 seconds reaches
    // that day's last second, and taking off 101 reaches the last second of the day before.
    constexpr int64_t kStart = 1'600'000'000, kNow = 20'000 * int64_t{kDay} + 100;
    Activate();
    const int seed = GetGovernorSeed(kStart, kNow, 1, 2, 0);
    EXPECT_EQ(GetGovernorSeed(kStart, kNow + kDay - 101, 1, 2, 0), seed);
    // The offset moves the start of the interval: 200 seconds earlier with an offset of 200 is the
    // same interval.
    EXPECT_EQ(GetGovernorSeed(kStart, kNow - 200, 1, 2, 200), seed);
    std::set<int> seeds{seed};
    // One thing differs in each call: the day before, the day after, swapped numbers, another
    // slot, another start. All must differ from the first seed and from one another.
    for (const int other : {GetGovernorSeed(kStart, kNow - 101, 1, 2, 0), GetGovernorSeed(kStart, kNow + kDay, 1, 2, 0),
                            GetGovernorSeed(kStart, kNow, 2, 1, 0), GetGovernorSeed(kStart, kNow, 1, 3, 0),
                            GetGovernorSeed(kStart + 1, kNow, 1, 2, 0)}) {
        EXPECT_TRUE(seeds.insert(other).second);
        EXPECT_TRUE(other >= 0 && other < 1 << 30);
    }
}

}  // namespace
}  // namespace game
