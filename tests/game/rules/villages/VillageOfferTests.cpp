#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/villages/VillageOffers.h"
#include "tests/game/Content.h"
#include "tests/game/rules/governors/Governors.h"

namespace game {
namespace {

using GovernorTools::GetEphemeralGovernor;
using GovernorTools::GetExistingEphemeralGovernor;
using namespace NeutralVillageQuestTools;

class VillageOffers : public testing::Test {
protected:
    static constexpr int kMap = 0;
    static constexpr float kDay = 86400;

    VillageOffers() { GovernorTime::SetGovernorGameTimeAnchor(meta, 1'700'000'000); }

    const GameContent content;
    Contexts contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
};

TEST_F(VillageOffers, StayForAnIntervalOrForTheirDeliveries) {
    GameMetaStateEntity* const governor = GetEphemeralGovernor(meta, kMap, 2, 0);
    const int seed = governor->txSeed().Seed;
    EXPECT_EQ(GetEphemeralGovernor(meta, kMap, 2, 10), governor);
    EXPECT_EQ(governor->gridPosition().Data, GetPositionFromSlotId(kMap, 2));
    EXPECT_EQ(QuestResourceType(meta, kMap, 2, 0), GovernorTools::GetGovernorResourceType(*governor));
    const std::vector<std::string> traits = TraitsOf(*governor);

    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(meta, 0);
    meta.governorQuestState().StartedQuests.push_back(
        {.MapId = kMap, .SlotId = 2, .QuestStart = now, .QuestEnd = now + 100, .Seed = seed, .BVer = 18});
    EXPECT_EQ(GetExistingEphemeralGovernor(meta, kMap, 2, kDay), governor);
    meta.DestroyEntity(governor);
    GameMetaStateEntity* const again = GetEphemeralGovernor(meta, kMap, 2, kDay);
    EXPECT_EQ(TraitsOf(*again), traits) << "a save does not hold him";
    EXPECT_EQ(again->governorEphemeral().BVer, 18);

    meta.governorQuestState().StartedQuests.clear();
    EXPECT_EQ(GetExistingEphemeralGovernor(meta, kMap, 2, kDay), nullptr);
    EXPECT_NE(GetEphemeralGovernor(meta, kMap, 2, kDay)->txSeed().Seed, seed);
}

TEST_F(VillageOffers, TheFirstGovernorIsTheSameForEverybody) {
    GameMetaStateEntity* first = GetEphemeralGovernor(meta, kMap, 1, 0);
    EXPECT_EQ(first->txProductId().Data, FIRST_GOV_PRODUCT_ID);
    EXPECT_EQ(first->governorTraits().GetTier(), 0);
    EXPECT_GT(QuestResourceDemandForGovernor(meta, kMap, 1, 0), 0);
    const GameMetaStateEntity* const elsewhere = GetEphemeralGovernor(meta, kMap + 1, 1, 0);
    EXPECT_EQ(elsewhere->txProductId().Data, FIRST_GOV_PRODUCT_ID) << "nobody has won him yet";
    first = GetEphemeralGovernor(meta, kMap, 1, 0);
    ASSERT_TRUE(TransactionTools::MakeGovernorPermanent(meta, *first, false));
    EXPECT_NE(GetEphemeralGovernor(meta, kMap, 1, 0)->txProductId().Data, FIRST_GOV_PRODUCT_ID);
    EXPECT_FALSE(first->hasGridPosition()) << "somebody else lives there";
}

TEST_F(VillageOffers, CostMoreWithPrestigeAndWithDegrees) {
    const auto& maps = BalanceTools::Data().MapCampaign.Maps;
    const double gate = maps[2].PrestigeGate, next = maps[3].PrestigeGate;
    const double middle = std::sqrt(gate * next);
    EXPECT_NEAR(ScaleQuestSlotPrice(2, middle, 1000, 1), 1000, 1e-6);
    EXPECT_NEAR(ScaleQuestSlotPrice(2, next, 1000, 9) / ScaleQuestSlotPrice(2, next, 1000, 1), 9, 1e-6);
    EXPECT_EQ(ScaleQuestSlotPrice(2, 0, 1000, 9), ScaleQuestSlotPrice(2, gate, 1000, 9));

    GameMetaStateEntity& governor = AddGovernor(meta, {{"A", 1, 0}, {"B", 1, 0}});
    const double factor = GetValueAdjustFactor(governor);
    governor.governorTraits().Degree["B"] = 2;
    EXPECT_NEAR(GetValueAdjustFactor(governor), factor + 0.5, 1e-9);
}

}  // namespace
}  // namespace game
