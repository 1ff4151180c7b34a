#include "engine/ui/Picture.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/SheetPlace.h"
#include "engine/ui/Toggle.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/ContextsExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/DestroyBuilding.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/ClaimCommand.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/land/GlobalBuildListElement.h"
#include "game/screens/land/LandRemoval.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using namespace engine;

/// The panels of land over a kingdom that can pay for everything.
class LandPanels : public RealmFixture {
protected:
    LandPanels() : RealmFixture(1) {}

    void SetUp() override {
        RealmFixture::SetUp();
        Kingdom::Found(realm->contexts, 30);
        realm->Play(1);
        realm->FillTheStores();
        Template::Read("test.ui", "Test: Area + Canvas + AdjustCanvasToWideScreen + UiController\n  views: Area\n");
        ui = Template::Instantiate("Test")->Get<UiController>();
        Wait();
    }

    /// Lists are made anew once a second.
    void Wait() {
        RunFrame(1.1);
        realm->PlayFrames(4);
        RunFrame();
        RunFrame();
    }
    void Select(const GameEntity& cell) {
        realm->contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(cell));
        Wait();
    }
    GameEntity& Find(const auto& fits) {
        for (GameEntity* cell : realm->contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities())
            if (fits(*cell)) return *cell;
        throw std::runtime_error("there is no such cell");
    }
    GameEntity& Owned(BuildingType type) {
        return Find([type](const GameEntity& cell) {
            return cell.isPlayerOwned() && GridEntityExt::GetBuildingType(&cell) == type;
        });
    }

    /// In the east, with land behind it that is reached over it alone.
    GameEntity& AddWayAndLand(TerrainType terrain, BuildingType type, bool isOwned = true) {
        HexCoord edge = GridEntityExt::GetCastlePos(*realm->contexts.game);
        for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(*realm->contexts.game)->GetEntities()) {
            const HexCoord place = GridEntityExt::GetCellPosition(*cell);
            if (place.x > edge.x) edge = place;
        }
        const HexCoord way = edge + HexCoord::East, behind = way + HexCoord::East;
        realm->Shape(way, terrain);
        realm->Shape(behind, TerrainType::Grassland);
        realm->contexts.gameEvents->CreateEntity()->AddBuildEvent(type, way, 1, false);
        if (isOwned) realm->contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Farm, behind, 1, false);
        realm->PlayFrames(2);
        return realm->Cell(way);
    }

    SceneObject& Offers() { return *ui->GlobalBuildListView->Object().Find("body/content/list/content"); }
    void ChooseCategory(int index) {
        ui->GlobalBuildListView->Object().Find("body/content/categories")->Child(index)->Get<Toggle>()->SetOn(true);
        Wait();
    }
    /// The button of a row; none when it cannot be pressed.
    Button* Offered(int row) {
        SceneObject* object = Offers().Child(row);
        auto* build = object->IsActiveSelf() ? object->Find("side/build")->Get<Button>() : nullptr;
        return build && build->Object().IsActive() && build->IsInteractable() ? build : nullptr;
    }

    /// Builds what is chosen in the list.
    Button& BuildChosen() { return *Below(ui->GlobalBuildListView->Object(), "buildChosen")->Get<Button>(); }

    UiController* ui = nullptr;
};

TEST_F(LandPanels, WhatTheBuildListOffersIsBuiltAndPaidOnce) {
    GameEntity& cell = Owned(BuildingType::Settlement);
    Select(cell);
    ui->ShowGlobalBuildListView();
    int built = 0;
    for (int category = 0; category < 4; ++category) {
        ChooseCategory(category);
        for (int i = 0; i < Offers().ChildCount(); ++i) {
            if (!Offers().Child(i)->IsActiveSelf()) break;
            Offers().Child(i)->Get<Toggle>()->SetOn(true);
            RunFrame();
            EXPECT_TRUE(i == 0 || !Offers().Child(i - 1)->Get<Toggle>()->IsOn()) << "one at a time";
            Button* build = Offered(i);
            EXPECT_EQ(BuildChosen().IsInteractable(), build != nullptr);
            if (!build) continue;
            const BuildingType type = Offers().Child(i)->Get<GlobalBuildListElement>()->Type();
            EXPECT_FALSE(BuildingDesc::Description(type).empty()) << ToString(type);
            const ResourceList price = EconomyUtils::BuildCost(cell, type, 1, 1, realm->contexts).Copy();
            build->OnSubmit();
            build->OnSubmit();
            realm->PlayFrames(1);
            ASSERT_TRUE(cell.hasConstruction()) << ToString(type);
            EXPECT_EQ(cell.construction().Type, type);
            EXPECT_EQ(cell.construction().ResourcesNeeded.Sum(), price.Sum()) << ToString(type);
            cell.RemoveConstruction();
            ++built;
            Wait();
        }
    }
    EXPECT_GT(built, 3);
}

