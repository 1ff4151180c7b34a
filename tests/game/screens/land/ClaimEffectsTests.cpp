/*
 * Claims tiles in a small realm and checks what follows besides the ownership: content unlocked,
 * popups queued, chests found. Claim gives an ordinary order and plays on, so the game's own rules
 * bring the effects about. A probe takes the place of the popup view and notes the cells it is
 * given. The realm serves as the shared contexts from SetUp to TearDown, so the interface and the
 * rules see the same state.
 */
#include "game/entities/GameEventsContext.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/stash/Chests.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

// Being a view, it can be shown by the UiController, and through QueuesCells it receives the
// cells. They stay in order of arrival and are never removed, so repeats can be counted.
class PopupProbe final : public UiViewBehaviour, public QueuesCells {
public:
    void Add(GameEntity& cell) override { cells.push_back(GridEntityExt::GetCellPosition(cell)); }
    std::vector<HexCoord> cells;
};
// Makes the name known to the layout text in SetUp, so it must match the one written there.
const engine::Registered<PopupProbe, UiViewBehaviour> kPopupProbe{"PopupProbe"};

/// What else happens when a tile becomes the player's.
class ClaimEffects : public engine::InterfaceFixture {
protected:
    static constexpr HexCoord kLand{1, 0}, kOther{0, 1};

    void SetUp() override {
        InterfaceFixture::SetUp();
        // The pointer has no owner behind it, so letting it go does not delete the contexts, which
        // belong to the realm.
        Contexts::SetSharedInstance({std::shared_ptr<void>(), &realm.contexts});
        popup = Build("Test: Area + UiController\n  ClaimLandEffectPopupView: Area + PopupProbe\n")
                    ->Find("ClaimLandEffectPopupView")
                    ->Get<PopupProbe>();
        // Full stores and plain grassland keep cost and terrain from standing in the way of the
        // settlements.
        realm.FillTheStores();
        for (const HexCoord place : {kLand, kOther}) realm.Shape(place, TerrainType::Grassland);
    }
    void TearDown() override {
        // The interface goes first, while the shared contexts are still set. They are then cleared
        // because the realm ends with the fixture.
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
    }

    // Returns what stands on the tile afterwards: a shrine stays, other tiles become a settlement.
    // The ownership check is an EXPECT because ASSERT cannot be used in a function that returns a
    // value.
    BuildingType Claim(HexCoord place) {
        realm.Order(place, BuildingType::Settlement);
        realm.Play(3);
        EXPECT_TRUE(realm.Cell(place).isPlayerOwned());
        return GridEntityExt::GetBuildingType(&realm.Cell(place));
    }
    size_t Chests() {
        return TransactionTools::GetCurrentCollectiblesState(*realm.contexts.gameMetaState, false).size();
    }

    Realm realm;
    // Declared after the realm, since it is initialised from it.
    GameMetaStateContext& meta = *realm.contexts.gameMetaState;
    engine::Handle<PopupProbe> popup;
};

TEST_F(ClaimEffects, AShrineRevealsWhatItHolds) {
    realm.Cell(kLand).AddBuilding(BuildingType::UnlockShrine);
    realm.Cell(kLand).AddClaimLandEffect({TerrainType::Swamp}, {BuildingType::Portal});
    EXPECT_EQ(Claim(kLand), BuildingType::UnlockShrine);
    EXPECT_TRUE(ContentUnlockTools::IsUnlocked(meta, BuildingType::Portal));
    EXPECT_TRUE(ContentUnlockTools::IsUnlocked(meta, TerrainType::Swamp));
    Claim(kLand);
    EXPECT_THAT(popup->cells, testing::ElementsAre(kLand)) << "it is the player's already";
    EXPECT_EQ(UiController::Instance()->CurrentView(), popup.Get());

    // Whoever has switched the popups off sees them all the same until the tutorial is over.
    AppStateContext& app = *realm.contexts.appState;
    if (!app.hasSystemSettings()) {
        AppStateEntity* settings = app.CreateEntity();
        settings->AddSystemSettings(settings->CreateSystemSettings());
    }
    app.systemSettings().HideShrinePopups = true;
    // Sends the event directly instead of claiming, so it can be repeated for the same tile.
    const auto raise = [this] {
        realm.contexts.gameEvents->CreateEntity()->AddClaimLandEffectEvent(&realm.Cell(kOther));
        realm.PlayFrames(1);
    };
    // With no quest completed the tutorial still runs, and the popup comes despite the setting.
    // Once NQ_END is there, the count stays at 2.
    meta.ReplaceQuestCompletedState({});
    raise();
    EXPECT_EQ(popup->cells.size(), 2u);
    meta.ReplaceQuestCompletedState({"NQ_END"});
    raise();
    EXPECT_EQ(popup->cells.size(), 2u);
}

TEST_F(ClaimEffects, AChestIsFoundOnceOnEachMap) {
    const auto hide = [this](HexCoord place, const char* tag) {
        realm.Cell(place).AddBuilding(BuildingType::Collectible);
        realm.Cell(place).AddQuestTag(tag);
    };
    // The chest gives way to the settlement and its tag is removed, while the find goes to the
    // stash.
    hide(kLand, "C2");
    EXPECT_EQ(Claim(kLand), BuildingType::Settlement);
    EXPECT_FALSE(realm.Cell(kLand).hasQuestTag());
    EXPECT_EQ(Chests(), 1u);

    // The other tile carries the same tag, and the tag decides: the tile is settled, but no second
    // chest is added.
    hide(kOther, "C2");
    EXPECT_EQ(Claim(kOther), BuildingType::Settlement);
    EXPECT_EQ(Chests(), 1u) << "it had been found before";
}

}  // namespace
}  // namespace game
