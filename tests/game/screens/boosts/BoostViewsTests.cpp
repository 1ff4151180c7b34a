/*
 * Checks the rows, cards and banners for boosts over a running game. Each test builds one small
 * template, changes the game through its contexts or by clicks, and reads labels and active
 * objects by their paths. Where just engine frames run, the game itself stands still, which shows
 * what the interface does by its own means.
 */
#include "game/rules/frame/GameClock.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/quests/TutorialHighlightController.h"
#include "tests/game/screens/RealmViews.h"

namespace game {
namespace {

using engine::Button;
using engine::SceneObject;
using testing::HasSubstr;

using BoostViews = RealmViews;

TEST_F(BoostViews, AnEdictAsksRunsAndBlocksOthers) {
    realm->Castle().ReplaceLevel(8);
    // The land is shaped before the event asks for a farm on it, and the three frames below let
    // the game build it.
    realm->Shape({1, 0}, TerrainType::Grassland);
    contexts->gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Farm, {1, 0}, 5, true);
    SceneObject* const row = Build("Test: Edict(ProductionBoostMid1)\n");
    PlayFrames(3);
    EXPECT_FALSE(row->IsActive()) << "nothing is selected";
    contexts->input->ReplaceSelectedGridCell({1, 0});
    PlayFrames(1);
    ASSERT_TRUE(row->IsActive());
    EXPECT_EQ(TextOf(row, "activate/Column/header"), "Production x2");
    // The first click merely asks for confirmation; the second one starts the edict.
    Click(row->Find("activate"));
    EXPECT_TRUE(row->Find("activate/confirm")->IsActive());
    EXPECT_FALSE(row->Find("activate/Column/active")->IsActive());
    Click(row->Find("activate"));
    EXPECT_TRUE(row->Find("activate/Column/active")->IsActive());
    EXPECT_EQ(TextOf(row, "activate/Column/active/text"), "01h 59m");
    contexts->input->ReplaceSelectedGridCell({0, 0});
    PlayFrames(1);
    EXPECT_FALSE(row->IsActive());
}

TEST_F(BoostViews, AFilmBoostTellsWhatAnotherBrings) {
    SceneObject* const card = Build("Test: AdBoost(AdCartSpeedBoost1, cart, Name, Hint)\n");
    PlayFrames(2);
    EXPECT_EQ(TextOf(card, "activate/label"), "+4:00h");
    EXPECT_TRUE(card->Find("Row/Column/resting")->IsActive());
    // Three clicks use up what can be added: the label falls from +4:00h to +0:00h and the button
    // goes dead.
    for (int i = 0; i < 3; ++i) Click(card->Find("activate"));
    EXPECT_EQ(TextOf(card, "activate/label"), "+0:00h");
    EXPECT_FALSE(card->Find("activate")->Get<Button>()->IsInteractable());
    // 200 seconds are 3 minutes and 20 seconds, of which the label shows whole minutes: +0:03h.
    // The frames after it give the label time to refresh.
    realm->Play(200, 100);
    for (int i = 0; i < 70; ++i) engine::RunFrame();
    EXPECT_EQ(TextOf(card, "activate/label"), "+0:03h") << "the time alone changes it";
    EXPECT_TRUE(card->Find("activate")->Get<Button>()->IsInteractable());
}

TEST_F(BoostViews, TheBannerLeavesWhenTheHandPointsAtSomething) {
    auto* hand = engine::Template::Instantiate<TutorialHighlightController>("Tutorial");
    const SceneObject* banner = Build("Test: CellBoostActivatedPopupView\n")->Find("banner");
    // Counts interface frames alone, without a step of the game.
    const auto isThereAfter = [&](int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame();
        return banner->IsActive();
    };
    contexts->gameEvents->CreateEntity()->AddBoostLevelChangedEvent(&realm->Castle(), 2);
    EXPECT_TRUE(isThereAfter(120));
    // The banner was still there after 120 frames; once the hand points at a button it has 20 more
    // to leave.
    hand->HighlightUi("BTN_BUILDMENU", true, false);
    EXPECT_FALSE(isThereAfter(20));
}

}  // namespace
}  // namespace game