/// In a large kingdom the offers change in nearly every frame.
TEST_F(LandPanels, WhatHasBeenBuiltShowsItsPanelSoon) {
    GameEntity& cell = Owned(BuildingType::Settlement);
    Select(cell);
    cell.ReplaceBuilding(BuildingType::Farm);
    for (int i = 0; i < 40; ++i) {
        realm->contexts.viewModel->ReplaceGlobalBuildInfo({});
        RunFrame(1.0 / 60);
    }
    EXPECT_EQ(ui->CurrentView(), ui->UpgradeView.Get());

    GameEntity& gift = Find([](const GameEntity& land) {
        return !land.isPlayerOwned() && GridEntityExt::GetBuildingType(&land) == BuildingType::Farm;
    });
    gift.ReplaceLevel(1);
    Select(gift);
    gift.isPlayerOwned(true);
    for (int i = 0; i < 3; ++i) Wait();
    EXPECT_EQ(ui->CurrentView(), ui->UpgradeView.Get()) << "a village has built it";
}

TEST_F(LandPanels, NoPanelOpensForATileThatThePlayerHasLetGo) {
    Select(Owned(BuildingType::Farm));
    ui->HideCurrent();
    ui->ShowUpgradeView(0.5f);
    realm->contexts.input->RemoveSelectedGridCell();
    realm->PlayFrames(1);
    for (int i = 0; i < 2; ++i) Wait();
    EXPECT_EQ(ui->CurrentView(), nullptr);
}

TEST_F(LandPanels, NothingReplacesABridgeThatLandDependsOn) {
    Select(AddWayAndLand(TerrainType::Water, BuildingType::Bridge));
    ui->ShowGlobalBuildListView();
    ChooseCategory(0);
    for (int i = 0; i < Offers().ChildCount(); ++i) {
        Offers().Child(i)->Get<Toggle>()->SetOn(true);
        RunFrame();
        EXPECT_FALSE(BuildChosen().IsInteractable()) << i;
    }
    EXPECT_EQ(Below(ui->GlobalBuildListView->Object(), "status")->Get<Label>()->Text(),
              "This is the only way to the land beyond.");
}

TEST_F(LandPanels, WhoWantsToBuildIsShownFreeLand) {
    const auto chosen = [this] { return GridEntityExt::GetSelectedCellEntity(realm->contexts); };
    Select(Owned(BuildingType::Castle));
    ui->ShowPlaceToBuild();
    Wait();
    EXPECT_EQ(GridEntityExt::GetBuildingType(chosen()), BuildingType::Settlement);
    EXPECT_EQ(ui->CurrentView(), ui->EmptyLandView.Get());

    for (GameEntity* cell : GameContextExt::GetTotalLandGroup(*realm->contexts.game)->GetEntities())
        if (GridEntityExt::GetBuildingType(cell) == BuildingType::Settlement)
            cell->ReplaceBuilding(BuildingType::Foodgatherer);
    realm->contexts.input->RemoveSelectedGridCell();
    realm->contexts.viewModel->RemoveGlobalBuildInfo();
    Wait();
    ui->ShowPlaceToBuild();
    Wait();
    EXPECT_EQ(ui->CurrentView(), ui->GlobalBuildListView.Get());
    EXPECT_TRUE(Offers().Child(0)->IsActiveSelf()) << "he has not chosen a tile yet";
}

