#include <gmock/gmock.h>

#include "game/lib/BuildingList.h"
#include "game/lib/ResourceList.h"
#include "game/lib/ResourceTools.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

namespace game {
namespace {

using enum ResourceType;

std::vector<ResourceList::Rse> In(const ResourceList& list) { return {list.begin(), list.end()}; }

TEST(ResourceList, EntriesStaySortedAndOnlySettingRemoves) {
    struct {
        const char* what;
        void (*change)(ResourceList&);
        std::vector<ResourceList::Rse> left;
    } const cases[] = {
        {"add", [](ResourceList& l) { l.AddResource(Fruit, 1); }, {{Wood, 5}, {Fruit, 1}, {Planks, 2}}},
        {"add up to 0", [](ResourceList& l) { l.AddResource(Wood, -5); }, {{Wood, 0}, {Planks, 2}}},
        {"add nothing", [](ResourceList& l) { l.AddResource(Food, 0); }, {{Wood, 5}, {Planks, 2}}},
        {"set", [](ResourceList& l) { l.SetResource(Almanach, 1); }, {{Wood, 5}, {Planks, 2}, {Almanach, 1}}},
        {"set to 0", [](ResourceList& l) { l.SetResource(Wood, 0); }, {{Planks, 2}}},
        {"set absent to 0", [](ResourceList& l) { l.SetResource(Food, 0); }, {{Wood, 5}, {Planks, 2}}},
        {"bigger", [](ResourceList& l) { l.SetResourceIfBigger(Wood, 4); }, {{Wood, 5}, {Planks, 2}}},
        {"not below 0",
         [](ResourceList& l) {
             l.AddResourceEnsureResultGreaterEqualZero(Food, -3);
             l.AddResourceEnsureResultGreaterEqualZero(Planks, -3);
         },
         {{Food, 0}, {Wood, 5}, {Planks, 0}}},
        {"multiply", [](ResourceList& l) { l.Multiply(2); }, {{Wood, 10}, {Planks, 4}}},
        {"multiply by 0", [](ResourceList& l) { l.Multiply(0); }, {}},
        {"subtract itself", [](ResourceList& l) { l.SubtractResources(l); }, {{Wood, 0}, {Planks, 0}}},
        {"whitelist", [](ResourceList& l) { l.ClearNonWhitelisted({Planks}); }, {{Planks, 2}}},
    };
    for (const auto& [what, change, left] : cases) {
        ResourceList list{{Planks, 2}, {Wood, 5}};
        change(list);
        EXPECT_THAT(In(list), ElementsAreArray(left)) << what;
    }
}

TEST(ResourceList, CopiesShareTheirEntries) {
    ResourceList stock{{Wood, 5}};
    const ResourceList sameStock = stock, own = stock.Copy(), fresh;
    ResourceList copyOfFresh = fresh;
    stock.AddResource(Wood, 1);
    copyOfFresh.AddResource(Wood, 1);
    EXPECT_EQ(sameStock[Wood], 6);
    EXPECT_EQ(own[Wood], 5);
    EXPECT_TRUE(fresh.IsEmpty());
    EXPECT_EQ(stock, sameStock);
    EXPECT_FALSE(own == stock);
}

TEST(ResourceList, Sums) {
    const ResourceList list{{Wood, 4}, {Clay, 4}, {Food, -1}};
    EXPECT_EQ(list.Sum(), 7);
    EXPECT_EQ(list.MaxVal(), (ResourceList::Rse{Wood, 4}));
    EXPECT_EQ(ResourceList().MaxVal(), (ResourceList::Rse{Count, 0}));
    EXPECT_EQ(list.ToString(), "[Food:-1, Wood:4, Clay:4]");
    EXPECT_EQ(ResourceList().ToString(), "null");
}

TEST(ResourceList, OldSavesHoldAmountsByNumber) {
    ResourceList list;
    list.FromOldList({1, 0, 3});
    EXPECT_THAT(In(list), ElementsAre(ResourceList::Rse{Food, 1}, ResourceList::Rse{Science, 3}));
    EXPECT_THAT((ResourceList{{Fruit, 2}}.ToOldFormat()), ElementsAre(0, 0, 0, 2, 0, 0, 0));
    EXPECT_THROW((ResourceList{{Herbs, 2}}.ToOldFormat()), std::runtime_error);
}

TEST(BuildingList, IsSortedAndMergedAfterReading) {
    using enum BuildingType;
    BuildingList list;
    list.R = std::make_shared<BuildingList::Entries>(
        BuildingList::Entries{{Farm, 2}, {Settlement, 1}, {Farm, 3}, {Kiln, 0}});
    list.OnAfterDeserialize();
    EXPECT_THAT(*list.R, ElementsAre(BuildingList::Bse{Settlement, 1}, BuildingList::Bse{Farm, 5}));
}

TEST(ResourceTools, SumUpResourcesByCategory) {
    const ResourceCategories categories({{Fruit, 1.5}, {Meat, 2}}, {{Wood, 1}, {Planks, 3}, {Bricks, 4}},
                                        {{Pigment, 1}, {Oil, 9}, {Resin, 1}});
    EXPECT_EQ(categories.CountIn(Wood), 2);
    EXPECT_EQ(categories.CountIn(Science), 2);
    std::vector<ResourceType> science;
    for (ResourceType type = Science; type != Count; type = categories.Next(type)) science.push_back(type);
    EXPECT_THAT(science, ElementsAre(Science, Pigment, Resin));

    ResourceTools::UseCategories(categories);
    ResourceList sum;
    ResourceTools::SummarizeVirtual({{Food, 10}, {Fruit, 5}, {Meat, 1}, {Planks, 2}, {Bricks, 1}}, sum);
    EXPECT_THAT(In(sum), ElementsAre(ResourceList::Rse{Food, 19.5}, ResourceList::Rse{Wood, 10}));
    ResourceList oil{{Oil, 1}};
    EXPECT_THROW(ResourceTools::SummarizeVirtualInPlace(oil), std::out_of_range);
}

TEST(ResourceTools, OutsideNamesAreChecked) {
    EXPECT_EQ(ResourceTools::TryParseString(" Wood "), Wood);
    EXPECT_EQ(ResourceTools::TryParseString("18"), Planks);
    for (const char* text : {"wood", "", "9999", "-1", "1 2"}) EXPECT_EQ(ResourceTools::TryParseString(text), Count);
}

}  // namespace
}  // namespace game
