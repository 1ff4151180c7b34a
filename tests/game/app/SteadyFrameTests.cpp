#include "game/entities/GameEventsContext.h"
#include "game/lib/Spiral.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/economy/EconomyUtils.h"
#include "tests/Allocations.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

/// Buildings work with as many boosts as can run, a construction is paid little by little, and the game asks for no
/// more memory.
TEST(SteadyFrame, AllocatesNothing) {
    Realm realm;
    realm.Castle().ReplaceLevel(20);
    for (const HexCoord place : GridExt::Spiral(4).subspan(1)) {
        realm.Shape(place, TerrainType::Grassland);
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Foodgatherer, place, 5, true);
    }
    realm.Play(1);
    for (GameEntity* boost : realm.contexts.game->GetGroup(GameMatcher::FsmData)->GetEntities())
        if (boost->hasBoostId()) BoostActivation::Request(realm.contexts, *boost);
    realm.Play(1);
    for (const GameEntity* cell : realm.contexts.game->GetGroup(GameMatcher::ResourceLimitTable)->GetEntities())
        cell->resourceLimitTable().Max.SetResource(EconomyUtils::GetProducedResource(*cell), 1e30);
    EconomyUtils::AddOrExtendConstruction(realm.Cell({1, 0}), {{ResourceType::Wood, 1e6}}, BuildingType::Farm, 1, false,
                                          false);
    const auto play = [&realm](int seconds) {
        for (int second = 0; second < seconds; ++second) {
            realm.Stock().AddResource(ResourceType::Wood, 1);
            realm.Play(1);
        }
    };
    play(67);  // the economy is solved every 16 seconds, on a thread that may ask for memory
    EXPECT_GT(realm.contexts.game->GetGroup(GameMatcher::BoostActive)->count(), 5);
    const double before = realm.Cell({2, 0}).resourceTable().Amount.Sum();
    const int64_t allocations = CountAllocations([&] { play(10); });
    EXPECT_GT(realm.Cell({2, 0}).resourceTable().Amount.Sum(), before);
    EXPECT_LE(allocations, 0);
}

}  // namespace
}  // namespace game