TEST_F(LandPanels, BuildingsAreOfferedOnceTheyAreUnlockedAndLookedAt) {
    constexpr BuildingType kHut = BuildingType::Foodgatherer;
    GameMetaStateContext& meta = *realm->contexts.gameMetaState;
    const auto find = [&] {
        for (int i = 0; i < Offers().ChildCount(); ++i)
            if (Offers().Child(i)->Get<GlobalBuildListElement>()->Type() == kHut) return i;
        throw std::runtime_error("the hut is not listed");
    };
    const auto open = [&] {
        Select(Owned(BuildingType::Settlement));
        ui->ShowGlobalBuildListView();
        Wait();
        return find();
    };
    meta.ReplaceContentNotYetSeenState({{kHut, true}});
    int row = open();
    EXPECT_FALSE(Offered(row));
    Offers().Child(row)->Get<GlobalBuildListElement>()->OnClick({});
    EXPECT_TRUE(Offered(row));

    meta.contentLockState().LockState[kHut] = ContentLock::Hinted;
    row = open();
    Offers().Child(row)->Get<Toggle>()->SetOn(true);
    Wait();
    EXPECT_FALSE(BuildChosen().IsInteractable());

    const auto isLocked = [&] { return Below(*Offers().Child(find()), "lock")->IsActiveSelf(); };
    EXPECT_TRUE(isLocked());
    meta.contentLockState().LockState[kHut] = ContentLock::Unlocked;
    realm->contexts.input->RemoveSelectedGridCell();
    Wait();
    ui->ShowGlobalBuildListView();
    Wait();
    EXPECT_FALSE(isLocked()) << "no free land is needed to know it";
}

TEST_F(LandPanels, WhoWantsMoreLandIsShownSomeThatHeCanClaim) {
    ui->ShowLandToClaim();
    Wait();
    EXPECT_EQ(ui->CurrentView(), ui->ReallyClaimLandView.Get());
    EXPECT_TRUE(Below(ui->CurrentView()->Object(), "ok")->Get<Button>()->IsInteractable());
}

TEST_F(LandPanels, OnlyAnAnswerReplacesABuilding) {
    const auto offered = [this](GameEntity& cell) -> Button* {
        Select(cell);
        ui->ShowGlobalBuildListView();
        ChooseCategory(0);
        for (int i = 0; i < Offers().ChildCount(); ++i)
            if (Button* build = Offered(i)) return build;
        return nullptr;
    };
    EXPECT_EQ(offered(Owned(BuildingType::Castle)), nullptr);

    GameEntity& cell = Owned(BuildingType::Foodgatherer);
    Button* build = offered(cell);
    ASSERT_TRUE(build);
    build->OnSubmit();
    realm->PlayFrames(2);
    ASSERT_EQ(ui->CurrentView(), ui->ReallyReplaceExistingBuildingView.Get());
    EXPECT_EQ(cell.building().Data, BuildingType::Foodgatherer);
    EXPECT_FALSE(cell.hasConstruction());
    Below(ui->CurrentView()->Object(), "no")->Get<Button>()->OnSubmit();
    EXPECT_FALSE(realm->contexts.input->hasSelectedGridCell()) << "or the next tap on it would open nothing";

    offered(cell)->OnSubmit();
    realm->PlayFrames(2);
    auto* yes = Below(ui->CurrentView()->Object(), "ok")->Get<Button>();
    yes->OnSubmit();
    realm->PlayFrames(1);
    EXPECT_EQ(cell.building().Data, BuildingType::Settlement);
    EXPECT_TRUE(cell.hasConstruction());
}

TEST_F(LandPanels, LandIsGivenBackWithTheLandBehindIt) {
    const auto& land = *GameContextExt::GetTotalLandGroup(*realm->contexts.game);
    const int before = land.count();
    const GameEntity& gate = AddWayAndLand(TerrainType::Grassland, BuildingType::Settlement);
    const GameEntity& behind = realm->Cell(GridEntityExt::GetCellPosition(gate) + HexCoord::East);
    ASSERT_EQ(land.count(), before + 2);

    Select(gate);
    ui->ShowDestroyBuildingView();
    Wait();
    auto* yes = Below(ui->DestroyBuildingView->Object(), "left")->Get<Button>();
    ASSERT_TRUE(yes->IsInteractable());
    yes->OnSubmit();
    yes->OnSubmit();
    for (int i = 0; i < 4; ++i) Wait();
    EXPECT_EQ(land.count(), before);
    EXPECT_FALSE(gate.isPlayerOwned() || behind.isPlayerOwned());
}

