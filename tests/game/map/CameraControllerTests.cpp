#include "engine/render/Collider.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/lib/MyGridMap.h"
#include "game/map/CameraController.h"
#include "game/map/TouchHandler.h"
#include "game/rules/land/TerrainTools.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using namespace engine;
using testing::ElementsAre;

class CameraControllerTests : public InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        Contexts::SetSharedInstance(std::make_shared<Contexts>());
        rig = Template::Instantiate<CameraController>("CameraRig");
        pivot = rig->Object().Find("Pivot");
        Wait(0.1f);
    }
    void TearDown() override {
        InterfaceFixture::TearDown();
        EXPECT_THAT(errors, ElementsAre());
    }
    static void Wait(float seconds) {
        for (int i = 0; i < seconds * 60; ++i) RunFrame();
    }
    /// The place of the ground that a pixel shows.
    Vector3 Under(Vector2 pixel) const {
        const Ray ray = Camera::Main()->ScreenRay(pixel);
        return ray.At(-ray.origin.y / ray.direction.y);
    }
    static void ExpectNear(Vector3 a, Vector3 b, float distance) {
        EXPECT_LT((a - b).Length(), distance) << a.x << " " << a.z << " " << b.x << " " << b.z;
    }

    /// The only cell of its map. The player taps it, unless a button selects it.
    static void Select(HexCoord place, bool isTapped = true) {
        Contexts& contexts = Contexts::sharedInstance();
        contexts.render->ReplaceTerrainMap(std::make_shared<MyGridMap>(Matrix3x3{}));
        const auto shape = TerrainTools::CreateStorage(60);
        TerrainTools::EntityGrid cells(shape);
        TerrainTools::CreateCellEntity(*contexts.game, place, Grid2<TerrainType>(shape), cells);
        contexts.game->ReplaceTerrainEntityGrid(cells);
        if (isTapped) contexts.input->CreateEntity()->AddGridTouchInput(place, 0);
        contexts.input->ReplaceSelectedGridCell(place);
    }
    /// In shares of the window.
    static Vector3 PlaceOnScreen(HexCoord cell) {
        return Camera::Main()->WorldToViewport(GridExt::GetWorldPosition(cell, Contexts::sharedInstance()));
    }

    CameraController* rig = nullptr;
    SceneObject* pivot = nullptr;
};

TEST_F(CameraControllerTests, TheMapFollowsTheFingerAndGlidesOn) {
    ExpectNear(Under({360, 640}), {}, 0.01f);  // it looks at its pivot
    const Vector3 grabbed = Under({200, 500});
    InputScript script("drag 200 780 420 600 0.3\nwait 1");
    Vector3 held;
    while (!script.IsDone()) {
        script.Step(1 / 60.0f);
        RunFrame();
        if (Input::Pointers().size() > 1) held = Under(Input::Pointers().back().position);
    }
    ExpectNear(held, grabbed, 0.1f);
    const Vector3 end = Under({420, 680});
    EXPECT_GT((end - grabbed).Length(), 0.2f) << "it glides a little way";
    EXPECT_LT((end - grabbed).Length(), 3);
    Wait(0.5f);
    EXPECT_EQ(Under({420, 680}), end) << "and comes to rest";

    const Vector3 before = Under({360, 640});
    Play("drag 300 640 311 640 0.1\nwait 1");
    const float way = (Under({360, 640}) - before).Length();
    EXPECT_GT(way, 0.1f);
    EXPECT_LT(way, 0.45f) << "a small drag throws the map nowhere";
}

TEST_F(CameraControllerTests, StaysOverTheMapAndBetweenItsHeights) {
    for (int i = 0; i < 12; ++i) Play("drag 700 640 20 640 0.1");
    EXPECT_NEAR(pivot->LocalPosition().x, 30, 0.001f);
    Wait(0.5f);
    pivot->SetLocalPosition({});

    const Vector3 pinched = Under({300, 800});
    Play("pinch 300 480 200 300 0.3");
    EXPECT_LT(rig->Cam().LocalPosition().y, 12);
    EXPECT_EQ(rig->Cam().LocalPosition().z, -11.75f);
    ExpectNear(Under({300, 800}), pinched, 0.01f);
    Play("pinch 300 480 50 900 0.3");
    EXPECT_EQ(rig->Cam().LocalPosition(), (Vector3{0, 7, -11.75f}));
    Play("point 360 640\nwheel -30\nwait 1");
    EXPECT_EQ(rig->Cam().LocalPosition(), (Vector3{0, 20, -11.75f}));

    // While a tutorial shows a cell, the map is not dragged, but can still be zoomed.
    Contexts::sharedInstance().input->isGridInputScrollDisabled(true);
    const Vector3 before = pivot->LocalPosition();
    Play("drag 300 500 400 600 0.2");
    EXPECT_EQ(pivot->LocalPosition(), before);
    Play("point 360 640\nwheel 2");
    EXPECT_LT(rig->Cam().LocalPosition().y, 20);
}

