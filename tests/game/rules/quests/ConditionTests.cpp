#include "game/entities/CellStateTools.h"
#include "game/entities/QuestContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/quests/QuestExtension.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using QuestExtension::CondHelper;
using enum BuildingType;

struct Conditions : testing::Test {
    Conditions() {
        cell = &realm.Shape({1, 0}, TerrainType::Grassland);
        cell->ReplaceQuestTag("HERE");
    }

    /// Listens from the next frame on.
    QuestEntity& Add(const std::function<void(CondHelper)>& add) {
        const std::string id = "Q" + std::to_string(++count);
        add(QuestExtension::CreateQuest(quests, id).CreateStep("1", true).EnterCondsBegin());
        for (QuestEntity* part : quests.GetEntitiesWithQuestIdRef(id))
            if (part->hasConditionId()) return *part;
        throw std::logic_error("no condition");
    }
    const ProgressComponent& ProgressOf(const QuestEntity& condition) {
        return quests.GetEntityWithQuestId(condition.questIdRef().Value)->progress();
    }
    void Build(HexCoord place, BuildingType type, int level) {
        realm.Shape(place, TerrainType::Grassland);
        contexts.gameEvents->CreateEntity()->AddBuildEvent(type, place, level, false);
    }

    Realm realm;
    Contexts& contexts = realm.contexts;
    QuestContext& quests = *contexts.quest;
    GameEntity* cell = nullptr;
    int count = 0;
};

TEST_F(Conditions, HoldAsSoonAsTheWorldIsSo) {
    struct Case {
        const char* name;
        std::function<void(CondHelper)> add;
        std::function<void()> change;
    };
    const Case cases[] = {
        {"owned", [](CondHelper c) { c.TileIsPlayerOwned("HERE"); },
         [&] {
             Build({1, 0}, Foodgatherer, 1);
         }},
        {"building", [](CondHelper c) { c.TileHasBuilding("HERE", Farm); },
         [&] {
             Build({1, 0}, Farm, 1);
         }},
        {"any building", [](CondHelper c) { c.AnyTileHasBuilding(Hunter); },
         [&] {
             Build({2, 0}, Hunter, 1);
         }},
        {"level", [](CondHelper c) { c.TileHasLevel("HERE", 3); }, [&] { cell->ReplaceLevel(4); }},
        {"terrain", [](CondHelper c) { c.TerrainTypeIsPlayerOwned(TerrainType::Swamp); },
         [&] {
             realm.Shape({3, 0}, TerrainType::Swamp).isPlayerOwned(true);
         }},
        {"not empty", [](CondHelper c) { c.BuildingStorageNotEmpty("HERE"); },
         [&] {
             cell->ReplaceResourceTable(ResourceList{{ResourceType::Fruit, 0.011}});
         }},
        {"full", [](CondHelper c) { c.BuildingStorageFull("HERE"); },
         [&] { CellStateTools::AddCellStateFlags(*cell, CellStates::OutputStorageFull); }},
        {"automation", [](CondHelper c) { c.TileHasCollectionAutomation("HERE"); },
         [&] { cell->isResourceCollectorTarget(true); }},
        {"selected", [](CondHelper c) { c.TileWithTagSelected("HERE"); },
         [&] {
             contexts.input->ReplaceSelectedGridCell({1, 0});
         }},
        {"unlocked", [](CondHelper c) { c.BuildingTypeUnlocked(University); },
         [&] { ContentUnlockTools::UnlockBuilding(contexts, University); }},
        {"prestige", [](CondHelper c) { c.PlayerIsGainingPrestige(); },
         [&] { contexts.viewModel->ReplacePrestigeGainedOnReset(10, 0, 0, 0, 0, 0, 0); }},
        {"resources",
         [](CondHelper c) {
             c.ResourceAmountReached({{ResourceType::Wood, 1000}});
         },
         [&] {
             realm.Castle().ReplaceResourceTable(ResourceList{{ResourceType::Wood, 999.995}});
         }},
        {"quest", [](CondHelper c) { c.QuestComplete("Other"); },
         [&] { QuestExtension::CreateQuest(quests, "Other").Quest->AddComplete(false); }},
    };
    for (const Case& one : cases) {
        QuestEntity& condition = Add(one.add);
        realm.PlayFrames(2);
        EXPECT_FALSE(condition.isConditionFulfilled()) << one.name;
        one.change();
        realm.Play(1.2f);
        EXPECT_TRUE(condition.isConditionFulfilled()) << one.name;
    }
}

TEST_F(Conditions, AboutCellsThatDoNotExistHoldOnlyWhenSomethingMustBeMissing) {
    const QuestEntity& built = Add([](CondHelper c) { c.TileHasNoConstruction("NOWHERE"); });
    const QuestEntity& rested = Add([](CondHelper c) { c.TileHasNoTimer("NOWHERE"); });
    const QuestEntity& owned = Add([](CondHelper c) { c.TileIsPlayerOwned("NOWHERE"); });
    realm.PlayFrames(1);
    EXPECT_TRUE(built.isConditionFulfilled());
    EXPECT_TRUE(rested.isConditionFulfilled());
    EXPECT_FALSE(owned.isConditionFulfilled());
}

TEST_F(Conditions, ATimerThatRunsOutIsSeen) {
    Build({1, 0}, Foodgatherer, 1);
    realm.PlayFrames(2);
    GridEntityExt::AddWaitWithTimestamp(*cell, *contexts.game, 1);
    const QuestEntity& rested = Add([](CondHelper c) { c.TileHasNoTimer("HERE"); });
    realm.Play(0.5f);
    EXPECT_FALSE(rested.isConditionFulfilled());
    realm.Play(1);
    EXPECT_TRUE(rested.isConditionFulfilled());
}

TEST_F(Conditions, CountsFollowGainsAndLosses) {
    for (int x = 1; x <= 3; ++x) Build({x, 0}, Foodgatherer, x);
    realm.PlayFrames(2);
    for (int x = 1; x <= 3; ++x) CellStateTools::AddCellStateFlags(realm.Cell({x, 0}), CellStates::OutputStorageFull);

    const QuestEntity& full = Add([](CondHelper c) { c.HasAmountBuildingsFull(Foodgatherer, 2, 1); });
    const QuestEntity& levels = Add([](CondHelper c) { c.HasAmountBuildingsWithLevel(Foodgatherer, 3, 2); });
    const QuestEntity& land = Add([](CondHelper c) { c.HasLandAmount(50); });
    realm.PlayFrames(1);
    const double owned = ProgressOf(land).Value;
    EXPECT_EQ(ProgressOf(levels).Value, 2);
    EXPECT_FALSE(full.isConditionFulfilled()) << "three are not two";

    CellStateTools::RemoveCellStateFlags(realm.Cell({1, 0}), CellStates::OutputStorageFull);
    GameEntity& lost = realm.Cell({3, 0});
    lost.isPlayerOwned(false);
    realm.PlayFrames(1);
    EXPECT_EQ(ProgressOf(levels).Value, 1);
    EXPECT_EQ(ProgressOf(land).Value, owned - 1);
    EXPECT_EQ(ProgressOf(full).Value, 1);
    lost.isPlayerOwned(true);
    realm.PlayFrames(1);
    EXPECT_TRUE(full.isConditionFulfilled());
    EXPECT_FALSE(levels.isConditionFulfilled());
}

}  // namespace
}  // namespace game