TEST_F(LandPanels, NoOrderReachesATileThatWasLost) {
    const auto& built = *realm->contexts.game->GetGroup(GameMatcher::Construction);
    for (const auto* view : {"EmptyLandView", "GlobalBuildListView", "DestroyBuildingView"}) {
        GameEntity& cell = Find([this](const GameEntity& land) {
            return GridEntityExt::GetBuildingType(&land) == BuildingType::Farm && CanGiveBack(realm->contexts, land);
        });
        LandRemoval::OrderDestruction(realm->contexts, cell, false);
        Select(cell);
        ASSERT_TRUE(ui->ShowByName(view));
        Wait();
        const int before = GameContextExt::GetTotalLandAmount(*realm->contexts.game);
        std::vector<Button*> buttons;
        ui->CurrentView()->Object().ForEachInChildren<Button>([&](Button& button) {
            if (button.IsInteractable() && button.Object().Name() != "close" && button.Object().Name() != "zoom")
                buttons.push_back(&button);
        });
        EXPECT_GT(buttons.size(), 0) << view;
        LandRemoval::OrderDestruction(realm->contexts, cell, false);
        realm->PlayFrames(2);
        EXPECT_EQ(ui->CurrentView(), ui->ReallyClaimLandView.Get()) << "the tile has another panel now";
        for (Button* button : buttons) button->OnSubmit();
        realm->PlayFrames(2);
        EXPECT_FALSE(cell.isPlayerOwned()) << view;
        EXPECT_EQ(built.count(), 0) << view;
        EXPECT_EQ(GameContextExt::GetTotalLandAmount(*realm->contexts.game), before - 1);
    }
}

TEST_F(LandPanels, TwoAnswersInOneFrameCountAsOne) {
    GameEntity& cell = Find([this](const GameEntity& land) {
        return GridEntityExt::GetBuildingType(&land) == BuildingType::Farm && CanGiveBack(realm->contexts, land);
    });
    const auto answerTwice = [this](UiViewBehaviour& view, std::string_view name) {
        ASSERT_EQ(ui->CurrentView(), &view);
        auto* yes = Below(view.Object(), name)->Get<Button>();
        yes->OnSubmit();
        yes->OnSubmit();
        realm->PlayFrames(2);
    };
    Select(cell);
    ui->ShowReallyReplaceExistingBuildingView(cell, BuildingType::Bakery);
    answerTwice(*ui->ReallyReplaceExistingBuildingView, "ok");
    ASSERT_TRUE(cell.isPlayerOwned() && cell.hasConstruction());
    EXPECT_EQ(cell.construction().Type, BuildingType::Bakery);

    cell.RemoveConstruction();
    cell.ReplaceBuilding(BuildingType::Farm);
    ui->ShowDestroyBuildingView();
    Wait();
    answerTwice(*ui->DestroyBuildingView, "left");
    EXPECT_TRUE(cell.isPlayerOwned());
    EXPECT_EQ(cell.building().Data, BuildingType::Settlement);
}

TEST_F(LandPanels, AVillageGoesForThePriceOfItsFreeTiles) {
    GameEntity& center = Owned(BuildingType::Farm);
    center.ReplaceBuilding(BuildingType::VillageCenter);
    const HexCoord place = GridEntityExt::GetCellPosition(center);
    GameEntity& free = Find([place](const GameEntity& land) {
        return land.isPlayerOwned() && GridEntityExt::GetBuildingType(&land) != BuildingType::Castle &&
               GridExt::DistanceToPoint(place, GridEntityExt::GetCellPosition(land)) == 1;
    });
    CellStateTools::AddCellStateFlags(free, CellStates::AffectedByVillage);
    Select(center);
    const double price = VillageTools::PriceToRepayVillage(realm->contexts, center)->Sum();
    ASSERT_GT(price, 0);
    ui->ShowDestroyBuildingView();
    Wait();
    const SceneObject& view = ui->DestroyBuildingView->Object();
    EXPECT_FALSE(Below(view, "right")->IsActive());
    Below(view, "left")->Get<Button>()->OnSubmit();
    realm->PlayFrames(1);
    EXPECT_EQ(center.building().Data, BuildingType::Settlement);
    ASSERT_TRUE(free.hasConstruction()) << "the tile is paid for like a building";
    EXPECT_EQ(free.construction().ResourcesNeeded.Sum(), price);
}

TEST_F(LandPanels, WildLandShowsWhatStandsThere) {
    for (const BuildingType type : {BuildingType::Farm, BuildingType::BanditSmall, BuildingType::UnlockShrine}) {
        GameEntity& cell = Find([](const GameEntity& land) { return GridEntityExt::IsUnlockable(land); });
        cell.ReplaceBuilding(type);
        ui->ShowReallyClaimLandView(cell);
        Wait();
        EXPECT_EQ(Below(ui->ReallyClaimLandView->Object(), "icon")->Get<Picture>()->Sprite(),
                  "Grassland_" + ToString(type));
    }
}

