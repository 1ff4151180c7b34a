#include <cmath>
#include <set>

#include "game/rules/research/ResearchProgress.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/research/ResearchTexts.h"
#include "game/screens/research/TechTreeEntryView.h"
#include "game/screens/research/TechTreeLayout.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

TEST(ResearchViews, EachTechnologyStandsBelowWhatItNeeds) {
    const Realm realm;
    size_t count = 0;
    for (const TechSubTree subtree : {TechSubTree::Food, TechSubTree::Material, TechSubTree::Science}) {
        const TechTreeLayout::Page page = TechTreeLayout::Arrange(BalanceTools::Data().Techtree, subtree);
        std::set<std::pair<int, int>> taken;
        for (const auto& [id, row, column] : page.places) {
            EXPECT_TRUE(taken.emplace(row, column).second) << id;
            EXPECT_TRUE(row < page.rows && column < TechTreeLayout::kColumns) << id;
        }
        for (const TechTreeLayout::Link& link : page.links) {
            const TechTreeLayout::Place &from = page.places[static_cast<size_t>(link.from)],
                                        &to = page.places[static_cast<size_t>(link.to)];
            EXPECT_LT(from.row, to.row) << to.techId;
            for (size_t i = 1; i < link.line.size(); ++i) {
                const TechTreeLayout::Bend &begin = link.line[i - 1], &end = link.line[i];
                if (begin.column != end.column || begin.column == std::floor(begin.column)) continue;
                for (int row = begin.row + !begin.isAbove; row < end.row; ++row)
                    EXPECT_FALSE(taken.contains({row, static_cast<int>(begin.column)}))
                        << "the line from " << from.techId << " to " << to.techId << " runs behind another";
            }
        }
        count += page.places.size();
    }
    EXPECT_EQ(count, BalanceTools::Data().Techtree.Data.size());
}

class TechTreeEntryTests : public RealmFixture {};

TEST_F(TechTreeEntryTests, AreMarkedWhereThereIsALevelToResearch) {
    engine::SceneObject* entry = engine::Template::Instantiate("TechTreeEntry", canvas);
    TechStateTools::UnlockOrLevelupTechImmediate(*contexts, "Tech.Hunter");
    for (const auto& [tech, level, isNew, canUpgrade] :
         {std::tuple("Tech.Bakery", 0, false, false),
          {"Tech.Winery", 0, true, false},
          {"Tech.Winery", 3, false, true},
          {"Tech.Winery", TechStateTools::GetMaxLevel("Tech.Winery"), false, false}}) {
        while (TechStateTools::GetCurrentLevel(*contexts, tech) < level)
            TechStateTools::UnlockOrLevelupTechImmediate(*contexts, tech);
        entry->Get<TechTreeEntryView>()->SetData(tech);
        EXPECT_EQ(Below(*entry, "new")->IsActiveSelf(), isNew) << tech << level;
        EXPECT_EQ(Below(*entry, "upgrade")->IsActiveSelf(), canUpgrade) << tech << level;
    }
}

class ResearchTextsTests : public testing::Test {
protected:
    void Raise(const char* tech, int level) {
        for (int i = 0; i < level; ++i) TechStateTools::UnlockOrLevelupTechImmediate(realm.contexts, tech);
    }
    Realm realm;
    Contexts& contexts = realm.contexts;
};

TEST_F(ResearchTextsTests, SayWhatIsMissing) {
    using ResearchTexts::GetObstacle;
    EXPECT_EQ(GetObstacle(contexts, "Tech.Farm"), "Missing Research: Winery");
    EXPECT_EQ(GetObstacle(contexts, "Tech.Bakery"), "Missing Research: Farm Lvl 3");
    Raise("Tech.Farm", 3);
    EXPECT_THAT(GetObstacle(contexts, "Tech.Bakery"), IsEmpty());
    realm.Castle().ReplaceLevel(5);
    EXPECT_THAT(GetObstacle(contexts, "Tech.Stockpile"), HasSubstr("Castle Level 7"));
    realm.Castle().ReplaceLevel(7);
    EXPECT_THAT(GetObstacle(contexts, "Tech.Stockpile"), IsEmpty());
}

TEST_F(ResearchTextsTests, CompareALevelWithTheNext) {
    const struct {
        const char* tech;
        int level;
        const char *current, *next;
    } cases[] = {{"Tech.NeighboursFarm", 0, "x2", ""},
                 {"Tech.NeighboursFarm", 1, "x2", "x2.01"},
                 {"Tech.BridgeBuilding", 29, "\n1", "\n2"},
                 {"Tech.Stockpile", 100, "x", ""},
                 {"Tech.TradeNetwork", 1, "2", "3"}};
    for (const auto& [tech, level, current, next] : cases) {
        Raise(tech, level);
        const ResearchTexts::Comparison table = ResearchTexts::Compare(contexts, tech);
        EXPECT_THAT(table.current, HasSubstr(current)) << tech;
        EXPECT_THAT(table.next, *next ? testing::Matcher<std::string>(HasSubstr(next)) : IsEmpty()) << tech;
    }
    Raise("Tech.Winery", 100);
    const ResearchTexts::Comparison winery = ResearchTexts::Compare(contexts, "Tech.Winery");
    EXPECT_THAT(winery.next, Not(IsEmpty())) << "a producer shows what its last level makes";
    EXPECT_EQ(std::ranges::count(winery.rows, '\n'), std::ranges::count(winery.current, '\n'));
    EXPECT_EQ(std::ranges::count(winery.rows, '\n'), std::ranges::count(winery.next, '\n'));
}

TEST_F(ResearchTextsTests, AnswerForEveryTechnology) {
    for (const int level : {0, 1}) {
        for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data) {
            if (level > 0) Raise(id.c_str(), 1);
            EXPECT_THAT(ResearchTexts::GetDescription(contexts, id), Not(HasSubstr("no_desc"))) << id;
            EXPECT_THAT(ResearchTexts::Compare(contexts, id).rows, Not(IsEmpty())) << id;
        }
    }
}

TEST_F(ResearchTextsTests, NameWhatIsResearched) {
    using ResearchProgress::GetCurrentResearchNameAndLevel;
    EXPECT_EQ(GetCurrentResearchNameAndLevel(contexts), "No Active Research.");
    Raise("Tech.Sawmill", 2);
    TechStateTools::StartResearch(contexts, "Tech.Sawmill");
    EXPECT_EQ(GetCurrentResearchNameAndLevel(contexts), "Sawmill Lvl 3");
    TechStateTools::PauseResearch(contexts);
    EXPECT_EQ(GetCurrentResearchNameAndLevel(contexts), "Sawmill Lvl 3 (Paused)");
    const ResourceList cost{{ResourceType::Science, 100}};
    EXPECT_EQ(ResearchProgress::GetResearchPercentCompleted(cost, {{ResourceType::Science, 25}}), 0.25f);
}

}  // namespace
}  // namespace game