TEST_F(CameraControllerTests, MovesToPlaces) {
    rig->ZoomToPos({4, 0, 3}, 0.5f);
    Wait(0.6f);
    ExpectNear(Under({360, 640}), {4, 0, 3}, 0.01f);

    rig->ZoomToPos({-8, 0, 3}, 1);
    Wait(0.3f);
    Play("drag 300 500 400 500 0.1\nwait 1.5");
    EXPECT_GT(pivot->LocalPosition().x, -8) << "a hand on the map ends the move";
    rig->ZoomToPos({-8, 0, 3}, 1);
    Wait(0.3f);
    Play("pinch 300 480 200 400 0.2\nwait 1");
    EXPECT_LT(rig->Cam().LocalPosition().y, 13) << "a pinch too";

    rig->Orbit360(1);
    Wait(0.5f);
    EXPECT_NEAR(std::abs(pivot->LocalRotation().y), 1, 0.05f);
    Wait(0.6f);
    EXPECT_EQ(pivot->LocalRotation(), Quaternion{});

    Contexts& contexts = Contexts::sharedInstance();
    contexts.render->SetTerrainMap(std::make_shared<MyGridMap>(Matrix3x3{}));
    GameEntity* cell = contexts.game->CreateEntity();
    cell->AddPosition({5, -2, 0});
    rig->ZoomToCell(*cell, true);
    Wait(0.7f);
    ExpectNear(Under({360, 960}), {5, 0, -2}, 0.01f);
    rig->ZoomToSelectedCellWithVOffset();  // nothing is selected
}

/// Goals, a sheet and its tools over the map, as the game has them.
struct MapBesideSheet : CameraControllerTests {
    void Open(int width, int height) {
        InputContext& input = *Contexts::sharedInstance().input;
        if (input.hasSelectedGridCell()) input.RemoveSelectedGridCell();
        pivot->SetLocalPosition({});
        Window::Main().Resize(width, height);
        Template::Read("test.ui", R"(
Test: Area + Canvas + AdjustCanvasToWideScreen + UiController + MapBesideSheets
  goals: Area at=topleft x=130 y=-188 w=330 h=240 + Box(hud)
  UpgradeView: Area dock=bottom h=700 + SheetPlace + UiViewBehaviour
    tools: Row at=topright pivot=1,0 x=-12 y=12 gap=8
      zoom: Area w=88 h=88 + Button + ZoomToSelectedCellButtonView
      Area w=280 h=88
  DestroyBuildingView: Area dock=bottom h=1050 + SheetPlace + UiViewBehaviour
)");
        ui = Template::Instantiate<UiController>("Test");
        Wait(0.1f);
        // Only a wide window has them beside a sheet.
        ui->Object().Find("goals")->SetActive(width > height);
        ui->ShowUpgradeView(0);
        Wait(0.1f);
    }
    /// In pixels.
    Rect PlaceOf(const char* part) const {
        const auto corners = ui->Object().Find(part)->Get<RectTransform>()->WorldCorners();
        return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
    }
    HexCoord CellUnder(Vector2 pixel) const {
        const Vector3 place = Under(pixel);
        return {static_cast<int>(std::lround(place.x)), static_cast<int>(std::lround(place.z))};
    }
    void ExpectSeen(HexCoord cell) const {
        const Vector3 seen = PlaceOnScreen(cell);
        const Vector2 pixel{seen.x * static_cast<float>(Window::Main().Width()),
                            seen.y * static_cast<float>(Window::Main().Height())};
        EXPECT_TRUE((Rect{0, 0, 1, 1}.Contains({seen.x, seen.y})));
        for (const char* part : {"goals", "UpgradeView", "UpgradeView/tools"})
            EXPECT_FALSE(ui->Object().Find(part)->IsActive() && PlaceOf(part).Contains(pixel)) << "behind " << part;
    }