TEST_F(LandPanels, TheLandOfABeatenCampHasItsPriceAtOnce) {
    GameEntity& cell = Find([](const GameEntity& land) { return GridEntityExt::IsUnlockable(land); });
    Select(cell);
    const auto* price = Below(ui->ReallyClaimLandView->Object(), "messageText")->Get<Label>();
    const std::string before(price->Text());
    cell.ReplaceBuilding(BuildingType::BanditSmall);
    EconomyUtils::AddOrExtendConstruction(cell, {{ResourceType::Science, 1e3}}, BuildingType::Count, 0, false, false);
    Select(cell);
    cell.RemoveConstruction();
    cell.RemoveBuilding();
    RunFrame();
    EXPECT_TRUE(price->Object().IsActive());
    EXPECT_EQ(price->Text(), before);
}

TEST_F(LandPanels, ANeutralVillageSaysWhatItsLandWaitsFor) {
    ui->ShowReallyClaimLandView(
        Find([](const GameEntity& cell) { return GameRules::IsNeutralVillageCenter(&cell) && !cell.isHidden(); }));
    Wait();
    const SceneObject& sheet = ui->ReallyClaimLandView->Object();
    EXPECT_FALSE(Below(sheet, "ok")->Get<Button>()->IsInteractable());
    EXPECT_THAT(Below(sheet, "messageText")->Get<Label>()->Text(), testing::HasSubstr("Unlocked by village quest"));
}

TEST_F(LandPanels, ThePriceOfATileStaysWhileItIsBeingClaimed) {
    TechStateTools::UnlockTechImmediate(realm->contexts, "Tech.BridgeBuilding");
    GameEntity& way = AddWayAndLand(TerrainType::Water, BuildingType::Settlement, false);
    const GameEntity& behind = realm->Cell(GridEntityExt::GetCellPosition(way) + HexCoord::East);
    Select(behind);
    const auto* price = Below(ui->ReallyClaimLandView->Object(), "messageText")->Get<Label>();
    const std::string before(price->Text());
    EXPECT_THAT(before, testing::HasSubstr("Bridge: "));
    const auto after = [&](int frames) {
        realm->PlayFrames(frames);
        RunFrame(1.1);
        return std::string(price->Text());
    };
    realm->Order(GridEntityExt::GetCellPosition(way), BuildingType::FishermanHut);
    EXPECT_EQ(after(1), before) << "a hut is no bridge";
    way.RemoveConstruction();

    CreateClaimCommand(realm->contexts, &behind);
    EXPECT_EQ(after(1), before) << "the bridge is being built";
    EXPECT_THAT(before, testing::StartsWith(after(4)));
    realm->Castle().ReplaceResourceTable({});
    EXPECT_THAT(before, testing::StartsWith(after(60))) << "its price was put by";
    EXPECT_TRUE(behind.hasConstruction());
}

TEST_F(LandPanels, WhoHasPlentyMayClaimSeveralTiles) {
    realm->Play(3);
    const GameEntity& cell = Find([this](const GameEntity& land) {
        return GridEntityExt::IsUnlockable(land) && CanClaim(realm->contexts, land);
    });
    Select(cell);
    const SceneObject& sheet = ui->ReallyClaimLandView->Object();
    auto* several = Below(sheet, "several")->Get<Button>();
    ASSERT_TRUE(several->Object().IsActive());
    several->OnSubmit();
    EXPECT_TRUE(ViewModelContextExt::IsMultiClaimActive(*realm->contexts.viewModel));

    CreateClaimCommand(realm->contexts, &cell);  // as taps do now
    realm->Play(1);
    ASSERT_TRUE(cell.isPlayerOwned());
    Below(sheet, "stop")->Get<Button>()->OnSubmit();
    Wait();
    EXPECT_EQ(ui->CurrentView(), ui->EmptyLandView.Get());
}

TEST_F(LandPanels, AClaimedShrineIsSeenBeforeItsPopup) {
    for (GameEntity* cell : realm->contexts.game->GetGroup(GameMatcher::ClaimLandEffect)->GetEntities())
        ui->ShowClaimLandEffectPopupView(*cell);
    const SceneObject& popup = ui->ClaimLandEffectPopupView->Object();
    for (int i = 0; i < 85; ++i) RunFrame(1.0 / 60);
    EXPECT_EQ(popup.LocalScale().x, 0);
    for (int i = 0; i < 10; ++i) RunFrame(1.0 / 60);
    EXPECT_EQ(popup.LocalScale().x, 1);

    auto* ok = Below(popup, "ok")->Get<Button>();
    for (int left = realm->contexts.game->GetGroup(GameMatcher::ClaimLandEffect)->count(); left > 0; --left) {
        EXPECT_EQ(ui->CurrentView(), ui->ClaimLandEffectPopupView.Get());
        ok->OnSubmit();
    }
    EXPECT_EQ(ui->CurrentView(), nullptr);
}

