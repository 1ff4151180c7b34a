/*
 * Checks the prestige earned on a reset, the bonus for tiles owned on a map and the prestige at
 * which maps end. The fixture sets small tiers and gates before Activate, so that each result can
 * be worked out by hand. Gains come from the owned cells and collected resources in the contexts,
 * while the map bonus can also be asked for with plain numbers.
 */
#include <limits>

#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/prestige/RunPrestige.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

using namespace BalanceTools;
using enum ResourceType;

class Prestige : public Rules {
protected:
    Prestige() {
        data->PrestigePerLand = 2;
        // Each pair lists the amounts to reach and then the factors they give.
        data->PrestigeResourceTiers = {{Food, {{10, 100}, {2, 3}}}, {Wood, {{10}, {5}}}, {Science, {{10}, {7}}}};
        data->PrestigeTileCountTiers = {{{3, 133}, {10, 20}}, {{125}, {2}}};
        data->MapCampaign.Maps.resize(3);
        for (int i = 0; i < 3; ++i) {
            data->MapCampaign.Maps[i].PrestigeGate = 100.0 * i;
            data->MapCampaign.Maps[i].BuildableTiles = 350;
        }
    }
    void Own(int tiles) {
        for (int i = 0; i < tiles; ++i) contexts.game->CreateEntity()->isPlayerOwned(true);
    }
};

TEST_F(Prestige, GrowsWithLandTimesTheTiersReached) {
    Activate();
    EXPECT_EQ(ComputePrestigeGainedOnReset(contexts).Total, 0);

    Own(3);
    contexts.gameMetaState->ReplaceTotalResourcesCollectedInRun({{Food, 100}, {Wood, 9.9}});
    // Food at exactly 100 reaches its second tier, whose factor 3 replaces the 2. Wood at 9.9
    // stays below 10 and adds nothing, so 3 tiles at 2 each give 18.
    EXPECT_EQ(ComputePrestigeGainedOnReset(contexts).Total, 3 * (3 * 2)) << "no land tiers without a map";
    contexts.game->SetMapVersion(1, 0);
    // On map 0 three tiles reach the first land tier, which multiplies the result by 10.
    EXPECT_EQ(ComputePrestigeGainedOnReset(contexts).Total, 10 * (3 * (3 * 2)));

    GameEntity* const shrine = contexts.game->CreateEntity();
    shrine->AddPrestigeBoost(1.5f);
    shrine->isGlobalBoost(true);
    shrine->isPlayerOwned(true);
    shrine->AddBuilding(BuildingType::UnlockShrine);
    const PrestigeGainedOnReset gain = ComputePrestigeGainedOnReset(contexts);
    EXPECT_EQ(gain.ShrineCount, 1);
    EXPECT_EQ(gain.ShrineFactor, 1.5);
    // The shrine counts as a fourth owned tile, but its factor 1.5 is not part of the total.
    EXPECT_EQ(gain.Total, 10 * (3 * (4 * 2))) << "shrines only show";
}

TEST_F(Prestige, MapBonusRisesWithEveryStepOfTiles) {
    Activate();
    // From 150 to 350 tiles there are 100 steps of 2, each worth 0.01, and the first is already
    // granted at 150. So 153 gives 1.02, and 350 would give 2.01 but is capped at 2.
    const struct {
        int map, tiles;
        double bonus;
        int next;
    } kCases[] = {
        {0, 149, 1, 150},  // 133 + 20 is rounded to 150, and the step is 2
        {0, 150, 1.01, 152}, {0, 153, 1.02, 154}, {0, 349, 2, 350},
        {0, 350, 2, 350},    {1, 139, 1, 140},  // 145 goes to the even ten
        {2, 1000, 1, 0},                        // no land tiers
        {-1, 1000, 1, 0},
    };
    for (const auto& [map, tiles, bonus, next] : kCases) {
        EXPECT_NEAR(MapBonus(map, tiles), bonus, 1e-9) << map << " " << tiles;
        EXPECT_EQ(MapBonusTileCountNext(map, tiles), next) << map << " " << tiles;
    }
    EXPECT_EQ(MapBonus(contexts, 0), 1);
    // The list holds tile counts by map id: 152 for map 0 and nothing for map 1.
    contexts.gameMetaState->SetMapCampaignState({152});
    EXPECT_NEAR(MapBonus(contexts, 0), 1.02, 1e-9);
    EXPECT_EQ(MapBonusTileCountNext(contexts, 1), 0);
}

TEST_F(Prestige, SmallMapsHaveStepsToo) {
    // Only 10 tiles lie between 150 and 160, too few for 100 steps. The next count is still a
    // whole tile, and owning the full map gives 2.
    data->MapCampaign.Maps[0].BuildableTiles = 160;
    Activate();
    EXPECT_EQ(MapBonusTileCountNext(0, 155), 156);
    EXPECT_EQ(MapBonus(0, 160), 2);
}

TEST_F(Prestige, MapsEndWhereTheNextBegins) {
    Activate();
    EXPECT_EQ(CurrentMapEndPrestige(contexts), 0);
    contexts.game->SetMapVersion(1, 1);
    // Map 1 ends at the gate of map 2, 100 * 2 = 200. The last map has no successor and so no end
    // that could be reached.
    EXPECT_EQ(CurrentMapEndPrestige(contexts), 200);
    EXPECT_EQ(GetMapEndPrestige(2), std::numeric_limits<double>::max());
}

}  // namespace
}  // namespace game
