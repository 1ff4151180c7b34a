// The goals with their rewards. Their ids are stored, and stay as they are where a goal has changed.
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
using Conditions = std::function<CondHelper(CondHelper)>;

struct Goal {
    std::string id;
    std::vector<std::string> after;  // appears when all of these are complete
    Conditions reached;
    ResourceList::Rse reward;
    Text text;  // none: it only waits, for goals that appear after it
    enum { InEveryRun, InTheFirstRun, WithNewGuideQuests } when = InEveryRun;
};

Conditions CastleLevel(int level) {
    return [level](CondHelper when) { return when.TileHasLevel("CASTLE", level); };
}
Conditions Own(const char* tile) {
    return [tile](CondHelper when) { return when.TileIsPlayerOwned(tile); };
}
Conditions Have(int amount, BuildingType type, int level) {
    return [=](CondHelper when) { return when.HasAmountBuildingsWithLevel(type, amount, level); };
}
Conditions Unlocked(BuildingType type) {
    return [type](CondHelper when) { return when.BuildingTypeUnlocked(type); };
}

Text Upgrade(BuildingType type, int level) { return Say("GuideQuest/Upgrade", Name(type), level); }
Text UpgradeAll(int amount, BuildingType type, int level) {
    return Say("GuideQuest/UpgradePlural", amount, Names(type), level);
}

std::vector<Goal> Goals(bool isFirstPrestige) {
    // The new hut may stand anywhere, and there are several forests; any will do.
    const Conditions automated = [](CondHelper when) {
        return when.TileHasCollectionAutomation("4TH_TILE").HasAmountBuildingsWithCollectionAutomation(Foodgatherer, 2);
    };
    const Conditions forest = [](CondHelper when) {
        return when.TileIsPlayerOwned("FOREST_TILE").TerrainTypeIsPlayerOwned(TerrainType::Forest);
    };
    return {
        {"GQ_UpgradeCastle2", {"NQ_END"}, CastleLevel(2), {Fruit, 100}, Upgrade(Castle, 2)},
        {"GQ_Get4thLand", {"GQ_UpgradeCastle2"}, Own("4TH_TILE"), {Fruit, 100},
         Say("GuideQuest/AnotherGrassland"), Goal::InTheFirstRun},
        {"GQ_2FoodGatherer", {"GQ_Get4thLand"}, Have(2, Foodgatherer, 1), {Fruit, 100},
         Say("GuideQuest/BuildAnother", Name(Foodgatherer))},
        {"GQ_2FoodGathererAuto", {"GQ_2FoodGatherer"}, automated, {Fruit, 100},
         Say("GuideQuest/Automate", Name(Foodgatherer)), Goal::InTheFirstRun},
        {"GQ_UpgradeCastle4", {isFirstPrestige ? "GQ_Get4thLand" : "GQ_UpgradeCastle2"}, CastleLevel(3),
         {Fruit, 1000}, Upgrade(Castle, 3)},
        {"GQ_ClaimForest", {"GQ_UpgradeCastle4"}, forest, {Fruit, 1000}, Say("GuideQuest/ClaimForest")},
        {"GQ_UpgradeCastle5", {"GQ_ClaimForest"}, CastleLevel(4), {Fruit, 1000}, Upgrade(Castle, 4)},
        {"GQ_BuildWoodcutter", {"GQ_UpgradeCastle5"}, Have(1, Woodcutter, 1), {Logs, 10},
         Say("GuideQuest/BuildWoodcutter")},
        {"GQ_UpgradeCastle7", {"GQ_UpgradeWoodCutter"}, CastleLevel(7), {Fruit, 1e6}, Upgrade(Castle, 7)},
        {"GQ_HLP_HUNTERUNLOCKED", {}, Unlocked(Hunter)},
        {"GQ_HLP_STOCKPILEUNLOCKED", {}, Unlocked(Stockpile)},
        {"GQ_BuildHunter", {"GQ_HLP_HUNTERUNLOCKED"}, Have(1, Hunter, 1), {Fruit, 10000},
         [] { return "Build a hunter"; }},
        {"GQ_UpgradeCastle10", {"GQ_UpgradeCastle7"}, CastleLevel(10), {Fruit, 1e9}, Upgrade(Castle, 10)},
        {"GQ_BuildStockPile", {"GQ_HLP_STOCKPILEUNLOCKED", "GQ_UpgradeWoodCutter"}, Have(1, Stockpile, 1),
         {Fruit, 50000}, Say("Tutorial/BuildA", Name(Stockpile))},
        {"GQ_UpgradeCastle13", {"GQ_UpgradeCastle10"}, CastleLevel(13), {Fruit, 1e9}, Upgrade(Castle, 13)},
        {"GQ_UpgradeCastle15", {"GQ_UpgradeCastle13"}, CastleLevel(15), {Fruit, 2e9}, Upgrade(Castle, 15)},
        {"GQ_UpgradeWoodCutter", {"GQ_BuildWoodcutter"}, Have(1, Woodcutter, 10), {Logs, 100},
         Upgrade(Woodcutter, 10)},
        {"GQ_UpgradeFoodStore5", {"NQ_END"}, Have(1, FoodStore, 5), {Fruit, 100}, Upgrade(FoodStore, 5)},
        {"GQ_UpgradeFoodStore10", {"GQ_UpgradeFoodStore5"}, Have(1, FoodStore, 10), {Fruit, 500},
         Upgrade(FoodStore, 10)},
        {"GQ_UpgradeFoodStore25", {"GQ_UpgradeWoodCutter"}, Have(1, FoodStore, 25), {Fruit, 1000},
         Upgrade(FoodStore, 25)},
        {"GQ_SecondFoodStore", {"GQ_UpgradeFoodStore25"}, Have(2, FoodStore, 25), {Fruit, 10000},
         UpgradeAll(2, FoodStore, 25)},
        {"GQ_3rdFoodStore", {"GQ_SecondFoodStore"}, Have(3, FoodStore, 25), {Fruit, 500000},
         UpgradeAll(3, FoodStore, 25), Goal::WithNewGuideQuests},
        {"GQ_1FoodGather25", {"NQ_END"}, Have(1, Foodgatherer, 25), {Fruit, 500}, Upgrade(Foodgatherer, 25)},
        {"GQ_2FoodGather25", {"GQ_1FoodGather25", "GQ_2FoodGathererAuto"}, Have(2, Foodgatherer, 25), {Fruit, 1000},
         UpgradeAll(2, Foodgatherer, 25)},
        {"GQ_1FoodGather50", {"GQ_2FoodGather25"}, Have(1, Foodgatherer, 50), {Fruit, 1000},
         Upgrade(Foodgatherer, 50)},
        {"GQ_3FoodGather50", {"GQ_1FoodGather50"}, Have(3, Foodgatherer, 50), {Logs, 10000},
         UpgradeAll(3, Foodgatherer, 50)},
        {"GQ_6FoodGather50", {"GQ_3FoodGather50"}, Have(6, Foodgatherer, 50), {Fruit, 50000},
         UpgradeAll(6, Foodgatherer, 50), Goal::WithNewGuideQuests},
        {"GQ_8FoodGather50", {"GQ_6FoodGather50"}, Have(8, Foodgatherer, 50), {Fruit, 100000},
         UpgradeAll(8, Foodgatherer, 50), Goal::WithNewGuideQuests},
        {"GQ_UpgradeStockPile", {"GQ_BuildStockPile"}, Have(1, Stockpile, 10), {Logs, 10000},
         Upgrade(Stockpile, 10)},
    };
}

