// A frame of all quest systems in a kingdom where nothing changes, with and without quests that wait for something, and
// the building of every quest of the game.
#include <algorithm>
#include <benchmark/benchmark.h>

#include "bench/FullSize.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/frame/SettingUp.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/quests/QuestExtension.h"
#include "tests/game/World.h"

namespace game {
namespace {

/// One condition of each kind in turn.
void Wait(Contexts& contexts, int number) {
    const auto conditions = QuestExtension::CreateQuest(*contexts.quest, "Bench" + std::to_string(number))
                                .CreateStep("1", true)
                                .EnterCondsBegin();
    switch (number % 10) {
        case 0:
            conditions.HasLandAmount(100000);
            break;
        case 1:
            conditions.HasAmountBuildingsWithLevel(BuildingType::Farm, 1000, 5);
            break;
        case 2:
            conditions.HasAmountBuildingsFull(BuildingType::Farm, 1000, 5);
            break;
        case 3:
            conditions.TileHasLevel("NOWHERE", 5);
            break;
        case 4:
            conditions.TileHasBuilding("NOWHERE", BuildingType::Farm);
            break;
        case 5:
            conditions.QuestComplete("Never");
            break;
        case 6:
            conditions.ResourceAmountReached({{ResourceType::Food, 1e300}});
            break;
        case 7:
            conditions.BuildingStorageFull("NOWHERE");
            break;
        case 8:
            conditions.UiButtonPressed("NOWHERE");
            break;
        default:
            conditions.TileWithTagSelected("NOWHERE");
            break;
    }
}

void AFrameOfQuests(benchmark::State& state) {
    World world(5);
    Kingdom::Found(world.contexts, FullSize(300));
    for (int i = 0; i < state.range(0); ++i) Wait(world.contexts, i);
    world.Play(3);
    const auto& groups = world.Systems().ExecuteSystems();
    IExecuteSystem& quests =
        **std::ranges::find(groups, "Quests", [](const IExecuteSystem* one) { return one->Name(); });
    for (auto _ : state) quests.Execute();
}
BENCHMARK(AFrameOfQuests)->Arg(0)->Arg(FullSize(300))->Unit(benchmark::kNanosecond);

/// For a new player, who has none behind him.
void ASetUpOfAllQuests(benchmark::State& state) {
    World world(5);
    Kingdom::Found(world.contexts, FullSize(300));
    CreateNewQuestsSystem quests(world.contexts);
    for (auto _ : state) {
        world.contexts.gameMetaState->ReplaceQuestCompletedState({});
        { const SettingUp settingUp(*world.contexts.appState); }
        quests.Execute();
    }
}
BENCHMARK(ASetUpOfAllQuests)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