    UiController* ui = nullptr;
};

TEST_F(MapBesideSheet, NothingStandsOverTheSelectedTile) {
    for (const auto& [width, height] : {std::pair{1280, 720}, {1280, 800}, {1920, 500}, {720, 1280}, {960, 1010}}) {
        for (const char* part : {"goals", "UpgradeView", "UpgradeView/tools"}) {
            SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height) + ", from behind " + part);
            Open(width, height);
            const HexCoord cell = CellUnder(PlaceOf(part).Center());
            ui->HideCurrent();
            Select(cell);
            const bool wasInView =
                rig->Shows(*GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()), {0, 0, 1, 1});
            for (const float untilNext : {0.2f, 2.0f}) {  // the map has just set out on its way back, or is there
                Select(cell);
                ui->ShowUpgradeView(0);
                Wait(1);
                ExpectSeen(cell);
                ui->HideCurrent();
                Wait(untilNext);
            }
            if (wasInView) ExpectNear(pivot->LocalPosition(), {}, 0.01f);  // where it was
            ui->Object().DestroyNow();
        }
    }
}

/// He taps while the map goes back or has just arrived. A slow machine shows all of its way in one frame.
TEST_F(MapBesideSheet, NoTileSlidesAwayFromUnderTheNextTap) {
    Open(720, 1280);
    const HexCoord first = CellUnder({0, 300});  // the window's edge cuts it
    constexpr Vector2 kTouched{360, 100};        // what lies there is out of sight once the map is back
    const struct { float untilTap, untilPanel; } kCases[] = {{0.05f, 0}, {0.15f, 0}, {0.5f, 0}, {0.05f, 0.3f}};
    for (const auto& one : kCases) {
        SCOPED_TRACE(one.untilTap + one.untilPanel);
        Select(first);
        ui->ShowUpgradeView(0);
        Wait(1);
        ui->HideCurrent();
        Wait(one.untilTap);
        const Vector3 touched = Under(kTouched);
        const HexCoord next = CellUnder(kTouched);
        InputScript tap("hold 360 1180 0.2");
        while (!tap.IsDone()) {
            tap.Step(1 / 60.0f);
            RunFrame();
        }
        EXPECT_EQ(Under(kTouched), touched);
        RunFrame(one.untilPanel);
        Select(next);
        ui->ShowUpgradeView(0);
        Wait(1);
        ExpectSeen(next);
        ui->HideCurrent();
        Wait(1);
        ExpectNear(pivot->LocalPosition(), {}, 0.01f);
    }
}

TEST_F(MapBesideSheet, NoTileSlidesAwayWhileTheMapStepsAside) {
    Open(720, 1280);
    const HexCoord cell = CellUnder({360, 100});
    Select(cell);
    Wait(0.1f);
    const Vector3 touched = Under({360, 980});
    InputScript hold("hold 360 300 0.2");
    while (!hold.IsDone()) {
        hold.Step(1 / 60.0f);
        RunFrame();
        if (!hold.IsDone()) {
            EXPECT_EQ(Under({360, 980}), touched);
        }
    }
    Wait(1);
    ExpectSeen(cell);
}

TEST_F(MapBesideSheet, TheMapGoesBackAfterAButtonHasShownWhatThePlayerHasTapped) {
    Open(720, 1280);
    Select(CellUnder({-40, 300}));  // the window's edge cuts it
    Wait(1);
    ui->Object().Find("UpgradeView/tools/zoom")->Get<Button>()->OnSubmit();
    Wait(1);
    EXPECT_GT(pivot->LocalPosition().Length(), 1);
    ui->HideCurrent();
    Wait(1);
    ExpectNear(pivot->LocalPosition(), {}, 0.01f);
}

TEST_F(MapBesideSheet, TheMapGoesBackAsFarAsItCan) {
    Open(1024, 768);
    ui->Object().Find("goals")->Get<RectTransform>()->SetWidth(370);  // they reach the middle
    Select(CellUnder({-150, 200}), false);
    Wait(1);
    ui->HideCurrent();
    Wait(1);
    EXPECT_LT(PlaceOnScreen(Contexts::sharedInstance().input->selectedGridCell().CellPos).x, 0.25f);
}

