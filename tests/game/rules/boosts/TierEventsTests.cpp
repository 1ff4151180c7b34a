/*
 * Raises a farm's level directly on its entity and records the tier levels announced during the
 * change. A rise reports the tiers it passes, while a rise between tiers or a drop reports none.
 */
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum BuildingType;

TEST(TierEvents, ComeForEachTierThatAnUpgradePasses) {
    Realm realm;
    GameEntity& farm = realm.Shape({1, 0}, TerrainType::Grassland);
    farm.ReplaceBuilding(Farm);
    farm.ReplaceLevel(9);
    const auto reached = [&](int level) {
        std::vector<int> levels;
        const engine::Subscription listening =
            realm.contexts.gameEvents->GetGroup(GameEventsMatcher::BoostLevelChangedEvent)
                ->Listen(GroupEvent::Added, [&](GameEventsEntity& event, int, void*) {
                    levels.push_back(event.boostLevelChangedEvent().BoostLevelUnlocked);
                });
        farm.ReplaceLevel(level);
        return levels;
    };
    // From 9 to 25 the farm passes 10 and lands on 25, so both are announced.
    EXPECT_EQ(reached(25), (std::vector{10, 25}));
    EXPECT_EQ(reached(49), std::vector<int>{});
    EXPECT_EQ(reached(9), std::vector<int>{});
}

}  // namespace
}  // namespace game
