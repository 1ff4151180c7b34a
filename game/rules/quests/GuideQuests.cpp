#include "game/rules/quests/GuideQuests.h"

#include "game/content/RemoteConfigPolicy.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/QuestContext.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestScripts.h"
#include "game/rules/quests/QuestTexts.h"

namespace game {
namespace {

using namespace QuestExtension;
using namespace QuestTexts;
using enum BuildingType;
constexpr ResourceType Fruit = ResourceType::Fruit, Logs = ResourceType::Logs;

Text TextOf(const Goal& goal) {
    if (goal.text) return goal.text;
    if (goal.count == 1) return Say("GuideQuest/Upgrade", Name(goal.kind), goal.level);
    return Say("GuideQuest/UpgradePlural", goal.count, Names(goal.kind), goal.level);
}

CondHelper AddConditions(const Goal& goal, CondHelper when) {
    switch (goal.what) {
        case Goal::Build:
            return goal.kind == Castle ? when.TileHasLevel("CASTLE", goal.level)
                                       : when.HasAmountBuildingsWithLevel(goal.kind, goal.count, goal.level);
        case Goal::Automate:  // the new one may stand anywhere
            return when.TileHasCollectionAutomation("4TH_TILE")
                .HasAmountBuildingsWithCollectionAutomation(goal.kind, goal.count);
        case Goal::Unlock:
            return when.BuildingTypeUnlocked(goal.kind);
        case Goal::OwnFourth:
            return when.TileIsPlayerOwned("4TH_TILE");
        case Goal::OwnForest:  // there are several; any will do
            return when.TileIsPlayerOwned("FOREST_TILE").TerrainTypeIsPlayerOwned(TerrainType::Forest);
    }
    return when;
}

void CreateWatcher(Contexts& contexts, const Goal& goal) {
    QuestContext& quests = *contexts.quest;
    if (CreateNewQuestsSystem::IsQuestComplete(contexts, goal.id) || quests.GetEntityWithQuestId(goal.id)) return;
    AddConditions(goal, CreateQuest(quests, goal.id).CreateStep("1", true).EnterCondsBegin())
        .EnterCondsEnd()
        .ActionQuestComplete()
        .ActionSetState(State_States::Collected);
}

}  // namespace

// The ids are stored, and stay as they are where a goal has changed.
std::vector<Goal> AllGoals(bool isFirstPrestige) {
    using enum Goal::What;
    using enum Goal::When;
    return {
        {"GQ_UpgradeCastle2", {"NQ_END"}, Build, 1, Castle, 2, {Fruit, 100}},
        {"GQ_Get4thLand", {"GQ_UpgradeCastle2"}, OwnFourth, 1, Count, 0, {Fruit, 100},
         Say("GuideQuest/AnotherGrassland"), InTheFirstRun},
        {"GQ_2FoodGatherer", {"GQ_Get4thLand"}, Build, 2, Foodgatherer, 1, {Fruit, 100},
         Say("GuideQuest/BuildAnother", Name(Foodgatherer))},
        {"GQ_2FoodGathererAuto", {"GQ_2FoodGatherer"}, Automate, 2, Foodgatherer, 1, {Fruit, 100},
         Say("GuideQuest/Automate", Name(Foodgatherer)), InTheFirstRun},
        {"GQ_UpgradeCastle4", {isFirstPrestige ? "GQ_Get4thLand" : "GQ_UpgradeCastle2"}, Build, 1, Castle, 3,
         {Fruit, 1000}},
        {"GQ_ClaimForest", {"GQ_UpgradeCastle4"}, OwnForest, 1, Count, 0, {Fruit, 1000},
         Say("GuideQuest/ClaimForest")},
        {"GQ_UpgradeCastle5", {"GQ_ClaimForest"}, Build, 1, Castle, 4, {Fruit, 1000}},
        {"GQ_BuildWoodcutter", {"GQ_UpgradeCastle5"}, Build, 1, Woodcutter, 1, {Logs, 10},
         Say("GuideQuest/BuildWoodcutter")},
        {"GQ_UpgradeCastle7", {"GQ_UpgradeWoodCutter"}, Build, 1, Castle, 7, {Fruit, 1e6}},
        {"GQ_HLP_HUNTERUNLOCKED", {}, Unlock, 1, Hunter, 1},
        {"GQ_HLP_STOCKPILEUNLOCKED", {}, Unlock, 1, Stockpile, 1},
        {"GQ_BuildHunter", {"GQ_HLP_HUNTERUNLOCKED"}, Build, 1, Hunter, 1, {Fruit, 10000},
         [] { return "Build a hunter"; }},
        {"GQ_UpgradeCastle10", {"GQ_UpgradeCastle7"}, Build, 1, Castle, 10, {Fruit, 1e9}},
        {"GQ_BuildStockPile", {"GQ_HLP_STOCKPILEUNLOCKED", "GQ_UpgradeWoodCutter"}, Build, 1, Stockpile, 1,
         {Fruit, 50000}, Say("Tutorial/BuildA", Name(Stockpile))},
        {"GQ_UpgradeCastle13", {"GQ_UpgradeCastle10"}, Build, 1, Castle, 13, {Fruit, 1e9}},
        {"GQ_UpgradeCastle15", {"GQ_UpgradeCastle13"}, Build, 1, Castle, 15, {Fruit, 2e9}},
        {"GQ_UpgradeWoodCutter", {"GQ_BuildWoodcutter"}, Build, 1, Woodcutter, 10, {Logs, 100}},
        {"GQ_UpgradeFoodStore5", {"NQ_END"}, Build, 1, FoodStore, 5, {Fruit, 100}},
        {"GQ_UpgradeFoodStore10", {"GQ_UpgradeFoodStore5"}, Build, 1, FoodStore, 10, {Fruit, 500}},
        {"GQ_UpgradeFoodStore25", {"GQ_UpgradeWoodCutter"}, Build, 1, FoodStore, 25, {Fruit, 1000}},
        {"GQ_SecondFoodStore", {"GQ_UpgradeFoodStore25"}, Build, 2, FoodStore, 25, {Fruit, 10000}},
        {"GQ_3rdFoodStore", {"GQ_SecondFoodStore"}, Build, 3, FoodStore, 25, {Fruit, 500000}, {}, WithNewGuideQuests},
        {"GQ_1FoodGather25", {"NQ_END"}, Build, 1, Foodgatherer, 25, {Fruit, 500}},
        {"GQ_2FoodGather25", {"GQ_1FoodGather25", "GQ_2FoodGathererAuto"}, Build, 2, Foodgatherer, 25, {Fruit, 1000}},
        {"GQ_1FoodGather50", {"GQ_2FoodGather25"}, Build, 1, Foodgatherer, 50, {Fruit, 1000}},
        {"GQ_3FoodGather50", {"GQ_1FoodGather50"}, Build, 3, Foodgatherer, 50, {Logs, 10000}},
        {"GQ_6FoodGather50", {"GQ_3FoodGather50"}, Build, 6, Foodgatherer, 50, {Fruit, 50000}, {}, WithNewGuideQuests},
        {"GQ_8FoodGather50", {"GQ_6FoodGather50"}, Build, 8, Foodgatherer, 50, {Fruit, 100000}, {}, WithNewGuideQuests},
        {"GQ_UpgradeStockPile", {"GQ_BuildStockPile"}, Build, 1, Stockpile, 10, {Logs, 10000}},
    };
}

void QuestScripts::CreateGuideQuests(Contexts& contexts) {
    constexpr double kPrestigeOfAReset = 1;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const double prestige = PrestigeExtension::GetCurrentPrestige(meta);
    if (prestige > kMostPrestigeWithGoals) return;
    const bool isFirstRun = !meta.hasResets() || meta.resets().Value <= 0;
    const bool hasNewOnes = RemoteConfigPolicies::NewGuideQuestsActive();

    for (const Goal& goal : AllGoals(prestige < kPrestigeOfAReset)) {
        if (goal.when == Goal::WithNewGuideQuests && !hasNewOnes) continue;
        if (goal.when == Goal::InTheFirstRun && !isFirstRun) {
            CreateNewQuestsSystem::SetQuestComplete(contexts, goal.id);
        } else if (goal.what == Goal::Unlock) {
            CreateWatcher(contexts, goal);
        } else {
            const auto reached = [&goal](const CondHelper& when) { return AddConditions(goal, when); };
            CreateGuideQuest(contexts, goal.id, goal.after, TextOf(goal), {}, "", reached, ResourceList{goal.reward});
        }
    }
}

}  // namespace game
