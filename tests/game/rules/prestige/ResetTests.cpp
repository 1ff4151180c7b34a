#include "engine/storage/Preferences.h"
#include "game/entities/CacheContext.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/prestige/GameReset.h"
#include "game/rules/prestige/MapCampaignStateExt.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/rules/stash/TransactionTools.h"
#include "tests/game/ContentFolder.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

class Reset : public testing::Test {
protected:
    Reset() { Kingdom::Found(realm.contexts, 40), realm.Play(2); }

    int Count(const Matcher<GameEntity>& matcher) { return game.GetGroup(matcher)->count(); }
    int Researched() { return meta.GetGroup(GameMetaStateMatcher::TechStateInfo)->count(); }
    GameMetaStateEntity& Deploy(int id, HexCoord place) {
        GameMetaStateEntity* governor = meta.CreateEntity();
        governor->AddItemId(id);
        governor->AddGovernorTraits({}, {});
        governor->AddGridPosition(place);
        return *governor;
    }

    Realm realm;
    GameContext& game = *realm.contexts.game;
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
};

TEST_F(Reset, KeepsWhatThePlayerHasEarnedAndBeginsAnew) {
    const double before = meta.prestige().Value,
                 gain = BalanceTools::ComputePrestigeGainedOnReset(realm.contexts).Total;
    const int researched = Researched();
    ASSERT_GT(gain, 0);
    const float clock = game.currentTime().Time;
    meta.ReplaceMapCampaignNext(4);  // its castle stands elsewhere
    GameMetaStateEntity &atCastle = Deploy(900, HexCoord::Zero), &inTheWay = Deploy(901, {-2, 4});

    ASSERT_TRUE(GameReset::Begin(realm.contexts));
    // A building of the old land was finished in the same frame.
    realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::FoodStore, {1, 0}, 1, false);
    realm.PlayFrames(1);

    EXPECT_DOUBLE_EQ(meta.prestige().Value, before + gain);
    EXPECT_EQ(game.mapVersion().MapId, 4);
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(game), 1);
    EXPECT_EQ(Count(GameMatcher::ResourceCollector), 0);
    EXPECT_EQ(realm.Castle().building().Data, BuildingType::Castle);
    EXPECT_GE(game.currentTime().Time, clock);
    EXPECT_EQ(Researched(), researched);
    EXPECT_EQ(meta.totalResourcesCollectedInRun().Amount.Sum(), 0);
    EXPECT_EQ(atCastle.gridPosition().Data, HexCoord(-2, 4));
    EXPECT_FALSE(inTheWay.hasGridPosition());
    EXPECT_EQ(realm.contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->count(), 0);

    const GameMetaStateEntity* record = TransactionTools::GetLastReset(meta);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->txReset().N, meta.resets().Value);
    EXPECT_EQ(record->txMapId().Id, 4);
    EXPECT_TRUE(TransactionTools::GetLastTxWithContentVersionInContext(meta));
    realm.Play(5);  // and the new run goes on
    const auto& boosts = realm.contexts.cache->aggregatedGlobalProductionBoosts();
    EXPECT_DOUBLE_EQ(boosts.GlobalMultipliers, BalanceTools::ComputePrestigeProductionBoost(before + gain));
    EXPECT_GT(boosts.BuildingMultipliers.ValueOr(BuildingType::Farm, 1), 1) << "what was researched";
}

TEST_F(Reset, OfAMapThatCannotBePlayedChangesNothing) {
    const int land = GameContextExt::GetTotalLandAmount(game);
    const double prestige = meta.prestige().Value;
    {
        const ContentFolder empty;
        EXPECT_FALSE(GameReset::Begin(realm.contexts));
    }
    realm.Play(0.1f);
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(game), land);
    EXPECT_EQ(meta.prestige().Value, prestige);
}

TEST_F(Reset, TheMostLandOfEachMapIsRemembered) {
    const int land = GameContextExt::GetTotalLandAmount(game);
    EXPECT_EQ(meta.maxLand().Value, land);
    EXPECT_EQ(meta.mapCampaignState().Data, std::vector{land});
    MapCampaignStateExt::SetMapCampaignState(realm.contexts, 2, 7);
    MapCampaignStateExt::SetMapCampaignState(realm.contexts, 2, 5);
    MapCampaignStateExt::SetMapCampaignState(realm.contexts, -1, 99);
    EXPECT_EQ(meta.mapCampaignState().Data, (std::vector{land, 0, 7}));
}

TEST(ResetRecords, OldOnesGoButTheNumberStays) {
    Contexts contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    meta.SetResets(4);
    for (const int64_t time : {0, 50000, 100000}) TransactionTools::RecordReset(meta, time, 2);
    TransactionTools::RecordReset(meta, 10, 3);
    EXPECT_EQ(meta.resets().Value, 8);
    TransactionTools::ClearOldResets(meta);
    EXPECT_EQ(meta.GetGroup(GameMetaStateMatcher::TxReset)->count(), 3);
    EXPECT_EQ(TransactionTools::GetLastResetForMap(meta, 2)->txReset().N, 7);
    EXPECT_EQ(TransactionTools::GetLastResetNum(meta), 8);
}

}  // namespace
}  // namespace game
