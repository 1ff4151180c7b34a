/*
 * Tests what becomes of time the player did not spend in the game: when a pause counts as a jump,
 * how an absence turns into goods, and how the result card presents them. Absences starts a whole
 * game on top of a save and lets time pass, either by moving the clock while no scene is loaded or
 * by one very long frame. The tests then read the result event and the card, whose goods are
 * credited on collecting. The layout and research tests need no absence and feed the card
 * directly.
 */
#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/ui/Template.h"
#include "game/app/GameController.h"
#include "game/content/Advancement.h"
#include "game/entities/ContextsExt.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/LocalDateTimeJumpChecker.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/stash/FlyingUiResourceController.h"
#include "game/screens/timeaway/IdleProgressCards.h"
#include "game/widgets/UiController.h"
#include "tests/game/saves/StoredGame.h"

namespace game {
namespace {

TEST(JumpTests, OnlyALongUnknownPauseIsAJump) {
    engine::Clock& clock = engine::Clock::Main();
    clock.DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'800'000'000));
    LocalDateTimeJumpChecker checker;
    clock.Advance(100);
    EXPECT_FALSE(checker.DidHaveTimeJump()) << "nothing is known before the first look";
    // Starts the measurement afresh, so the 100 seconds before do not count toward the first case.
    checker.Reset();
    // A pause of 9.0 seconds is tolerated and one of 9.5 is not. The last case pauses for 12 but
    // announces 12 as known, which leaves 0. It also shows that earlier pauses are not carried
    // over, because 9 + 9.5 would remain otherwise.
    for (const auto& [seconds, known, isJump] :
         {std::tuple{9.0, 0.0f, false}, {9.5, 0.0f, true}, {12.0, 12.0f, false}}) {
        clock.Advance(seconds);
        checker.IgnoreTimeJumpSeconds(known);
        EXPECT_EQ(checker.DidHaveTimeJump(), isJump) << seconds;
    }
}

/// The game as the player sees it, with a save of its own.
class Absences : public Saves {
protected:
    // Wanted is shared by the whole program, so it has to be set before Start builds the game and
    // is reset afterwards to leave later kingdoms unaffected.
    Absences() {
        Kingdom::Wanted().tiles = 0;  // behind the tutorial
        Start();
        Kingdom::Wanted() = {};
    }
    // Runs before the destructor of Saves, so the game is unloaded while the base part still
    // stands.
    ~Absences() override { engine::Scenes::UnloadAll(); }

    // Serves for the first start and for a restart after UnloadAll. Its 8 frames of 1/32 second
    // give the game a quarter of a second to come up.
    void Start() {
        game = engine::SceneObject::Create("Game");
        game->Add<GameController>();
        engine::Template::Instantiate("Interface", game.Get());
        Play(8);
    }
    static void Play(int frames) {
        for (int i = 0; i < frames; ++i) engine::RunFrame(1.0 / 32);
    }
    static Contexts& World() { return Contexts::sharedInstance(); }
    static double Wood() {
        ResourceList sum;
        EconomyUtils::GetTotalAvailableResources(*World().game, sum);
        ResourceTools::SummarizeVirtualInPlace(sum);
        return sum[ResourceType::Wood];
    }
    static bool IsCardShown() {
        const UiController& ui = *UiController::Instance();
        // Without the first test, having no view open would equal a result view that is unset, and
        // the card would count as shown.
        return ui.CurrentView() && ui.CurrentView() == ui.FastForwardResultView.Get();
    }
    static void Collect() {
        engine::Scenes::Find("okButton")->Get<engine::Button>()->OnSubmit();
        Play(3);
    }

