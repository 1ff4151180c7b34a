#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/Renderer.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/EnumNames.h"
#include "game/map/CameraController.h"
#include "game/map/signs/CellLevelView.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/Allocations.h"
#include "tests/game/map/MapViewFixture.h"

namespace game {
namespace {

using namespace engine;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr float kClaimable = -0.7f, kLocked = -1.65f;

class MapViewTests : public MapViewFixture {
protected:
    std::vector<LineRenderer*> Borders() const {
        std::vector<LineRenderer*> lines;
        const SceneObject* root = land->Find("BorderRoot/Subroot");
        for (int i = 0; i < root->ChildCount(); ++i) lines.push_back(root->Child(i)->Get<LineRenderer>());
        return lines;
    }
    int CountActive() const {
        int count = 0;
        land->ForEachInChildren<HexCell3D>([&](const HexCell3D&) { ++count; });
        return count;
    }
};

TEST_F(MapViewTests, ANewWorldShowsItsCastleAndWhatCanBeClaimed) {
    Begin();
    EXPECT_EQ(View(HexCoord::Zero).BuildingType(), BuildingType::Castle);
    EXPECT_EQ(PlaceOf(HexCoord::Zero), Vector3());
    const Vector3 place = PlaceOf({2, -1});
    EXPECT_FLOAT_EQ(place.x, std::sqrt(3.0f) * 1.5f);
    EXPECT_FLOAT_EQ(place.z, -1.5f);

    EXPECT_FLOAT_EQ(PlaceOf(HexCoord::East).y, kClaimable);
    EXPECT_FLOAT_EQ(PlaceOf({0, 8}).y, kLocked);
    EXPECT_TRUE(View({0, 8}).IsHidden());
    EXPECT_EQ(Borders().size(), 1);

    const auto isSeen = [&](HexCoord cell) {
        const ViewModelEntity* model = ViewModelTools::GetViewModel(*realm->contexts.viewModel, realm->Cell(cell));
        return model && model->isVisible();
    };
    EXPECT_TRUE(isSeen(HexCoord::Zero));
    EXPECT_FALSE(View({0, 15}).Object().IsActive()) << "far beyond the upper edge";
    const int before = CountActive();
    camera->SetLocalPosition({0, 0, 21});
    Wait(0.1f);
    EXPECT_FALSE(View(HexCoord::Zero).Object().IsActive());
    EXPECT_FALSE(isSeen(HexCoord::Zero));
    EXPECT_TRUE(View({-7, 15}).Object().IsActive());
    EXPECT_LT(CountActive(), before * 2);
}

TEST_F(MapViewTests, LandRisesAsItIsClaimed) {
    Begin();
    realm->Research(10);
    realm->FillTheStores();
    realm->Shape(HexCoord::East, TerrainType::Grassland);
    Wait(0.1f);
    realm->Order(HexCoord::East, BuildingType::Settlement);
    Wait(5);
    EXPECT_FLOAT_EQ(PlaceOf(HexCoord::East).y, 0);
    EXPECT_FLOAT_EQ(PlaceOf({2, 0}).y, kClaimable) << "the frontier moves on";

    realm->Cell({0, 8}).ReplaceBuilding(BuildingType::PortalTower);
    realm->Cell({0, 8}).ReplaceLockState(LockStates::Locked, {});
    Wait(1);
    EXPECT_FLOAT_EQ(PlaceOf({0, 8}).y, 0) << "towers stand high wherever they are";
    EXPECT_FLOAT_EQ(PlaceOf({0, 9}).y, kLocked);
}

TEST_F(MapViewTests, LinesRunAroundTheLandAndItsHoles) {
    Begin();
    for (const HexCoord step : GridExt::NEIGHBOURS) realm->Cell(step).isPlayerOwned(true);
    realm->Castle().isPlayerOwned(false);
    Step();
    const auto width = [](const LineRenderer* line) { return 2 * line->WorldBounds().extents.x; };
    ASSERT_EQ(Borders().size(), 2);
    const auto [hole, outside] = std::minmax({width(Borders()[0]), width(Borders()[1])});
    EXPECT_NEAR(hole, std::sqrt(3.0f), 0.1f);
    EXPECT_NEAR(outside, 3 * std::sqrt(3.0f), 0.1f);
    EXPECT_NEAR(Borders()[0]->WorldBounds().center.y, -0.18f, 0.001f);

    realm->Castle().isPlayerOwned(true);
    realm->Cell({4, 0}).isPlayerOwned(true);
    Step();
    EXPECT_EQ(Borders().size(), 2) << "the land, and an island";
}

TEST_F(MapViewTests, TheSelectedCellIsLiftedAndMarked) {
    Begin();
    InputContext& input = *realm->contexts.input;
    input.ReplaceSelectedGridCell(HexCoord::Zero);
    Wait(0.5f);
    EXPECT_FLOAT_EQ(PlaceOf(HexCoord::Zero).y, 0.1f);
    const SceneObject* marker = View(HexCoord::Zero).Object().Find("HexSelection");
    ASSERT_TRUE(marker && marker->IsActive());

    input.ReplaceSelectedGridCell(HexCoord::East);
    Wait(1);
    EXPECT_FLOAT_EQ(PlaceOf(HexCoord::Zero).y, 0);
    EXPECT_FLOAT_EQ(PlaceOf(HexCoord::East).y, kClaimable + 0.1f);
    EXPECT_EQ(marker->Parent(), &View(HexCoord::East).Object());

    input.RemoveSelectedGridCell();
    Wait(1);
    EXPECT_FALSE(marker->IsActive());
    EXPECT_FLOAT_EQ(PlaceOf(HexCoord::East).y, kClaimable);
}

TEST_F(MapViewTests, ASelectedWorkshopLightsTheLandThatItReaches) {
    Begin();
    GameEntity& sawmill = realm->Shape(HexCoord::East, TerrainType::Grassland);
    sawmill.ReplaceBuilding(BuildingType::Sawmill);
    sawmill.ReplaceLevel(1);
    const auto lit = [&] {
        realm->contexts.input->ReplaceSelectedGridCell(HexCoord::East);
        Wait(0.5f);
        ViewModelContext& models = *realm->contexts.viewModel;
        return models.hasPossibleBuildLocationInfo() ? models.possibleBuildLocationInfo().PossibleTiles
                                                     : std::vector<HexCoord>{};
    };
    EXPECT_THAT(lit(), ElementsAre(HexCoord::East)) << "a village's own";
    sawmill.isHidden(true);
    EXPECT_THAT(lit(), IsEmpty()) << "in the fog";
    sawmill.isHidden(false);
    sawmill.isPlayerOwned(true);
    EXPECT_THAT(lit(), ElementsAre(HexCoord::East, HexCoord::Zero)) << "the player's, beside his castle";
}

TEST_F(MapViewTests, ATapOnARoofMeansItsCell) {
    Begin();
    const auto tapped = [](Vector3 place) {
        const Vector3 pixel = Camera::Main()->WorldToScreen(place);
        const Collider* hit = Collider::Hit(Camera::Main()->ScreenRay({pixel.x, pixel.y}), 50, "Cell");
        return hit ? hit->Object().Get<HexCell3D>()->GridPos() : HexCoord{99, 99};
    };
    EXPECT_EQ(tapped({0, 0.9f, 0.15f}), HexCoord::Zero);
    for (const HexCoord cell : {HexCoord::West, HexCoord::NorthWest, HexCoord{0, 5}})
        EXPECT_EQ(tapped(PlaceOf(cell)), cell);
}

TEST_F(MapViewTests, ALineGrowsAroundAConstructionAndServesTheNextOne) {
    Begin();
    const auto build = [&](HexCoord place, double left) {
        auto& work = realm->Cell(place).CreateConstruction();
        work = {.Type = BuildingType::Farm, .Level = 1};
        work.ResourcesNeeded = {{ResourceType::Wood, 1e9}};
        work.ResourcesLeft = {{ResourceType::Wood, left * 1e9}};
        realm->Cell(place).ReplaceConstruction(work);
        Step();
        return View(place).MultiSpriteProgress.Get();
    };
    EXPECT_FALSE(build(HexCoord::East, 1)) << "nothing is paid";
    const MultiSpriteProgressbar* line = build(HexCoord::East, 0.75);
    ASSERT_TRUE(line);
    const auto sizes = [&] {
        std::vector<float> sizes;
        const SceneObject* lines = line->Object().Find("lines");
        for (int i = 0; i < lines->ChildCount(); ++i) sizes.push_back(lines->Child(i)->LocalScale().x);
        return sizes;
    };
    EXPECT_THAT(sizes(), ElementsAre(1, 0.5f, 0, 0, 0, 0)) << "the first value shows at once";
    build(HexCoord::East, 0.5);
    Wait(0.4f);
    EXPECT_THAT(sizes(), ElementsAre(1, 1, 1, 0, 0, 0));

    realm->Cell(HexCoord::East).RemoveConstruction();
    Step();
    EXPECT_FALSE(line->Object().IsActive());
    EXPECT_EQ(build(HexCoord::West, 0.75), line);
}

TEST_F(MapViewTests, ARareGoodShowsUntilItsBuildingStands) {
    Begin();
    Reveal();
    GameEntity* cell = nullptr;
    for (GameEntity* each : realm->contexts.game->GetGroup(GameMatcher::RareResource)->GetEntities())
        if (each->rareResource().Type == ResourceType::Herbs && !each->hasBuilding()) cell = each;
    ASSERT_TRUE(cell);
    const HexCoord place = GridEntityExt::GetCellPosition(*cell);
    camera->SetLocalPosition(PlaceOf(place));
    Wait(0.5f);
    const auto hasSign = [&] { return View(place).Object().Find("root/ResourceSign") != nullptr; };
    EXPECT_TRUE(hasSign());
    cell->ReplaceBuilding(BuildingType::HerbalistHut);
    Wait(0.1f);
    EXPECT_FALSE(hasSign());
    cell->RemoveBuilding();
    Wait(0.1f);
    EXPECT_TRUE(hasSign());
    cell->isHidden(true);
    Wait(0.1f);
    EXPECT_FALSE(hasSign());
}

TEST_F(MapViewTests, AnotherWorldTakesTheViewsOver) {
    Begin();
    HexCell3D& castle = View(HexCoord::Zero);
    realm->contexts.input->ReplaceSelectedGridCell(HexCoord::Zero);
    castle.ShowBookmarkFlag(true);
    castle.SetMoreDarkened(true);
    castle.Flash();
    castle.Bounce();
    castle.Reset();
    EXPECT_EQ(Tween::Count(&castle), 0);
    EXPECT_FALSE(castle.Object().Find("BookmarkFlag"));
    EXPECT_FALSE(castle.IsSelected());

    const auto& terrain = realm->contexts.game->terrainData();
    realm->contexts.game->ReplaceTerrainData(terrain.Data, terrain.Radius);
    Wait(0.2f);
    int views = 0;
    land->ForEachInChildren<HexCell3D>([&](const HexCell3D&) { ++views; }, true);
    EXPECT_EQ(views, static_cast<int>(terrain.Data.Points().size()) + 1) << "and the one that all are copies of";
    EXPECT_TRUE(View(HexCoord::Zero).Object().IsActive());
}

TEST_F(MapViewTests, BuildingsOfThePlayerBearTheirLevels) {
    Begin();
    GameEntity& castle = realm->Castle();
    ViewModelEntity& model = *ViewModelTools::GetViewModel(*realm->contexts.viewModel, castle);
    ASSERT_TRUE(model.hasCellLevelViewLink());
    CellLevelView* badge = model.cellLevelViewLink().View.Get();
    EXPECT_FALSE(badge->SetLevel("1")) << "it says so already";
    castle.ReplaceLevel(2);
    Wait(0.1f);
    EXPECT_FALSE(badge->SetLevel("2"));
    castle.isPlayerOwned(false);
    Wait(0.1f);
    EXPECT_FALSE(model.hasCellLevelViewLink());
}

TEST_F(MapViewTests, ACellThatLeavesTheViewInAFlashComesBackInItsColours) {
    Begin();
    const auto groundOfTheCastle = [] {
        const Vector3 pixel = Camera::Main()->WorldToScreen({-0.4f, 0, -0.6f});
        const Image picture = Renderer::TakePicture();
        return picture.At(static_cast<int>(pixel.x), picture.height - 1 - static_cast<int>(pixel.y));
    };
    const uint32_t usual = groundOfTheCastle();
    View(HexCoord::Zero).Flash();
    Wait(0.05f);
    EXPECT_NE(groundOfTheCastle(), usual);
    camera->SetLocalPosition({0, 0, 21});
    Wait(0.1f);
    camera->SetLocalPosition({});
    Wait(0.1f);
    EXPECT_EQ(groundOfTheCastle(), usual);
}

TEST_F(MapViewTests, AMapAtRestAsksForNoMemory) {
    Begin();
    Reveal();
    realm->contexts.input->ReplaceSelectedGridCell(HexCoord::Zero);
    Wait(5);
    EXPECT_LE(CountAllocations([this] { Wait(1); }), 0);
}

/// A mesh that is missing would be told as an error.
TEST_F(MapViewTests, EveryCellOfEveryMapHasItsMesh) {
    for (int map = 0; map < 6; ++map) {
        Begin(map);
        Reveal();
        Contexts::SetSharedInstance({std::shared_ptr<Contexts>(), &realm->contexts});
        for (const GameEntity* cell : realm->contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities()) {
            if (cell->terrain().Type == TerrainType::Ocean) continue;
            const Vector3 place = PlaceOf(GridEntityExt::GetCellPosition(*cell));
            EXPECT_EQ(CameraController::Instance()->WithinLand(place), place) << "the camera cannot look at it";
        }
        Contexts::SetSharedInstance(nullptr);
        camera->Find("Shaken/WorldCam")->SetLocalPosition({0, 70, -20});
        Camera::Main()->SetFieldOfView(120);
        Wait(0.1f);
        EXPECT_EQ(CountActive(), static_cast<int>(realm->contexts.game->terrainData().Data.Points().size()));
        if (map == 5) continue;
        realm.reset();
        Scenes::UnloadAll();
    }
    for (const BuildingType type : BuildingTypeIter::Types()) {
        const TerrainType terrain = GameRules::GetTerrainForBuilding(type);
        if (type == BuildingType::Settlement || TechStateTools::IsBuildingNotImplementedYet(type)) continue;
        if (terrain == TerrainType::Count) continue;
        EXPECT_TRUE(MeshLibrary::Find(std::string(NameOf(terrain)) + "_" + std::string(NameOf(type)))) << NameOf(type);
    }
}

}  // namespace
}  // namespace game
