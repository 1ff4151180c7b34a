#include <filesystem>

#include "engine/render/Renderer.h"
#include "game/entities/InputContext.h"
#include "game/lib/ResourceTools.h"
#include "game/map/ResourceCollectorView.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"
#include "tests/game/map/MapViewFixture.h"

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

    ResourceCollectorView::Of(cart)->TurnTowards({0.5f, 0, -1});
    Wait(0.6f);
    EXPECT_NEAR((object->Find("mesh")->Rotation() * engine::Vector3{1, 0, 0}).z, 0, 0.01f)
        << "it stands along the edge, or the horse would hang over the cliff";

    cart.RemovePosition();
    Step();
    EXPECT_FALSE(cart.hasView());
    EXPECT_FALSE(object->IsActive());
}

TEST_F(MapViewFixture, CartsAreMarkedForEachCellThatTheyPass) {
    Begin();
    const HexCoord home{1, 0}, farm{0, 1}, elsewhere{-1, 0};
    GameEntity& cart = ResourceCollectorExtensions::CreateResourceCollector(*realm->contexts.game, home, 0, 5);
    cart.resourceCollector().JobList = {{home, farm}, {ResourceType::Count, ResourceType::Count}, {0, 0}, 0};
    Wait(0.1f);
    const engine::SceneObject* const mark = cart.view().Go->Find("highlighter");
    EXPECT_FALSE(mark->IsActiveSelf());
    for (const HexCoord cell : {home, farm}) {
        realm->contexts.input->ReplaceSelectedGridCell(cell);
        Step();
        EXPECT_LT(mark->LocalScale().x, 0.9f) << "it drops down";
        Wait(0.6f);
        EXPECT_TRUE(mark->IsActiveSelf() && mark->LocalScale().x == 1);
    }
    realm->contexts.input->ReplaceSelectedGridCell(elsewhere);
    Wait(0.6f);
    EXPECT_FALSE(mark->IsActiveSelf());
}

/// With WAINWRIGHT_PICTURES=FOLDER they are kept as a picture.
TEST_F(MapViewFixture, EachGoodHasItsOwnLook) {
    Begin();
    std::set<const engine::Mesh*> looks;
    for (int i = 0; i < ResourceTools::NUMRES; ++i) {
        auto* cart = engine::Template::Instantiate<ResourceCollectorView>("Cart");
        const int row = i / 5;
        cart->Object().SetPosition({-2 + static_cast<float>(i % 5), 1.5f, 4 - static_cast<float>(row)});
        ResourceList load;
        load.SetResource(static_cast<ResourceType>(i), 1);
        cart->SetResources(load);
        engine::RunFrame();
        const engine::Mesh* look = cart->Object().Find("mesh/load")->Get<engine::MeshRenderer>()->CurrentMesh();
        EXPECT_TRUE(look && looks.insert(look).second) << "cart" << ToString(static_cast<ResourceType>(i));
    }
    if (const char* folder = std::getenv("WAINWRIGHT_PICTURES")) {
        engine::Window::Main().Resize(1440, 2560);
        engine::RunFrame();
        engine::SavePng(engine::Renderer::TakePicture(), std::filesystem::path(folder) / "carts.png");
    }
}

/// Where a level's badge hangs, the load of a cart that passes would only cover it.
TEST_F(MapViewFixture, LoadsGiveWayToOtherSigns) {
    Begin();
    const HexCoord home{1, 0};
    realm->Shape(home, TerrainType::Grassland).isHidden(false);
    realm->contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::FoodStore, home, 1, true);
    Wait(1);
    GameEntity& cart = ResourceCollectorExtensions::CreateResourceCollector(*realm->contexts.game, home, 0, 5);
    cart.resourceTable().Amount.SetResource(ResourceType::Food, 3);
    const auto isSeenAt = [&](engine::Vector3 place) {
        cart.ReplacePosition(place);
        cart.ReplaceResourceTable(cart.resourceTable());
        Wait(0.3f);
        const SignText* amounts = cart.view().Go->Get<ResourceCollectorView>()->Amounts();
        return amounts && !amounts->IsGone();
    };
    EXPECT_TRUE(isSeenAt({0, 0, 0}));
    EXPECT_FALSE(isSeenAt({1.2f, -0.4f, 0})) << "at the south corner";
    EXPECT_TRUE(isSeenAt({0, 0, 0}));
}

}  // namespace
}  // namespace game
