/*
 * Drives the shop page, the free tool chest and the daily reward calendar through built templates
 * and checks what ends up in the game's meta state. A test builds a page, puts gems into the
 * state, taps through Offer or Click, and reads the outcome back from labels, buttons and
 * transaction totals. Frames join state and views: after gems are given or a card is opened, a few
 * have to run before the buttons are read. Purchases stay unconfirmed until a checkpoint covering
 * them is applied, which one test does by hand.
 */
#include "engine/ui/Toggle.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/screens/stash/InventoryItemView.h"
#include "game/uplink/BackendChoice.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiController.h"
#include "tests/game/screens/RealmViews.h"

namespace game {
namespace {

using engine::SceneObject;
using testing::HasSubstr;

class ShopViews : public RealmViews {
protected:
    // The base set-up runs first because contexts is read right after it. The initial checkpoint
    // has to exist as well, since the purchase test builds its answer from the latest one.
    void SetUp() override {
        RealmViews::SetUp();
        meta = contexts->gameMetaState.get();
        TransactionTools::EnsureInitialCheckpoint(*meta);
    }
    void GiveGems(int count) {
        TransactionTools::GiveGemsTest(*meta, count);
        PlayFrames(2);
    }
    /// Opens the card of a product by a tap and answers its button.
    SceneObject* Offer(SceneObject* page, std::string_view product) {
        // The product must be on the page: without a match this stays null and there is nothing to
        // submit. With several matches the last one wins.
        SceneObject* card = nullptr;
        page->ForEachInChildren<InventoryItemView>([&](InventoryItemView& item) {
            if (item.ProductId() == product) card = &item.Object();
        });
        // OnSubmit flips the toggle, so a second Offer of the same product would close its card
        // again.
        card->Get<engine::Toggle>()->OnSubmit();
        PlayFrames(2);
        return Below(*card->Find("OpenItem"), "action");
    }
    static bool Works(SceneObject* button) { return button->Get<engine::Button>()->IsInteractable(); }
    int Owned(const char* product) {
        // One bought item leaves two entities with the product id, so 4 entities / 2 = 2 owned.
        // The doubled free chest leaves three, which is why its test counts the entities directly.
        return static_cast<int>(meta->GetEntitiesWithTxProductId(product).size()) / 2;  // each with its purchase
    }

