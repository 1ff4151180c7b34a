#include "game/content/TimedBoosts.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/boosts/RunningBoosts.h"
#include "game/rules/stash/Boosters.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using namespace TransactionTools;

class Items : public testing::Test {
protected:
    GameMetaStateEntity& Give(const char* product) { return CreateItem(meta, product); }
    void Use(GameMetaStateEntity& item) { ActivateItem(realm.contexts, meta, item); }
    int Boosts() {
        int count = 0;
        for (const GameEntity* boost : realm.contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities())
            count += boost->boostId().Data == kBooster && !boost->isDestroy();
        return count;
    }

    static constexpr const char* kBooster = "Tb.Prd.All.1";
    Realm realm;
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
};

TEST_F(Items, ABoosterRunsAndTheNextOneMakesItLonger) {
    GameMetaStateEntity &first = Give(kBooster), &second = Give(kBooster), &third = Give(kBooster);
    EXPECT_EQ(FindConsumableItemForType(meta, kBooster), &first);
    Use(first);
    CheckBoostExpirations(realm.contexts);
    ASSERT_TRUE(first.hasItemLinkRuntime()) << "it has not even begun";
    EXPECT_EQ(FindConsumableItemForType(meta, kBooster), &second);
    realm.PlayFrames(2);
    const GameEntity& boost = *first.itemLinkRuntime().Link.Get();
    EXPECT_TRUE(boost.isBoostActive());

    const float end = boost.timestamp().Time, duration = TimedBoosts::GetBoostInfo(kBooster)->ActiveTime;
    Use(second);
    Use(second);
    EXPECT_EQ(boost.timestamp().Time, end + duration) << "once, however often one taps";
    EXPECT_TRUE(second.isItemConsumed());
    EXPECT_FALSE(second.hasItemLinkRuntime());
    EXPECT_EQ(Boosts(), 1);
    EXPECT_FALSE(third.isItemConsumed());

    realm.Play(2 * duration - 60, 30);
    EXPECT_TRUE(boost.isBoostActive());
    realm.Play(90, 30);
    EXPECT_FALSE(boost.isBoostActive());
    CheckBoostExpirations(realm.contexts);
    EXPECT_FALSE(first.hasItemLinkRuntime());
    EXPECT_EQ(Boosts(), 0);
}

TEST_F(Items, AfterARestartOnlyTheUsedBoosterIsTaken) {
    GameMetaStateEntity &spare = Give(kBooster), &used = Give(kBooster);
    Use(used);
    realm.PlayFrames(2);
    used.RemoveItemLinkRuntime();
    ReattachBoostsToItemsAndCheckExpiration(realm.contexts);
    EXPECT_TRUE(used.hasItemLinkRuntime());
    EXPECT_FALSE(spare.hasItemLinkRuntime());
}

TEST_F(Items, ACofferPaysWhatIsProducedOrStays) {
    ResourceCollectorsContext& carts = *realm.contexts.resourceCollectors;
    if (!carts.hasTotalTransportByType()) carts.SetTotalTransportByType({}, {}, {}, {}, {}, {}, {}, {}, {});
    carts.totalTransportByType().NetProduction = {{ResourceType::Food, 2}, {ResourceType::Wood, -1}};
    const auto& info = dynamic_cast<const ItemInfoCoffer&>(*FindItemInfo("Cof.Food.1"));
    GameMetaStateEntity &food = Give("Cof.Food.1"), &material = Give("Cof.Mat.1");

    const double before = realm.Stock()[ResourceType::Food];
    Use(material);
    EXPECT_FALSE(material.isItemConsumed());
    Use(food);
    EXPECT_TRUE(food.isItemConsumed());
    EXPECT_DOUBLE_EQ(realm.Stock()[ResourceType::Food] - before, 2 * 60 * info.Factor);
    EXPECT_EQ(carts.totalTransportByType().NetProduction[ResourceType::Food], 2) << "the totals are not the coffer's";
}

TEST_F(Items, ABoughtDoublerDoubles) {
    Give("Misc.PermaX2");
    meta.CreateEntity()->AddTxProductId("Misc.PermaX2");  // its purchase
    realm.PlayFrames(2);
    std::vector<std::string> doublers;
    for (const GameEntity* boost : realm.contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities()) {
        if (boost->boostId().Data.starts_with("Iap_")) doublers.push_back(boost->boostId().Data);
    }
    EXPECT_EQ(doublers, std::vector<std::string>{"Iap_2"});
}

TEST_F(Items, EntriesTellWithWhichContentTheyWereMade) {
    EnsureInitialCheckpoint(meta);
    GameMetaStateEntity &first = Give("Pu.Prd.Food.1"), &second = Give("Pu.Prd.Food.1");
    Use(first);
    Use(second);
    const GameMetaStateEntity* const tag = GetLastTxWithContentVersionInContext(meta);
    ASSERT_TRUE(tag);
    EXPECT_EQ(tag->txContentVersion().ContentId, "25");
    EXPECT_EQ(meta.GetGroup(GameMetaStateMatcher::TxContentVersion)->count(), 1);
    EXPECT_EQ(meta.shopState().LastItemSeen, -1);
}

}  // namespace
}  // namespace game
