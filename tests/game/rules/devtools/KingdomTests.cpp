#include "game/content/Production.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/ContextsExt.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum BuildingType;

class Kingdoms : public testing::TestWithParam<int> {
protected:
    Kingdoms() {
        Kingdom::Found(realm.contexts, 150);
        realm.Play(0.2f);
        for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(game)->GetEntities()) land.push_back(cell);
    }
    bool IsNear(const GameEntity& building, int reach, auto&& isWanted) {
        const HexCoord place = GridEntityExt::GetCellPosition(building);
        return std::ranges::any_of(land, [&](const GameEntity* other) {
            return isWanted(other->building().Data) &&
                   GridExt::DistanceToPoint(place, GridEntityExt::GetCellPosition(*other)) <= reach;
        });
    }

    Realm realm{GetParam()};
    GameContext& game = *realm.contexts.game;
    std::vector<const GameEntity*> land;
};

TEST_P(Kingdoms, AreWholeAndSupplied) {
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(game), 150);
    const auto connected = TerrainTools::GetConnectedSet(game, GridEntityExt::GetCastlePos(game), HexCoord::Invalid);
    EXPECT_EQ(connected.size(), 150);

    OrderedMap<BuildingType, int> count;
    for (const GameEntity* cell : land) {
        const BuildingType type = cell->building().Data;
        ++count[type];
        const ResourceType needed = GameRules::RareResourceForBuilding(type);
        EXPECT_TRUE(needed == ResourceType::Count || cell->rareResource().Type == needed);
        if (type == Settlement || type == Castle || GameRules::IsPermanentMapBuilding(type)) continue;
        EXPECT_EQ(cell->terrain().Type, GameRules::GetTerrainForBuilding(type)) << NameOf(type);
        if (BalanceTools::ProducedResource(type) == ResourceType::Count) continue;
        EXPECT_TRUE(cell->isResourceProducerAutoStart() && cell->isResourceCollectorTarget());
    }
    for (const BuildingType type : {FoodStore, Stockpile, Library, University, Foodgatherer, Woodcutter, Sawmill})
        EXPECT_GT(count.ValueOr(type, 0), 0) << NameOf(type);
    EXPECT_TRUE(std::ranges::any_of(land, [this](const GameEntity* cell) {
        return cell->building().Data == Sawmill &&
               IsNear(*cell, 2, [](BuildingType type) { return type == Woodcutter; });
    }));
}

TEST_P(Kingdoms, HaveGovernorsOfEveryKindSomeOfThemAtWork) {
    std::set<std::pair<GovernorClass, int>> kinds;
    int inTheCastle = 0;
    const GameMetaStateEntity* learning = nullptr;
    for (const GameMetaStateEntity* governor : GovernorTools::GetLivingGovernors(*realm.contexts.gameMetaState)) {
        for (const auto& [id, degree] : governor->governorTraits().Degree)
            kinds.emplace(TxProductIdExt::GetGovernorClass(governor->txProductId().Data), degree);
        const BuildingType home =
            GridEntityExt::GetBuildingType(GovernorTools::GetDeploymentCell(realm.contexts, *governor));
        inTheCastle += home == Castle;
        if (home == Academy) learning = governor;
    }
    EXPECT_EQ(kinds.size(), 15);
    EXPECT_EQ(inTheCastle, TechStateTools::GetCastleGovernorSlots(realm.contexts));
    ASSERT_TRUE(learning);
    const auto progress = [&] { return learning->level().Data + GovernorTools::GetLevelupTrainingProgress(learning); };
    const float before = progress();
    for (int i = 0; i < 20 && progress() == before; ++i) realm.Play(10, 0.1f);  // the best goods come from afar
    EXPECT_GT(progress(), before) << "carts bring what he learns from";
}

INSTANTIATE_TEST_SUITE_P(Maps, Kingdoms, testing::Range(0, 6));

}  // namespace
}  // namespace game