TEST_F(MapBesideSheet, AButtonThatShowsATileInSightHoldsNoneThatIsTappedThen) {
    Open(720, 1280);
    Select(CellUnder({360, 800}), false);
    Wait(1);
    Select(CellUnder({360, 1400}));
    Wait(1);
    ui->HideCurrent();
    Wait(1);
    ExpectNear(pivot->LocalPosition(), {}, 0.01f);
}

TEST_F(MapBesideSheet, TheMapStaysWhereABookmarkHasLed) {
    Open(720, 1280);
    constexpr HexCoord kFar{15, -20};
    Select(kFar, false);
    rig->ZoomToCell(*GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()), true);
    Wait(1);
    ui->HideCurrent();
    Wait(1);
    EXPECT_NEAR(PlaceOnScreen(kFar).y, 0.5f, 0.01f);
}

TEST_F(MapBesideSheet, TheMapGoesBackOnceNoTutorialShowsATile) {
    Open(720, 1280);
    Select(CellUnder(PlaceOf("UpgradeView").Center()));
    Wait(1);
    const Vector3 aside = pivot->LocalPosition();
    Contexts::sharedInstance().input->isGridInputScrollDisabled(true);
    ui->HideCurrent();
    Wait(1);
    EXPECT_EQ(pivot->LocalPosition(), aside);
    Contexts::sharedInstance().input->isGridInputScrollDisabled(false);
    Wait(1);
    ExpectNear(pivot->LocalPosition(), {}, 0.01f);
}

/// A low sheet is followed by a high one.
TEST_F(MapBesideSheet, TheMapGoesBackToWhereATileIsSeenThatAButtonHasShown) {
    const struct { Vector2 before; bool wasSeen; } kCases[] = {
        {{360, 800}, true}, {{360, 200}, true}, {{-150, 600}, false}, {{360, -900}, false}, {{200, 1000}, false}};
    for (const auto& [before, wasSeen] : kCases) {
        SCOPED_TRACE(before.x + before.y);
        Open(720, 1280);
        ui->HideCurrent();
        const HexCoord cell = CellUnder(before);
        Select(cell, false);
        ui->ShowUpgradeView(0);
        Wait(1);
        ExpectSeen(cell);
        ui->ShowDestroyBuildingView();
        Wait(1);
        ui->HideCurrent();
        ui->Object().Find("goals")->SetActive(true);
        Wait(1);
        ExpectSeen(cell);
        EXPECT_EQ(pivot->LocalPosition().Length() < 0.01f, wasSeen);
        ui->Object().DestroyNow();
    }
}

TEST_F(MapBesideSheet, AButtonHasBroughtThePlayerWhateverHeTapsThere) {
    Open(720, 1280);
    ui->HideCurrent();
    const HexCoord shown = CellUnder({360, -900});
    for (const HexCoord tapped : {shown, HexCoord{shown.x + 1, shown.y}}) {
        pivot->SetLocalPosition({});
        Select(shown, false);
        ui->ShowUpgradeView(0);
        Wait(1);
        Select(tapped);
        Wait(1);
        ui->HideCurrent();
        Wait(1);
        ExpectSeen(tapped);
    }
}

TEST_F(MapBesideSheet, TheMapGoesBackToWhereThePlayerHasDraggedIt) {
    Open(720, 1280);
    Select(CellUnder({360, 100}));
    Wait(1);
    Play("drag 300 300 340 300 0.1\nwait 1");
    const Vector3 dragged = pivot->LocalPosition();
    ui->ShowDestroyBuildingView();
    Wait(1);
    EXPECT_NE(pivot->LocalPosition(), dragged);
    ui->HideCurrent();
    Wait(2);
    ExpectNear(pivot->LocalPosition(), dragged, 0.01f);
}

TEST_F(MapBesideSheet, TilesAtTheEdgesOfTheMapAreSeenToo) {
    for (const HexCoord corner : {HexCoord{-29, -27}, {29, -27}, {-29, 21}, {29, 21}}) {
        Open(1280, 800);
        ui->Object().Find("goals")->Get<RectTransform>()->SetWidth(430);  // leaves room below them alone
        ui->HideCurrent();
        rig->ZoomToPos({static_cast<float>(corner.x), 0, static_cast<float>(corner.y)}, 0);
        Select(corner);
        ui->ShowUpgradeView(0);
        Wait(1);
        ExpectSeen(corner);
        const Vector3 before = pivot->LocalPosition();
        Play("drag 640 400 640 420 0.1\nwait 0.5");
        ExpectNear(pivot->LocalPosition(), before, 2);
        ui->Object().DestroyNow();
    }
}

