#include "game/entities/InputContext.h"
#include "game/features/transport/ResourceCollectorExtensions.h"
#include "game/view/ResourceCollectorView.h"
#include "tests/game/view/MapViewFixture.h"

namespace game {
namespace {

/// A cart stands on the road, shows where it belongs, and is gone when it is inside its home.
TEST_F(MapViewFixture, CartsAreSeenOnTheRoadOnly) {
    Begin();
    const HexCoord home{1, 0};
    realm->Shape(home, TerrainType::Grassland).isHidden(false);
    realm->contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::FoodStore, home, 1, true);
    Wait(1);
    GameEntity& cart = ResourceCollectorExtensions::CreateResourceCollector(*realm->contexts.game, home, 0, 5);
    cart.resourceTable().Amount.SetResource(ResourceType::Food, 3);
    Wait(1);
    ASSERT_TRUE(cart.hasView());
    const engine::Handle<engine::SceneObject> object = cart.view().Go;
    EXPECT_TRUE(object->IsActive());
    EXPECT_NEAR(object->Position().y, PlaceOf(home).y + 0.15f, 0.001f);

    cart.RemovePosition();
    Step();
    EXPECT_FALSE(cart.hasView());
    EXPECT_FALSE(object->IsActive());
}

}  // namespace
}  // namespace game