void CreateWatcher(Contexts& contexts, const Goal& goal) {
    QuestContext& quests = *contexts.quest;
    if (CreateNewQuestsSystem::IsQuestComplete(contexts, goal.id) || quests.GetEntityWithQuestId(goal.id)) return;
    goal.reached(CreateQuest(quests, goal.id).CreateStep("1", true).EnterCondsBegin())
        .EnterCondsEnd()
        .ActionQuestComplete()
        .ActionSetState(State_States::Collected);
}

}  // namespace

void QuestScripts::CreateGuideQuests(Contexts& contexts) {
    constexpr double kPrestigeOfExperts = 20000, kPrestigeOfAReset = 1;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const double prestige = PrestigeExtension::GetCurrentPrestige(meta);
    if (prestige > kPrestigeOfExperts) return;
    const bool isFirstRun = !meta.hasResets() || meta.resets().Value <= 0;
    const bool hasNewOnes = RemoteConfigPolicies::NewGuideQuestsActive();

    for (const Goal& goal : Goals(prestige < kPrestigeOfAReset)) {
        if (goal.when == Goal::WithNewGuideQuests && !hasNewOnes) continue;
        if (goal.when == Goal::InTheFirstRun && !isFirstRun) {
            CreateNewQuestsSystem::SetQuestComplete(contexts, goal.id);
        } else if (!goal.text) {
            CreateWatcher(contexts, goal);
        } else {
            CreateGuideQuest(contexts, goal.id, goal.after, goal.text, {}, "", goal.reached,
                             ResourceList{goal.reward});
        }
    }
}

}  // namespace game
