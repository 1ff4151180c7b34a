#include <gtest/gtest.h>

#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/QuestContext.h"

namespace game {
namespace {

using engine::DateTimeOffset;

TEST(ComponentTexts, TellWhatTheComponentHolds) {
    GameMetaStateContext meta;
    GameMetaStateEntity* entry = meta.CreateEntity();
    entry->AddTx(7, Tx_TxType::Gem2Item);
    entry->AddTxItemsCreated({3, 4});
    entry->AddTxContentVersion("a", "25");
    entry->AddTxCollectibleId({1, 2});
    entry->AddTxTimestamp(1'700'000'000);
    entry->AddTxDailyReward(5, DateTimeOffset{DateTimeOffset::FromUnixSeconds(1'700'000'000).utcTicks, 60});
    entry->isIsTraitMaxRoll(true);
    entry->AddGovernorTraits({{"a", 1}, {"b", 1}, {"c", 1}}, {});
    EXPECT_EQ(entry->ToString(),
              "E0(*5)(Traits[T1], MaxRoll, Tx_7/Gem2Item, TxCollId_[1, 2], TxContentVersion_a/25, "
              "TxDailyReward_101.2023-11-14 22:13:20Z.23h+01, TxItCreated_3_4, TxTs_2023-11-14T22:13:20)");

    GameEventsContext events;
    GameEventsEntity* leap = events.CreateEntity();
    leap->AddTimeLeapEvent(0.5, true, {});
    leap->AddTimestamp(10, 0, 12.25f);
    EXPECT_EQ(leap->ToString(), "E0(*1)(TimeLeapEve[.5,LimitedTrue], Tmr[2.3/12.3])");
}

TEST(ComponentTexts, CellsAndCartsAreShort) {
    GameContext game;
    GameEntity* cell = game.CreateEntity();
    cell->AddPosition({2, -1, 0});
    cell->AddTerrain(TerrainType::Forest);
    cell->AddBuilding(BuildingType::Hunter);
    cell->AddCellState(CellStates::OutputStorageFull | CellStates::AffectedByVillage);
    cell->AddRareResource(ResourceType::Resin);
    cell->AddLockState(LockStates::UnlockableWithBridge, {});
    cell->isPlayerOwned(true);
    EXPECT_EQ(cell->ToString(),
              "E0(*3)(B_Hunter, CSt_OutputStorageFull, AffectedByVillage, Ls_UnlWb, Pwned, P[2,-1], Res_Resin, "
              "T_Forest)");

    GameEntity* cart = game.CreateEntity();
    cart->AddResourceCollector({2, -1}, 4, {}, {}, 0);
    cart->AddResourceCollectorHome(5);
    EXPECT_EQ(cart->ToString(), "E1(*3)(ResCol[2,-1]_4, RcHome_5)");
}

TEST(ComponentTexts, BoostsSayWhatTheyMultiply) {
    GameContext game;
    GameEntity* boost = game.CreateEntity();
    boost->AddBoostId("Tb4");
    boost->AddCartCapacityBoost(1.5, {BuildingType::Count}, ResourceType::Count);
    boost->AddFsmData(FsmData::FsmState::Init, FsmData::FsmType::Boost);
    boost->AddProductionBoost(2, {BuildingType::Farm, BuildingType::Hunter}, ResourceType::Food);
    EXPECT_EQ(boost->ToString(), "E0(*1)(BoostId_Tb4,  x1.5, Fsm_Boost_Init, Farm, Hunter Food x2)");
}

TEST(ComponentTexts, QuestsBeginWithTheirIds) {
    QuestContext quests;
    QuestEntity* condition = quests.CreateEntity();
    condition->AddConditionId("GQ.1.Land");
    condition->AddQuestIdRef("GQ");
    EXPECT_EQ(condition->ToString(), "  C(GQ.1.Land) | E0(*5)(ConditionId, QuestIdRef)");
    condition->isListening(true);
    EXPECT_EQ(condition->ToString(), "!  C(GQ.1.Land) | E0(*5)(ConditionId, Listening, QuestIdRef)");
}

TEST(ComponentMethods, ReadContentIdsThatAreNumbers) {
    const std::pair<const char*, int> cases[] = {{"", -1}, {"abc", -1}, {"25", 25}, {"25b", -1}, {"-9", -9}};
    for (const auto& [text, value] : cases) EXPECT_EQ((TxContentVersion{"", text}.GetContentIdValue()), value) << text;
}

}  // namespace
}  // namespace game
