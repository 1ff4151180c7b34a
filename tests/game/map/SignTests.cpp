#include "engine/render/Renderer.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/map/TouchHandler.h"
#include "game/map/signs/CellLevelView.h"
#include "game/map/signs/CellStateView.h"
#include "game/map/signs/ClaimButtonView.h"
#include "game/map/signs/ResourceTransferView.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"
#include "tests/Allocations.h"
#include "tests/game/map/MapViewFixture.h"

namespace game {
namespace {

using Halt = CellStateView::Halt;

class SignTests : public MapViewFixture {
protected:
    GameEntity& Build(BuildingType type) {
        GameEntity& cell = realm->Shape(HexCoord::East, TerrainType::Grassland);
        cell.isHidden(false);
        realm->contexts.gameEvents->CreateEntity()->AddBuildEvent(type, HexCoord::East, 1, true);
        Wait(0.5f);
        return cell;
    }
    const ViewModelEntity* ModelOf(const GameEntity& cell) {
        return ViewModelTools::GetViewModel(*realm->contexts.viewModel, cell);
    }
    CellStateView* GaugeOf(const GameEntity& cell) {
        const ViewModelEntity* model = ModelOf(cell);
        return model && model->hasCellStateViewLink() ? model->cellStateViewLink().View.Get() : nullptr;
    }
    int Flying() {
        int count = 0;
        engine::Scenes::Find("ResourceTransfer")->ForEachInChildren<ResourceTransferView>([&](auto&) { ++count; });
        return count;
    }
};

TEST_F(SignTests, AGaugeTellsOfTheCycleAndTheStock) {
    Begin();
    GameEntity& cell = Build(BuildingType::Foodgatherer);
    CellStateView* gauge = GaugeOf(cell);
    ASSERT_TRUE(gauge && gauge->ProductionInfoVisible());
    EXPECT_FALSE(gauge->IngressLoadVisible());

    const float now = realm->contexts.game->currentTime().Time;
    cell.ReplaceTimestamp(now - 4, 0, now + 6);
    Step();
    EXPECT_NEAR(gauge->ProductionProgress(), 0.4f, 0.02f);
    cell.RemoveTimestamp();
    Step();
    EXPECT_EQ(gauge->ProductionProgress(), 0);

    const ResourceType product = EconomyUtils::GetProducedResource(cell);
    const double room = cell.resourceLimitTable().Max[product];
    EconomyUtils::TryStoreInCell(realm->contexts, cell, product, HexCoord::East, HexCoord::East, 2 * room);
    Step();
    EXPECT_EQ(gauge->StoredResourceAmount(), room);
    EXPECT_EQ(gauge->StorageFulness(), 1);
    EXPECT_EQ(gauge->CurrentHalt(), Halt::Full);
    cell.ReplaceResourceProducer(cell.resourceProducer());
    Step();
    EXPECT_EQ(gauge->StorageFulness(), 1) << "a new rate empties no store";
    EconomyUtils::TrySpendFromCell(room / 2, product, cell);
    Wait(0.1f);
    EXPECT_EQ(gauge->StorageFulness(), 0.5f);
    EXPECT_EQ(gauge->CurrentHalt(), Halt::None);

    SystemSettings& settings = realm->contexts.appState->systemSettings();
    settings.HideResourceStoredFloats = true;
    realm->contexts.appState->ReplaceSystemSettings(settings);
    Step();
    settings.HideResourceStoredFloats = false;
    EXPECT_EQ(gauge->StoredResourceAmount(), 0);

    cell.isPlayerOwned(false);
    Step();
    EXPECT_FALSE(GaugeOf(cell));
}

TEST_F(SignTests, BuildingsWithCartsTellHowBusyTheyAre) {
    Begin();
    const struct {
        BuildingType type;
        bool tells;
    } kCases[] = {{BuildingType::FoodStore, true}, {BuildingType::TradingPost, false}, {BuildingType::Farm, false}};
    for (const auto& [type, tells] : kCases) {
        const CellStateView* gauge = GaugeOf(Build(type));
        ASSERT_TRUE(gauge) << NameOf(type);
        EXPECT_EQ(gauge->IngressLoadVisible(), tells) << NameOf(type);
        EXPECT_EQ(gauge->ProductionInfoVisible(), type == BuildingType::Farm) << NameOf(type);
    }
}

/// Late in the game the map would be covered with signs.
TEST_F(SignTests, SignsGiveWay) {
    Begin();
    GameEntity& cell = Build(BuildingType::Foodgatherer);
    CellStateView& gauge = *GaugeOf(cell);
    const CellLevelView& badge = *ModelOf(cell)->cellLevelViewLink().View;
    const GameEntity& land = realm->Cell({1, 1});
    const ClaimButtonView& price = *ModelOf(land)->claimButtonViewLink().View;
    EXPECT_TRUE(gauge.HasRoom() && badge.HasRoom() && price.HasRoom());

    const engine::Vector3 place = gauge.Object().Position();
    gauge.Object().SetPosition(price.Object().Position() + engine::Vector3{0, -0.5f, -1});
    gauge.SetHalt(Halt::Stalled, ResourceType::Wine);
    Wait(0.5f);
    EXPECT_TRUE(price.IsGone() && gauge.HasRoom()) << "a mark stands before the price";
    gauge.SetHalt(Halt::None, ResourceType::Count);
    const ViewModelEntity& castle = *ModelOf(realm->Cell(HexCoord::Zero));
    gauge.Object().SetPosition(castle.cellLevelViewLink().View->Object().Position() + engine::Vector3{0, -0.3f, 0});
    Wait(0.5f);
    EXPECT_TRUE(gauge.IsGone()) << "it would hide the castle's level";
    gauge.Object().SetPosition(place);

    GameEntity& cart =
        ResourceCollectorExtensions::CreateResourceCollector(*realm->contexts.game, HexCoord::East, 0, 5);
    Wait(0.5f);
    EXPECT_TRUE(gauge.IsGone()) << "a cart stands there";
    cart.RemovePosition();
    Wait(0.5f);
    EXPECT_TRUE(gauge.HasRoom() && price.HasRoom());

    const engine::Vector3 pixel = engine::Camera::Main()->WorldToScreen(badge.Object().Position());
    InterfaceFixture::Build("Test: Area at=bottomleft w=20 h=200 + Box(hud) + Button")
        ->Get<engine::RectTransform>()
        ->SetAnchoredPosition({pixel.x + 20, pixel.y - 100});
    Wait(0.5f);
    EXPECT_TRUE(badge.IsGone()) << "half of it would be behind a button";
    EXPECT_TRUE(price.HasRoom());
}

TEST_F(SignTests, ATapOnASignIsForItsCell) {
    Begin();
    GameEntity& hut = Build(BuildingType::Foodgatherer);
    Contexts::SetSharedInstance({std::shared_ptr<void>(), &realm->contexts});
    engine::SceneObject::Create("Touches")->Add<TouchHandler>();
    constexpr HexCoord kLand{1, 1};
    engine::SceneObject& price = ModelOf(realm->Cell(kLand))->claimButtonViewLink().View->Object();
    price.SetName("Price");
    price.SetPosition(price.Position() + engine::Vector3{0, 0, 3});  // over another one
    const auto tapped = [this] {
        Play("tap Price");
        Wait(1);
        return GridEntityExt::GetSelectedCellEntity(realm->contexts);
    };
    for (const HexCoord place : realm->contexts.game->terrainData().Data.Points())
        realm->contexts.input->CreateEntity()->AddGridInputWhiteList(place);
    EXPECT_EQ(tapped(), &realm->Cell(kLand)) << "any cell may be chosen";
    for (InputEntity* entry : realm->contexts.input->GetGroup(InputMatcher::GridInputWhiteList)->GetEntities())
        realm->contexts.input->DestroyEntity(entry);
    ModelOf(hut)->cellLevelViewLink().View->Object().SetPosition(price.Position());
    EXPECT_EQ(tapped(), &hut) << "its badge hangs before the price";
    ModelOf(hut)->cellLevelViewLink().View->Vanish();
    EXPECT_EQ(tapped(), &realm->Cell(kLand)) << "nobody sees the badge";
    Contexts::SetSharedInstance(nullptr);
}

TEST_F(SignTests, SignsAtRestAskForNoMemory) {
    Begin();
    Build(BuildingType::Foodgatherer);
    const auto prepare = [] { engine::Renderer::Prepares().Raise(); };
    for (int i = 0; i < 3; ++i) prepare();
    EXPECT_LE(CountAllocations(prepare), 0);
}

TEST_F(SignTests, GoodsFlyInOnePieceOrInTen) {
    Begin();
    Build(BuildingType::FoodStore);
    const auto send = [this](bool split) {
        realm->contexts.gameEvents->CreateEntity()->AddResourceTransferEvent(100, split, ResourceType::Food,
                                                                             HexCoord::Zero, HexCoord::East);
        Wait(0.05f);
    };
    send(false);
    EXPECT_EQ(Flying(), 1);
    Wait(1.3f);
    EXPECT_EQ(Flying(), 0);
    send(true);
    EXPECT_EQ(Flying(), 2);
    Wait(0.9f);
    EXPECT_EQ(Flying(), 11);
    Wait(1.3f);
    EXPECT_EQ(Flying(), 0);

    SystemSettings& settings = realm->contexts.appState->systemSettings();
    settings.HideFlyingResources = true;
    send(true);
    settings.HideFlyingResources = false;
    Wait(0.2f);
    EXPECT_EQ(Flying(), 0) << "what was not shown does not come later";
}

TEST_F(SignTests, GoodsFlyBesideOpenPanels) {
    Begin();
    Build(BuildingType::FoodStore);
    realm->contexts.viewModel->ReplaceGameUiMode(GameUiMode_Mode::Upgrade);
    realm->contexts.gameEvents->CreateEntity()->AddResourceTransferEvent(100, false, ResourceType::Food, HexCoord::East,
                                                                         HexCoord::Zero);
    Wait(0.5f);
    ASSERT_TRUE(MapSign::IsPanelOpen);
    int seen = 0;
    engine::Scenes::Find("ResourceTransfer")->ForEachInChildren<ResourceTransferView>([&](ResourceTransferView& good) {
        seen += good.Touches(good, *engine::Camera::Main());
    });
    EXPECT_EQ(seen, 1);
}

TEST_F(SignTests, GoodsInTheAirEndWithTheGame) {
    Begin();
    Build(BuildingType::FoodStore);
    realm->contexts.gameEvents->CreateEntity()->AddResourceTransferEvent(100, true, ResourceType::Food, HexCoord::Zero,
                                                                         HexCoord::East);
    Wait(0.3f);
    realm.reset();
    for (int i = 0; i < 100; ++i) engine::RunFrame();
    EXPECT_FALSE(engine::Scenes::Find("ResourceTransfer"));
}

TEST_F(SignTests, ButtonsOfLinksStandOverTheirBuildingsAlsoOnWildLand) {
    Begin(1);
    Reveal();
    Wait(1);
    realm->contexts.input->ReplaceSelectedGridCell(HexCoord::Zero);
    realm->contexts.viewModel->ReplaceGameUiMode(GameUiMode_Mode::Link);
    Wait(0.1f);
    std::vector<engine::Vector3> buttons;
    const engine::SceneObject* root = engine::Scenes::Find("ResourceLinkButtonRoot");
    for (int i = 0; i < root->ChildCount(); ++i) buttons.push_back(root->Child(i)->Position());
    float lowest = 0;
    for (const GameEntity* building : realm->contexts.game->GetGroup(GameMatcher::Building)->GetEntities()) {
        const HexCoord place = GridEntityExt::GetCellPosition(*building);
        if (place == HexCoord::Zero) continue;
        EXPECT_THAT(buttons, testing::Contains(PlaceOf(place)));
        lowest = std::min(lowest, PlaceOf(place).y);
    }
    EXPECT_LT(lowest, -1);

    realm->contexts.viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    EXPECT_FALSE(root->IsActive()) << "the signs come back in the same frame, and look for room";
}

TEST_F(SignTests, BadgesHangUnderTheRootOfTheirKind) {
    Begin();
    const auto rootOfBadge = [this](BuildingType type) -> std::string {
        const ViewModelEntity* model = ModelOf(Build(type));
        return model->hasCellLevelViewLink() ? model->cellLevelViewLink().View->Object().Parent()->Name() : "";
    };
    EXPECT_EQ(rootOfBadge(BuildingType::Academy), "CellLevelRootAcademy");
    EXPECT_EQ(rootOfBadge(BuildingType::Farm), "CellLevelRoot");
    EXPECT_EQ(rootOfBadge(BuildingType::TradingPost), "");
}

}  // namespace
}  // namespace game
