#include "engine/base/Log.h"
#include "game/entities/CacheContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum ResourceType;
using Buildings = std::vector<BuildingType>;

class BoostSums : public testing::Test {
protected:
    BoostSums() {
        for (GameEntity* boost : realm.contexts.game->GetGroup(GameMatcher::GlobalBoost)->GetEntities())
            realm.contexts.game->DestroyEntity(boost);
    }
    GameEntity& Add(const char* id, double multiplier, ResourceType resource, const Buildings& buildings = {}) {
        GameEntity& boost = *realm.contexts.game->CreateEntity();
        boost.AddBoostId(id);
        boost.AddProductionBoost(multiplier, buildings, resource);
        boost.AddCartCapacityBoost(multiplier, buildings, resource);
        boost.isGlobalBoost(true);
        return boost;
    }
    const AggregatedGlobalProductionBoosts& Production() {
        realm.PlayFrames(2);
        return realm.contexts.cache->aggregatedGlobalProductionBoosts();
    }
    double Of(ResourceType type) { return Production().ResourceMultipliers[static_cast<size_t>(type)]; }

    Realm realm;
};

TEST_F(BoostSums, ItemsAddUpAndAllOthersMultiply) {
    Add("Tb.1", 1.5, Count);
    GameEntity& wood = Add("Tb.2", 2, Wood);
    Add("Tb.3", 0, Food);
    EXPECT_EQ(Of(Food), 1.5);
    EXPECT_EQ(Of(Wood), 3.5);
    EXPECT_EQ(Of(Planks), 1) << "it has its category's";
    Add("PuPM", 2, Wood);
    EXPECT_EQ(Of(Wood), 7);
    EXPECT_EQ(realm.contexts.cache->aggregatedGlobalCartCapacityBoosts().ResourceMultipliers.ValueOr(Wood, 1), 7);
    wood.ReplaceProductionBoost(3, {}, Wood);
    EXPECT_EQ(Of(Wood), 9) << "a boost that changes counts anew";

    Add("A", 1.3, Count, {BuildingType::Farm});
    Add("B", 2, Count, {BuildingType::Farm, BuildingType::Count});
    Add("C", 5, Count, {BuildingType::Count});
    EXPECT_DOUBLE_EQ(Production().BuildingMultipliers.ValueOr(BuildingType::Farm, 1), 2.6);
    EXPECT_EQ(Production().GlobalMultipliers, 5);
}

TEST_F(BoostSums, ADamagedBoostHarmsNoOther) {
    Add("Tb.1", 2, Food);
    Add("Tb.2", 4, Food, {BuildingType::Farm});
    Add("X", 4, static_cast<ResourceType>(4000));
    EXPECT_EQ(Of(Food), 2);
    EXPECT_EQ(Production().GlobalMultipliers, 1);
}

TEST_F(BoostSums, TheVillagesRememberTheMostOfAllItems) {
    realm.contexts.gameMetaState->SetGovernorQuestState({{.MapId = 0, .QuestEnd = 1000}, {.MapId = 1, .QuestEnd = -1}},
                                                        0);
    GameEntity& item = Add("Tb.1", 3, Food);
    Add("PuPF", 7, Food);
    Production();
    item.ReplaceProductionBoost(2, {}, Food);
    Production();
    const auto& quests = realm.contexts.gameMetaState->governorQuestState().StartedQuests;
    EXPECT_EQ(quests[0].PeakProdBoost[Food], 3);
    EXPECT_EQ(quests[0].PeakTransBoost[Food], 3);
    EXPECT_EQ(quests[1].PeakProdBoost[Food], 0) << "over already";
}

}  // namespace
}  // namespace game
