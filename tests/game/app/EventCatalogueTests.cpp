#include "game/entities/QuestContext.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/SettingUp.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/saves/GameSaveSystem.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/Realm.h"

namespace game {

class AnalyticsSystem;

namespace {

using testing::Contains;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

GameMetaStateEntity& NewItem(Contexts& contexts, int id, const char* productId) {
    GameMetaStateEntity& item = *contexts.gameMetaState->CreateEntity();
    item.AddItemId(id);
    item.AddTxProductId(productId);
    return item;
}

struct Row {
    const char* when;
    void (*happens)(Contexts& contexts);
    std::vector<const char*> told;
};

// What the game tells, and when. All rows are played one after the other in one world.
const Row kCatalogue[] = {
    {"a quest is done",
     [](Contexts& c) {
         QuestEntity* const quest = c.quest->CreateEntity();
         quest->AddQuestId("Q7");
         quest->AddComplete(false);
     },
     {"QuestComplete [State] Id=Q7", "engine QuestComplete Id=Q7"}},
    {"the tutorial comes to a step",
     [](Contexts& c) {
         QuestEntity* const action = c.quest->CreateEntity();
         action->AddSendAnalyticsEventAction("5_BUILDHUT");
         action->isExecute(true);
     },
     {"QuestEvent Id=5_BUILDHUT"}},
    {"a quest is finished by an action",
     [](Contexts& c) {
         QuestEntity* const action = c.quest->CreateEntity();
         action->AddQuestIdRef("Q8");
         action->AddSetStateAction(State_States::Finished);
         action->isExecute(true);
     },
     {"QuestFinished [State] Id=Q8"}},
    {"the game catches up with the time away",
     [](Contexts& c) {
         GameEventsEntity* const leap = c.gameEvents->CreateEntity();
         leap->AddTimeLeapEvent(0, false, {{"RealTime", 12.5}, {"Limited", true}});
         c.gameEvents->DestroyEntity(leap);
     },
     {"LeapTime RealTime=12.5 Limited=1 SaveId="}},
    {"prestige is won",
     [](Contexts& c) { c.gameMetaState->ReplacePrestige(5); },
     {"user Prestige=5", "crash Prestige=5", "Prestige PrestigeS=5", "engine Prestige Prestige=5"}},
    {"a reset begins",
     [](Contexts& c) {
         GameEventsEntity* const reset = c.gameEvents->CreateEntity();
         reset->AddResetGameEvent(0);
         c.gameEvents->DestroyEntity(reset);
     },
     {"ResetGame [State] Reset=1 OldPrestigeS=5 NewPrestigeS=", "engine ResetGame", "user Resets=1",
      "screen_view screen_name=Map_0 screen_class=Map_0"}},
    {"a reset would bring more than anybody had thought of",
     [](Contexts& c) {
         double usual = 0;
         BalanceTools::ChangeActive([&](BalanceData& data) { usual = std::exchange(data.PrestigePerLand, 1e60); });
         GameEventsEntity* const reset = c.gameEvents->CreateEntity();
         reset->AddResetGameEvent(0);
         c.gameEvents->DestroyEntity(reset);
         BalanceTools::ChangeActive([&](BalanceData& data) { data.PrestigePerLand = usual; });
     },
     {"ResetStats total=", "ResetGame [State]"}},
    {"a reset is over",
     [](Contexts& c) { c.gameMetaState->ReplaceTimeOfLastReset(engine::Clock::Main().Now(), std::nullopt); },
     {"State [State]", "engine State [State]", "user MaxLand="}},
    {"a tile becomes the player's",
     [](Contexts& c) {
         GameEntity& cell = *GridEntityExt::GetGridEntity(*c.game, HexCoord{3, 0});
         cell.AddTrackingId("T7");
         cell.isPlayerOwned(true);
     },
     {"TileClaimed Id=T7", "engine TileClaimed Id=T7", "user LandTotal=", "LandTotal Amount=", "engine LandTotal"}},
    {"more land than ever",
     [](Contexts& c) { c.gameMetaState->ReplaceMaxLand(19); },
     {"State [State]", "engine MaxLand_19", "MaxLand [State]"}},
    {"a technology has another level",
     [](Contexts& c) {
         GameMetaStateEntity* const tech = c.gameMetaState->CreateEntity();
         tech->AddTechStateInfo("Tech.Test", ResourceList());
         tech->AddLevel(0);
         tech->ReplaceLevel(2);
     },
     {"TechProgress [State] TechId=Tech.Test TechLv=2"}},
    {"more of the map is owned than ever",
     [](Contexts& c) {
         c.gameMetaState->ReplaceMapCampaignState({30, 0});
     },
     {"MapProgress [State]"}},
    {"gems are spent",
     [](Contexts& c) {
         GameMetaStateEntity* const entry = c.gameMetaState->CreateEntity();
         entry->AddTx(901, Tx_TxType::Gem2Item);
         entry->AddGemDelta(-40);
         entry->AddTxProductId("Lc.Blue.1");
     },
     {"spend_virtual_currency [State] virtual_currency_name=Gems value=40 item_id=Lc.Blue.1 item_name=Lc.Blue.1"}},
    {"the daily reward is collected",
     [](Contexts& c) {
         NewItem(c, 9001, "Lc.Blue.1");
         GameMetaStateEntity* const entry = c.gameMetaState->CreateEntity();
         entry->AddGemDelta(15);
         entry->AddTxItemsCreated({9001});
         entry->AddTx(902, Tx_TxType::DailyReward);
         entry->AddTxDailyReward(0b111, {});
     },
     {"earn_virtual_currency [State] virtual_currency_name=Gems value=15",
      "DailyReward [State] virtual_currency_name=Gems value=15 Day=2", "DailyReward_Chest"}},
    {"a chest is opened",
     [](Contexts& c) {
         NewItem(c, 9002, "Lc.Blue.1");
         NewItem(c, 9003, "Lc.Green.1");
         NewItem(c, 9004, "Tb.Prd.All.1");
         GameMetaStateEntity* const entry = c.gameMetaState->CreateEntity();
         entry->AddTx(903, Tx_TxType::ConsumeItem);
         entry->AddTxItemsCreated({9003, 9004, 9999});
         entry->AddTxItemsConsumed({9002});
     },
     {"Chest_Open [State] Product=Lc.Blue.1", "Chest_Drop_Rare [State] Product=Lc.Green.1"}},
    {"a booster is used",
     [](Contexts& c) { NewItem(c, 9005, "Tb.Prd.All.1").isItemConsumed(true); },
     {"ConsumeItem [State] Product=Tb.Prd.All.1 ItemId=9005"}},
    {"a reminder brings the player back",
     [](Contexts& c) { c.gameEvents->SetResumeFromLocalNotificationEvent("land"); },
     {"ResumeFromLocalNotification Id=land"}},
    {"any part of the game has something to tell",
     [](Contexts& c) {
         c.gameEvents->CreateEntity()->AddAnalyticsEvent("Progress", "Hardreset", {{"Resets", 3}});
     },
     {"Hardreset Resets=3", "engine Hardreset Resets=3"}},
    {"the player comes back",
     [](Contexts& c) {
         c.appState->isAppSuspended(true);
         c.appState->isAppSuspended(false);
     },
     {"screen_view screen_name=Map_0"}},
    {"a boost begins that a film would pay for",
     [](Contexts& c) {
         for (GameEntity* boost : c.game->GetGroup(GameMatcher::BoostId)->GetEntities())
             if (boost->boostId().Data == "AdCartSpeedBoost1") BoostActivation::Request(c, *boost);
     },
     {"Ad_AdCartSpeedBoost1_Applied minAdded=240"}},
    {"what was made while the player was away is doubled",
     [](Contexts& c) {
         GameEventsEntity* const result = c.gameEvents->CreateEntity();
         result->AddFastforwardResultEvent({}, {}, 10, true, false);
         result->isApplyFastforwardResultEvent(true);
     },
     {"Ad_OfflineDoublerApplied"}},
    {"governors' time goes on",
     [](Contexts& c) {
         GameMetaStateContext& meta = *c.gameMetaState;
         if (!meta.hasGovernorQuestState()) meta.SetGovernorQuestState({}, 0);
         const int64_t now = GovernorTime::GetGovernorGameTimeAnchor(meta);
         GovernorTime::IncreaseGovernorGameTimeAnchorIfQuestStateAvailable(meta, 90, now + 60, "Test");
     },
     {"Gov_Anchor_Limit OldAnchor=", "Gov_Anchor_Update OldAnchor="}},
    {"a developer plays", [](Contexts& c) { c.appState->isDungeonMaster(true); }, {"user DungeonMaster=true"}},
    {"a developer's save that was changed is loaded",
     [](Contexts& c) {
         GameSaveSystem::EnsureSaveGameInfo(c).Dirty = true;
         FreezableFeature simulation("Simulation", c);
         const std::unique_ptr<ISystem> anew = MakeSystem<AnalyticsSystem>({c, simulation, false});
         dynamic_cast<IInitializeSystem&>(*anew).Initialize();
     },
     {"DungeonMaster", "user DungeonMaster=true", "Dirty Load=1", "engine Dirty", "user Dirty=true",
      "user DirtyOnce=true"}},
};

TEST(EventCatalogue, TellsOfEachRow) {
    HeardEvents heard;
    Realm realm;
    EXPECT_THAT(heard.lines, Contains(StartsWith("State [State]")));
    for (const Row& row : kCatalogue) {
        heard.lines.clear();
        row.happens(realm.contexts);
        realm.PlayFrames(1);  // some of it is carried out by systems
        for (const char* line : row.told) EXPECT_THAT(heard.lines, Contains(StartsWith(line))) << "when " << row.when;
    }
}

TEST(EventCatalogue, IsSilentWhereNothingWasPlayed) {
    HeardEvents heard;
    Realm realm;
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
    const auto after = [&heard](auto happens) {
        heard.lines.clear();
        happens();
        return heard.lines;
    };
    EXPECT_THAT(after([&] { meta.ReplaceMaxLand(20); }), Not(Contains(StartsWith("engine MaxLand_"))));
    EXPECT_THAT(after([&] { meta.ReplaceMaxLand(201); }), IsEmpty());
    EXPECT_THAT(after([&] {
                    const SettingUp loading(*realm.contexts.appState);
                    meta.ReplacePrestige(7);
                    meta.ReplaceMaxLand(30);
                }),
                testing::ElementsAre("user Prestige=7", "crash Prestige=7"));
    EXPECT_THAT(after([&] { NewItem(realm.contexts, 9005, "Gov.F.Rnd.1").isItemConsumed(true); }), IsEmpty());
}

}  // namespace
}  // namespace game