TEST_F(MapBesideSheet, FollowsWhatAppearsUnlessThePlayerLooksElsewhere) {
    Open(1280, 720);
    SceneObject* goals = ui->Object().Find("goals");
    const HexCoord cell = CellUnder(PlaceOf("goals").Center());
    goals->SetActive(false);
    Select(cell);
    for (const bool looksElsewhere : {false, true}) {
        Wait(1);
        if (looksElsewhere) Play("drag 600 300 300 300 0.2\nwait 0.5");
        const Vector3 before = pivot->LocalPosition();
        goals->SetActive(true);
        Wait(1);
        EXPECT_EQ(pivot->LocalPosition() == before, looksElsewhere);
        goals->SetActive(false);
    }
}

TEST_F(MapBesideSheet, TheTileStaysInSightWhileTheWindowIsDrawnToAnotherSize) {
    constexpr Rect kBelowCounters{0, 0, 1, 0.85f};
    Open(720, 1280);
    ui->Object().Find("UpgradeView")->Get<RectTransform>()->SetHeight(850);
    for (const HexCoord cell : {HexCoord{0, 0}, {3, -2}, {-2, 6}}) {
        Select(cell);
        Wait(1);
        for (const auto& [width, height] : {std::pair{720, 960}, {1024, 768}}) {
            Window::Main().Resize(width, height);
            Wait(0.05f);  // the map is still on its way to where the tile was seen before
        }
        Wait(1);
        ExpectSeen(cell);
        EXPECT_TRUE(rig->Shows(*GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()), kBelowCounters));
    }
}

TEST_F(MapBesideSheet, AButtonBringsTheSelectedTileBack) {
    const HexCoord cell{3, -2};
    for (const auto side : {SheetPlace::Side::Left, SheetPlace::Side::Center, SheetPlace::Side::Right}) {
        SheetPlace::SetSide(side);
        for (const auto& [width, height] : {std::pair{1280, 800}, {720, 1280}}) {
            Open(width, height);
            if (side != SheetPlace::Side::Right) ui->Object().Find("goals")->SetActive(false);
            Select(cell);
            rig->ZoomToPos({-12, 0, 9}, 0);
            Wait(0.1f);
            ui->Object().Find("UpgradeView/tools/zoom")->Get<Button>()->OnSubmit();
            Wait(1);
            ExpectSeen(cell);
            ui->Object().DestroyNow();
        }
    }
}

TEST_F(CameraControllerTests, ATapTouchesTheCellThatIsHit) {
    Contexts& contexts = Contexts::sharedInstance();
    contexts.render->SetTerrainMap(std::make_shared<MyGridMap>(Matrix3x3{{{{2, 0, 0}, {0, 2, 0}, {0, 0, 1}}}}));
    SceneObject* cell = SceneObject::Create("Cell");
    cell->SetPosition({4, 0, 2});
    cell->SetLayer("Cell");
    cell->Add<Collider>();
    SceneObject* surface = SceneObject::Create("Surface");
    surface->Add<TouchHandler>();
    surface->SetActive(false);
    surface->SetActive(true);

    const auto touch = [&](const char* taps) {
        Play(taps);
        std::vector<HexCoord> touched;
        for (InputEntity* input : contexts.input->GetGroup(InputMatcher::GridTouchInput)->GetEntities()) {
            touched.push_back(input->gridTouchInput().Gridpoint);
            contexts.input->DestroyEntity(input);
        }
        return touched;
    };
    EXPECT_THAT(touch("tap Cell\ntap 60 1200"), ElementsAre(HexCoord{2, 1}));

    SceneObject* tower = SceneObject::Create("Tower");
    tower->SetPosition(Lerp(cell->Position(), Camera::Main()->Object().Position(), 0.5f));
    tower->SetLayer("Cell");
    tower->Add<Collider>();
    EXPECT_THAT(touch("tap Cell"), ElementsAre(testing::Ne(HexCoord{2, 1})));
    contexts.input->CreateEntity()->AddGridInputWhiteList({2, 1});
    EXPECT_THAT(touch("tap Cell"), ElementsAre(HexCoord{2, 1})) << "a tower may hide what the hand points at";
}