    engine::Handle<engine::SceneObject> game;
};

TEST_F(Absences, APlayerWhoComesBackADayLaterCollectsTheGoodsOfADay) {
    Kingdom::Found(World(), 25);
    Play(64);
    ASSERT_TRUE(GameSaveSystem::Save(World(), GameSaveSystem::On::ThisThread));
    const int land = GameContextExt::GetTotalLandAmount(*World().game);
    engine::Scenes::UnloadAll();
    // The day passes while nothing is loaded, so the restarted game can learn of it only from the
    // save and the clock.
    engine::Clock::Main().Advance(86400);

    Start();
    EXPECT_EQ(GameContextExt::GetTotalLandAmount(*World().game), land);
    ASSERT_TRUE(IsCardShown());
    EXPECT_NEAR(World().gameEvents->fastforwardResultEvent().TimespanSeconds, 86400, 10);
    EXPECT_FALSE(GameSaveSystem::Save(World(), GameSaveSystem::On::ThisThread)) << "the goods are not the player's yet";
    // Read while the card is still open, because the goods are withheld until Collect.
    const double before = Wood();
    Collect();
    EXPECT_FALSE(IsCardShown());
    EXPECT_GT(Wood(), before);
    int icons = 0;
    // Adds 1 for an active picture and 0 for an inactive one, so 30 stands for three goods with
    // ten icons each.
    FlyingUiResourceController::Find()->Object().ForEachInChildren<engine::Picture>(
        [&icons](const engine::Picture& icon) { icons += icon.Object().IsActive(); });
    EXPECT_EQ(icons, 30) << "ten of each good fly to its counter";
    EXPECT_TRUE(GameSaveSystem::Save(World(), GameSaveSystem::On::ThisThread));
}

TEST_F(Absences, APauseIsCreditedOnceAndNeverWhileASaveIsWritten) {
    const auto clock = [] { return World().game->currentTime().Time; };
    Play(64);
    World().appState->ReplaceFreezeSimForSaving(1);
    const float before = clock();
    // One frame of 300 seconds stands for the absence. It falls into the freeze, so it must
    // neither move the clock nor get lost. After the release it comes back as a result of about
    // 300 seconds and not as 300 seconds on the game clock.
    engine::RunFrame(300);
    Play(8);
    EXPECT_EQ(clock(), before);
    World().appState->ReplaceFreezeSimForSaving(0);
    Play(8);
    EXPECT_LT(clock(), 1);
    ASSERT_TRUE(IsCardShown());
    EXPECT_NEAR(World().gameEvents->fastforwardResultEvent().TimespanSeconds, 300, 2);
    Collect();
    engine::RunFrame(30);
    Play(8);
    EXPECT_FALSE(IsCardShown()) << "a short absence is not worth a word";
    EXPECT_FALSE(World().gameEvents->hasFastforwardResultEvent());
}

TEST_F(Absences, CardsStandTwoARowAndTheStoresLast) {
    const ResourceList some{{ResourceType::Science, 5}};
    const OrderedMap<HexCoord, ResourceList> one{{{1, 0}, some}};
    const std::string none, stores = "Into Your Stores", research = "Research", academy = "Governor Training",
                            village = "Village Quests";
    // Each progress lists stores, research, academy and villages in this order, and the expected
    // titles run row by row from the left. One or two cards sit in the lower row, a lone one on
    // its right. With three, the other two go on top and the stores keep the lower right.
    const std::tuple<IdleProgress, std::vector<std::string>> cases[] = {
        {{some, {}, {}, {}}, {none, none, none, stores}},
        {{some, some, {}, {}}, {none, none, research, stores}},
        {{some, some, one, {}}, {research, academy, none, stores}},
        {{some, some, one, one}, {research, academy, village, stores}},
        {{{}, some, one, {}}, {none, none, research, academy}},
    };
    auto& view = *UiController::Instance()->FastForwardResultView;
    view.Object().SetActive(true);
    auto* const cards = view.Object().GetInChildren<FastForwardResultViewLayouter>();
    for (const auto& [progress, expected] : cases) {
        cards->SetData(progress, false);
        std::vector<std::string> seen;
        for (const int row : {0, 1}) {
            for (const int column : {0, 1}) {
                const engine::SceneObject& card = *cards->Object().Child(row)->Child(column);
                seen.push_back(card.IsActive() ? card.GetInChildren<engine::Label>()->Text() : none);
            }
        }
        EXPECT_EQ(seen, expected);
    }
}

TEST_F(Absences, AResearchShowsWhatIsPaidOfTheLevelThatIsNamed) {
    const std::string id = "Tech.University";
    TechStateTools::StartResearch(World(), id);
    const auto cost = [&id](int level) { return BalanceTools::GetResearchCost(id, level)[ResourceType::Science]; };
    const int level = TechStateTools::GetCurrentLevel(World(), id);
    // If the next level costs 100 and the one after it 300, half is 150, and a gain of 250 pays
    // the first in full and 150 of 300 on the second. With 1000 times the last cost, the display
    // stops at the last level, fully paid.
    const double next = cost(level + 1), half = cost(level + 2) / 2, last = cost(TechStateTools::GetMaxLevel(id));
    auto& view = *UiController::Instance()->FastForwardResultView;
    view.Object().SetActive(true);
    auto* const cards = view.Object().GetInChildren<FastForwardResultViewLayouter>();
    for (const auto& [gain, paid, price] : {std::tuple{next + half, half, 2 * half}, {1e3 * last, last, last}}) {
        cards->SetData({.research = {{ResourceType::Science, gain}}}, false);
        Play(200);
        EXPECT_THAT(engine::Scenes::Find("progressbarText")->Get<engine::Label>()->Text(),
                    testing::HasSubstr(NumberExt::ToIdleNumShort(paid) + " / " + NumberExt::ToIdleNumShort(price)));
    }
}

}  // namespace
}  // namespace game