    GameMetaStateContext* meta = nullptr;
};

TEST_F(ShopViews, ShowNameAndButtonOfAChestTogetherAlsoInALowWindow) {
    for (const int height : {460, 1000}) {
        SceneObject* const page =
            Build("Test: Area w=664 h=" + std::to_string(height) + "\n  list: ShopPage fill\n")->Find("list");
        const SceneObject* const button = Offer(page, "Lc.Green.1");
        for (int i = 0; i < 30; ++i) engine::RunFrame(1.0 / 60);
        const auto& list = *page->Get<engine::ScrollView>();
        const SceneObject* const odds = Below(*button->Parent(), "odds");
        EXPECT_TRUE(ScrollViewExt::IsChildFullyVisible(
            list, *Below(*button->Parent()->Parent(), "name")->Get<engine::RectTransform>()));
        EXPECT_TRUE(ScrollViewExt::IsChildFullyVisible(list, *button->Get<engine::RectTransform>()));
        // Checks both directions at once: at 460 the button must precede the odds, at 1000 it must
        // follow them.
        EXPECT_EQ(button->SiblingIndex() < odds->SiblingIndex(), height == 460) << "the odds come first where they fit";
    }
}

TEST_F(ShopViews, OpenAtTheirTopEachTime) {
    SceneObject* const page = Build("Test: Area w=664 h=460\n  list: ShopPage fill\n")->Find("list");
    PlayFrames(20);
    auto& list = *page->Get<engine::ScrollView>();
    // Position 0 is the bottom and 1 the top, so the page is left scrolled down before it is
    // hidden and shown again.
    list.SetVerticalPosition(0);
    page->SetActive(false);
    page->SetActive(true);
    PlayFrames(20);
    EXPECT_EQ(list.VerticalPosition(), 1);
}

TEST_F(ShopViews, SellWhatTheGemsPayForAndOneChestAtATime) {
    SceneObject* const page = Build("Test: ShopPage\n");
    // The chest costs 40: 79 - 40 leaves 39, one short of a second chest, and the single gem given
    // further down makes it 40 again.
    GiveGems(79);
    SceneObject* const chest = Offer(page, "Lc.Green.1");
    EXPECT_THAT(TextOf(chest, "label"), HasSubstr("Buy"));
    Click(chest);
    EXPECT_EQ(Owned("Lc.Green.1"), 1);
    EXPECT_EQ(TransactionTools::GetGemTotal(*meta), 39);
    EXPECT_FALSE(Works(chest)) << "a gem is missing";
    GiveGems(1);
    EXPECT_TRUE(Works(chest));
    EXPECT_TRUE(Below(*page, "busy")->IsActive()) << "nobody has confirmed it";
    EXPECT_TRUE(Below(*Below(*page, "tools"), "busy")->IsActive()) << "tool chests wait as well";
    // With 40 gems the button is interactable, yet this click adds nothing while the first
    // purchase awaits its confirmation.
    Click(chest);
    EXPECT_EQ(Owned("Lc.Green.1"), 1);

    SceneObject* const notice = Below(*Below(*page, "notice"), "text");
    BackendChoice::SetBuiltIn([](const BackendRequest&) { return BackendReply{}; });
    // The empty replies confirm nothing. The first pass runs 38 * 0.25 = 9.5 seconds without a
    // notice and the second adds 4 * 0.25 = 1 second, so the notice must appear between 9.5 and
    // 10.5 seconds of waiting.
    for (const bool isLong : {false, true}) {
        EXPECT_FALSE(notice->IsActive());
        for (int i = 0; i < (isLong ? 4 : 38); ++i) engine::RunFrame(0.25);
        EXPECT_EQ(notice->IsActive(), isLong);
    }
    EXPECT_TRUE(contexts->gameEvents->isManualSaveRequestEvent()) << "the answer got lost, another one is due";
    // Takes the empty replies out again, because the setting does not belong to the fixture and
    // would outlive this test.
    BackendChoice::SetBuiltIn({});

    TxCp answer = TransactionTools::GetLatestCheckpoint(*meta)->txCp();
    answer.CpId = 2;
    answer.PuL.resize(6);
    // The start must be derived before TxEndId is overwritten on the next line. If the last
    // checkpoint ended at 3 and the last transaction is 5, the answer covers 4 to 5 and NextTx
    // becomes 6.
    answer.TxStartId = answer.TxEndId + 1;
    answer.TxEndId = TransactionTools::GetLastTxId(*meta);
    answer.NextTx = answer.TxEndId + 1;
    answer.NextItem = TransactionTools::GetNextItemId(*meta);
    TransactionTools::ApplyCheckpoint(*meta, answer);
    PlayFrames(2);
    EXPECT_FALSE(Below(*page, "busy")->IsActive());
    EXPECT_TRUE(Works(chest)) << "the gems are still there";
}

TEST_F(ShopViews, ADoubleTapBuysOne) {
    SceneObject* const page = Build("Test: Area w=664 h=1000\n  list: ShopPage fill\n")->Find("list");
    GiveGems(100);
    Offer(page, "Tb.Prd.All.1");
    // The second tap comes about 0.1 seconds after the first and is swallowed; the one further
    // down, about 0.2 seconds after the first, buys again.
    Play("wait 0.5\ntap action\nwait 0.1\ntap action");
    EXPECT_EQ(Owned("Tb.Prd.All.1"), 1);
    Play("wait 0.1\ntap action");
    EXPECT_EQ(Owned("Tb.Prd.All.1"), 2);
}

TEST_F(ShopViews, TheFreeToolChestRestsAndCanBeDoubled) {
    SceneObject* const page = Build("Test: ShopPage\n");
    SceneObject* const second = Below(*page, "bought")->Parent();
    EXPECT_FALSE(Works(second->Find("buy")));
    GiveGems(250);
    Click(second->Find("buy"));
    EXPECT_FALSE(second->Find("bought")->IsActive()) << "it asks first";
    EXPECT_THAT(TextOf(second, "buy/confirm/question"), HasSubstr("250"));
    // The same button that raised the question spends the gems on its second press.
    Click(second->Find("buy"));
    EXPECT_TRUE(second->Find("bought")->IsActive());
    EXPECT_FALSE(second->Find("buy")->IsActive());

    SceneObject* const chest = Offer(page, "Lc.Govtools.Free.1");
    EXPECT_EQ(TextOf(chest, "label"), "Get For Free");
    Click(chest);
    EXPECT_EQ(meta->GetEntitiesWithTxProductId("Lc.Govtools.Free.1").size(), 3u) << "two, and the purchase";
    EXPECT_THAT(TextOf(chest, "label"), HasSubstr("22h"));
    EXPECT_FALSE(Works(chest));
}

TEST_F(ShopViews, TheFirstDailyRewardShowsWhilePeoplePlay) {
    constexpr int64_t kDay = 24 * 3600;
    engine::DateTimeOffset now = engine::DateTimeOffset::FromUnixSeconds(1'767'225'600);
    // The first lambda holds now by reference, so moving now forward moves the calculator's time
    // as well.
    IdleTimeCalculator calculator{[&] { return now; }, [] { return 1.0; }};
    calculator.SetNewTimeFromTrustedSource(now);
    contexts->appState->ReplaceNtpTimeHandler(&calculator);
    meta->ReplaceQuestCompletedState({"NQ_END"});
    meta->ReplaceSaveGameInfo(now, 1, "", false, false, "", {}, {}, {}, 0, false, {});
    SceneObject* const interface = engine::Template::Instantiate("Interface");
    auto& ui = *interface->Get<UiController>();
    SceneObject* const button = Below(*interface, "gifts");
    // Asking runs 40 frames first, which gives the interface time to open the calendar by itself.
    // The null test keeps a missing current view from equalling an unset DailyRewardView.
    const auto isCalendarOpen = [&] {
        PlayFrames(40);
        return ui.CurrentView() && ui.CurrentView() == ui.DailyRewardView;
    };
    EXPECT_FALSE(isCalendarOpen());
    now = now + engine::TimeSpan::FromSeconds(kDay);
    calculator.SetNewTimeFromTrustedSource(now);
    ui.ShowStash();
    EXPECT_FALSE(isCalendarOpen()) << "another view is open";
    ui.HideCurrent();
    EXPECT_TRUE(isCalendarOpen());
    EXPECT_FALSE(button->IsActive());
    ui.HideCurrent();
    EXPECT_FALSE(isCalendarOpen()) << "once is enough";

    // Opened by hand, since the calendar does not come up by itself a second time. Collecting pays
    // 40 gems, closes the view and brings the gifts button back; the next showing has nothing left
    // to collect and offers to close.
    ui.ShowDailyRewardView();
    SceneObject* const calendar = &ui.DailyRewardView->Object();
    EXPECT_EQ(TextOf(Below(*calendar, "collect"), "label"), "Collect");
    Click(Below(*calendar, "collect"));
    EXPECT_EQ(TransactionTools::GetGemTotal(*meta), 40);
    EXPECT_FALSE(ui.CurrentView());
    EXPECT_TRUE(button->IsActive());
    ui.ShowDailyRewardView();
    EXPECT_TRUE(Below(*Below(*calendar, "day1"), "collected")->IsActive());
    EXPECT_EQ(TextOf(Below(*calendar, "collect"), "label"), "Close");
}

}  // namespace
}  // namespace game