TEST_F(CameraControllerTests, AQuickSecondTapMeansTheCellOfTheFirst) {
    Template::Read("test.ui", R"(
Test: Area + Canvas + UiController
  goals: Area fill off + Button
  beside: Area at=topleft w=720 h=630 off + Button
  UpgradeView: Area fill + Box(sheet) + SheetPlace + UiViewBehaviour
  DailyRewardView: Area fill + Box(popup) + UiViewBehaviour
)");
    auto* ui = Template::Instantiate<UiController>("Test");
    SceneObject* goals = ui->Object().Find("goals");
    SceneObject::Create("Touches")->Add<TouchHandler>();
    SceneObject* building = SceneObject::Create("Building");
    building->SetLayer("Cell");
    building->Add<Collider>();
    Select({}, false);
    Contexts& contexts = Contexts::sharedInstance();
    GameEntity& cell = *GridEntityExt::GetSelectedCellEntity(contexts);
    cell.AddResourceProducer({}, 0);

    struct Row {
        const char* what;
        UiViewBehaviour* opened;  // by the first tap, if not the map moves
        double goods;
        const char* second;
        int touches;
    };
    const Row rows[] = {
        {"its panel lies over it", ui->UpgradeView, 5, "tap 375 625", 2},
        {"it still does", ui->UpgradeView, 5, "tap 360 640\nwait 0.2\ntap 360 640", 3},
        {"the map has moved, and the goals have come back", nullptr, 5, "click 360 640", 2},
        {"there is nothing to collect any more", nullptr, 0, "tap 360 640", 2},
        {"nor behind a panel", ui->UpgradeView, 0, "tap 360 640", 1},
        {"he goes on", ui->UpgradeView, 5, "tap 420 640", 1},
        {"he takes his time", ui->UpgradeView, 5, "wait 0.35\ntap 360 640", 1},
        {"and the map has moved", nullptr, 0, "wait 0.35\ntap 360 640", 1},
        {"something else has opened", ui->DailyRewardView, 5, "tap 360 640", 1},
    };
    const auto touches = [&] {
        int count = 0;
        for (InputEntity* touch : contexts.input->GetGroup(InputMatcher::GridTouchInput)->GetEntities()) {
            count += touch->gridTouchInput().Gridpoint == HexCoord{};
            contexts.input->DestroyEntity(touch);
        }
        return count;
    };
    for (const Row& row : rows) {
        cell.ReplaceResourceTable({{ResourceType::Food, row.goods}});
        Play("tap 360 640");
        row.opened ? ui->ShowView(row.opened) : pivot->SetLocalPosition({9, 0, 0});
        goals->SetActive(!row.opened && row.goods > 0);
        RunFrame();
        Play(row.second);
        EXPECT_EQ(touches(), row.touches) << row.what;
        ui->HideCurrent();
        goals->SetActive(false);
        pivot->SetLocalPosition({});
        Wait(1);
    }
    ui->Object().Find("beside")->SetActive(true);
    cell.ReplaceResourceTable({{ResourceType::Food, 5}});
    Play("tap 360 640\ntap 360 625");
    EXPECT_EQ(touches(), 1) << "the button was there before";

    for (const bool slides : {false, true}) {
        goals->SetActive(true);
        const Subscription leaves = goals->Get<Button>()->Clicked().Subscribe(
            [&] { slides ? goals->SetLocalPosition({900, 0, 0}) : goals->SetActive(false); });
        Play("wait 0.5\ntap 360 640\ntap 360 640");
        EXPECT_EQ(touches(), 0) << "the first tap has only laid the cell bare";
    }
}

TEST(ViewModelToolsTests, ACellHasOneViewModelThatEndsWithIt) {
    Contexts contexts;
    ViewModelTools::CreateIndex(*contexts.viewModel);
    GameEntity* cell = contexts.game->CreateEntity();
    EXPECT_EQ(ViewModelTools::GetViewModel(*contexts.viewModel, *cell), nullptr);
    ViewModelEntity& viewModel = ViewModelTools::EnsureViewModel(*contexts.viewModel, *cell);
    EXPECT_EQ(&ViewModelTools::EnsureViewModel(*contexts.viewModel, *cell), &viewModel);
    EXPECT_EQ(ViewModelTools::GetViewModel(*contexts.viewModel, *cell), &viewModel);
    contexts.game->DestroyEntity(cell);
    EXPECT_EQ(contexts.viewModel->count(), 0);
}

}  // namespace
}  // namespace game
