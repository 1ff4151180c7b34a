#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/map/ResourceCollectorView.h"
#include "game/map/signs/CellLevelView.h"
#include "game/map/signs/CellStateView.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"
#include "game/widgets/UiController.h"
#include "tests/game/map/MapViewFixture.h"

namespace game {
namespace {

/// Behind a whole screen carts and signs rest. All are in their places in the frame in which it closes, even if the
/// systems have run before.
TEST_F(MapViewFixture, TheMapIsCompleteWhenAScreenCloses) {
    Begin();
    Contexts::SetSharedInstance({std::shared_ptr<void>(), &realm->contexts});
    const HexCoord home{1, 0};
    realm->Shape(home, TerrainType::Grassland).isHidden(false);
    realm->contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Foodgatherer, home, 1, true);
    GameEntity& cart = ResourceCollectorExtensions::CreateResourceCollector(*realm->contexts.game, home, 0, 5);
    cart.ReplacePosition({0, 0, 0});
    GameEntity& newcomer = ResourceCollectorExtensions::CreateResourceCollector(*realm->contexts.game, home, 1, 5);
    newcomer.ReplacePosition({30, 0, 0});
    engine::Template::Read("test.ui", R"(
Test: Area fill + UiController
  hud: Area fill + Button off
  views: Area fill
    SettingsView: Screen("Test") + UiViewBehaviour
)");
    auto* ui = engine::Template::Instantiate<UiController>("Test", canvas);
    Wait(1);
    const engine::SceneObject& object = *cart.view().Go;
    const ViewModelEntity& model = *ViewModelTools::GetViewModel(*realm->contexts.viewModel, realm->Cell(home));
    const MapSign &badge = *model.cellLevelViewLink().View, &gauge = *model.cellStateViewLink().View;
    const float before = object.Position().x;
    ASSERT_TRUE(!badge.IsGone() && !gauge.IsGone());

    ui->ShowSettingsView();
    Wait(1);
    cart.ReplacePosition({1, 0, 0});
    newcomer.ReplacePosition({1, 0, 0});
    engine::Window::Main().Resize(1280, 720);
    Wait(0.5f);
    EXPECT_EQ(object.Position().x, before) << "nobody sees it";

    ui->HideCurrent();
    engine::RunFrame();
    EXPECT_NEAR(object.Position().x, PlaceOf(home).x, 0.01f);
    EXPECT_TRUE(newcomer.view().Go->GetInChildren<engine::MeshRenderer>()->IsVisible()) << "its land was out of sight";
    EXPECT_FALSE(badge.IsGone()) << "no button covers it now";
    EXPECT_TRUE(gauge.IsGone()) << "a cart stands there";

    // The same beside a panel, which hides the signs alone.
    const auto setMode = [&](GameUiMode_Mode mode) { realm->contexts.viewModel->ReplaceGameUiMode(mode); };
    setMode(GameUiMode_Mode::Upgrade);
    cart.ReplacePosition({0, 0, 0});
    newcomer.ReplacePosition({0, 0, 0});
    Wait(0.5f);
    setMode(GameUiMode_Mode::Normal);
    engine::RunFrame();
    EXPECT_FALSE(gauge.IsGone()) << "the cart has left";

    setMode(GameUiMode_Mode::Upgrade);
    Wait(0.5f);
    setMode(GameUiMode_Mode::Normal);
    ui->Object().Find("hud")->SetActive(true);
    engine::RunFrame();
    EXPECT_TRUE(badge.IsGone()) << "a button has come back with the map";
    ui->Object().DestroyNow();
    Contexts::SetSharedInstance(nullptr);
}

}  // namespace
}  // namespace game