TEST_F(LandPanels, NothingOfTheMainScreenLiesUnderTheSheetOfAWideWindow) {
    const SceneObject* screen = Template::Instantiate("MainScreen", &ui->Object());
    SceneObject *rail = screen->Find("rail"), *goals = screen->Find("top/goals"),
                *counters = screen->Find("top/counters");
    rail->Child(0)->Child(0)->SetActive(true);
    using Side = SheetPlace::Side;
    struct Case {
        Side side;
        int width, height;
        bool hasRail, hasGoals;
    };
    for (const auto& [side, width, height, hasRail, hasGoals] : {Case{Side::Right, 1600, 900, true, true},
                                                                 {Side::Right, 1024, 768, false, false},
                                                                 {Side::Left, 1280, 720, true, true},
                                                                 {Side::Center, 1024, 768, false, false},
                                                                 {Side::Center, 3840, 1080, true, true}}) {
        SCOPED_TRACE(std::to_string(width) + " " + std::to_string(static_cast<int>(side)));
        SheetPlace::SetSide(side);
        Window::Main().Resize(width, height);
        Select(Owned(BuildingType::Settlement));
        ui->ShowEmptyLandView();
        for (int i = 0; i < 30; ++i) RunFrame(1.0 / 60);
        EXPECT_EQ(rail->IsActive(), hasRail);
        EXPECT_EQ(goals->IsActive(), hasGoals);
        EXPECT_THAT(Misplaced(ui->CurrentView()->Object()), testing::ElementsAre());
        const PixelArea sheet(ui->CurrentView()->Transform());
        for (const SceneObject* part : {rail->Child(0), goals, counters}) {
            const PixelArea place(*part->Get<RectTransform>());
            EXPECT_TRUE(!part->IsActive() || place.right <= sheet.left + 1 || place.left >= sheet.right - 1)
                << part->Name();
        }
        ViewModelContext& models = *realm->contexts.viewModel;
        models.ReplaceGameUiMode(GameUiMode_Mode::TradeRouteSelect);
        RunFrame();
        EXPECT_FALSE(rail->IsActive() || goals->IsActive()) << "the player picks a tile";
        ui->HideCurrent();
    }
    SheetPlace::SetSide(Side::Right);
}

TEST_F(LandPanels, WideWindowsShowTheCountersBesideEachSheet) {
    const SceneObject* counters = Template::Instantiate("MainScreen", &ui->Object())->Find("top/counters");
    Select(Owned(BuildingType::Settlement));
    for (const auto& [width, height] : {std::pair(1280, 720), {1024, 768}}) {
        Window::Main().Resize(width, height);
        for (const auto* view : {"EmptyLandView", "GlobalBuildListView", "DestroyBuildingView"}) {
            ui->ShowByName(view);
            Wait();
            for (int i = 0; i < 30; ++i) RunFrame(1.0 / 60);
            const PixelArea sheet(ui->CurrentView()->Transform());
            for (int i = 0; i < counters->ChildCount(); ++i) {
                if (!counters->Child(i)->IsActive()) continue;
                EXPECT_LT(PixelArea(*counters->Child(i)->Get<RectTransform>()).right, sheet.left) << view << i;
            }
            EXPECT_THAT(Misplaced(*counters), testing::ElementsAre()) << view << width;
        }
    }
}

TEST_F(LandPanels, FitIntoAnyWindow) {
    const GameEntity& bare = Owned(BuildingType::Settlement);
    const GameEntity& wild = Find([](const GameEntity& cell) { return GridEntityExt::IsUnlockable(cell); });
    for (const auto& [width, height] : {std::pair(720, 1280), {1600, 900}, {480, 800}}) {
        Window::Main().Resize(width, height);
        const auto look = [&, size = std::to_string(width)] {
            Wait();
            for (int i = 0; i < 20; ++i) RunFrame(1.0 / 60);  // it rises
            EXPECT_THAT(Misplaced(ui->CurrentView()->Object()), testing::ElementsAre()) << size;
        };
        Select(bare);
        ui->ShowEmptyLandView();
        look();
        ui->ShowDestroyBuildingView();
        look();
        ui->ShowGlobalBuildListView();
        look();
        Select(wild);
        look();
    }
}

}  // namespace
}  // namespace game
