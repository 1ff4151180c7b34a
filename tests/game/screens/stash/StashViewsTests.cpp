/*
 * Checks the views of the player's items: the stash page, the chest animation, the new-item badge
 * and the gem counter. Items are created straight in the meta state, and the views pick them up in
 * the frames that follow. Cards and Card read the page back, one as a list of stack texts and the
 * other as a single object. OpenCard taps a card and returns its opened part, whose action button
 * uses up an item.
 */
#include "engine/ui/Toggle.h"
#include "game/content/TimedBoosts.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/screens/stash/OpenChestAnimationView.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/screens/RealmViews.h"

namespace game {
namespace {

using engine::SceneObject;
using engine::Toggle;
using testing::ElementsAre;
using testing::HasSubstr;

class StashViews : public RealmViews {
protected:
    void SetUp() override {
        RealmViews::SetUp();
        meta = contexts->gameMetaState.get();
    }
    void Give(const char* product, int count = 1) {
        for (int i = 0; i < count; ++i) TransactionTools::CreateItem(*meta, product);
    }
    SceneObject* OpenStash() {
        SceneObject* const page = Build("Test: StashPage\n");
        PlayFrames(3);
        return page;
    }
    /// "2x Booster T1" for each card; empty places only count.
    std::vector<std::string> Cards(SceneObject* page, int* emptyPlaces = nullptr) {
        std::vector<std::string> cards;
        page->ForEachInChildren<InventoryItemView>([&](InventoryItemView& item) {
            if (item.ProductId().empty()) {
                if (emptyPlaces) ++*emptyPlaces;
                return;
            }
            cards.push_back(std::to_string(item.GetStackSize()) + "x " + TextOf(&item.Object(), "card/strip/name"));
        });
        return cards;
    }
    SceneObject* Card(SceneObject* page, std::string_view product) {
        SceneObject* found = nullptr;
        // The trailing true lets the search reach inactive cards too. Opening one card can
        // deactivate another, and a test asks for the state of such a card.
        page->ForEachInChildren<InventoryItemView>(
            [&](InventoryItemView& item) {
                if (item.ProductId() == product) found = &item.Object();
            },
            true);
        return found;
    }
    /// Opens it by a tap and answers the open card.
    SceneObject* OpenCard(SceneObject* page, std::string_view product) {
        // The toggle flips on each call, so calling this for a card that is already open closes
        // it. The product must have a card, otherwise there is no toggle to submit.
        SceneObject* const card = Card(page, product);
        card->Get<Toggle>()->OnSubmit();
        PlayFrames(2);
        return card->Find("OpenItem");
    }

    GameMetaStateContext* meta = nullptr;
};

TEST_F(StashViews, ShowStacksInTheirOrderAndKeepTheOpenCardOpen) {
    // Eight items are given out of order to show that the page sorts by kind and not by creation.
    // Misc.2ndGovToolDrop gets no card but still counts as seen, so LastItemSeen is 8 while the
    // six cards stand for seven items.
    Give("Cof.Food.1");
    Give("Tb.Prd.All.1", 2);
    TransactionTools::CreateChest(*meta, "Lc.Blue.2", 1);
    // Without this component the second chest forms a stack of its own under another name,
    // although the product is the same.
    TransactionTools::CreateChest(*meta, "Lc.Blue.2", 2).RemoveTxBVer();  // from before tools for governors
    Give("Misc.2ndGovToolDrop");
    Give("Pu.Prd.Food.1");
    Give("Remove.v1.1.F.2");
    SceneObject* const page = OpenStash();
    int emptyPlaces = 0;
    EXPECT_THAT(Cards(page, &emptyPlaces), ElementsAre("1x Royal Chest T2", "1x Old Royal Chest T2", "1x Upgrade T1",
                                                       "1x Hammer", "2x Booster T1", "1x Coffer T1"));
    // Six cards and 18 empty places make 24 places in all.
    EXPECT_EQ(emptyPlaces, 18);
    EXPECT_EQ(meta->shopState().LastItemSeen, 8);

    SceneObject* open = OpenCard(page, "Tb.Prd.All.1");
    EXPECT_EQ(Below(*open, "description")->Get<engine::Label>()->Text(), "Boost all production x2 for 60m");
    EXPECT_FALSE(Card(page, "Cof.Food.1")->IsActive()) << "it makes way";
    // The new chest sorts in ahead of the booster and shifts it, so the open state has to follow
    // the product and not the position.
    Give("Lc.Purple.3");
    PlayFrames(2);
    EXPECT_TRUE(Card(page, "Tb.Prd.All.1")->Find("OpenItem")->IsActive()) << "at its new place";
    EXPECT_TRUE(Card(page, "Lc.Purple.3")->Find("card")->IsActive());
}

TEST_F(StashViews, ABoosterRunsOnWhenItWasTheLast) {
    Give("Tb.Prd.All.1", 2);
    SceneObject* const page = OpenStash();
    SceneObject* const open = OpenCard(page, "Tb.Prd.All.1");
    Click(Below(*open, "action"));
    PlayFrames(2);
    EXPECT_THAT(Cards(page), ElementsAre("1x Booster T1"));
    EXPECT_EQ(TextOf(Below(*open, "action"), "label"), "Activate");
    EXPECT_TRUE(Below(*open, "timer")->IsActive());
    // Uses the last booster. Its card stays with a stack of 0 because the effect still runs, and
    // the button merely shows that and takes no more presses.
    Click(Below(*open, "action"));
    PlayFrames(2);
    EXPECT_THAT(Cards(page), ElementsAre("0x Booster T1"));
    EXPECT_EQ(TextOf(Below(*open, "action"), "label"), "Active");
    EXPECT_FALSE(Below(*open, "action")->Get<engine::Button>()->IsInteractable());
}

TEST_F(StashViews, ACofferPaysOnceAlsoWhenItsCardGoes) {
    Give("Cof.Food.1", 3);
    // With these lists empty nothing is produced, and a coffer cannot be used then.
    contexts->resourceCollectors->ReplaceTotalTransportByType({}, {}, {}, {}, {}, {}, {}, {}, {});
    SceneObject* const page = OpenStash();
    SceneObject* open = OpenCard(page, "Cof.Food.1");
    EXPECT_THAT(Below(*open, "description")->Get<engine::Label>()->Text(), HasSubstr("not producing"));
    EXPECT_FALSE(Below(*open, "action")->Get<engine::Button>()->IsInteractable());

    // The card was opened while nothing was produced, so it is closed and opened again to take up
    // the 2 food that now come in.
    contexts->resourceCollectors->totalTransportByType().NetProduction = {{ResourceType::Food, 2}};
    const auto left = [&] { return Card(page, "Cof.Food.1")->Get<InventoryItemView>()->GetStackSize(); };
    OpenCard(page, "Cof.Food.1");  // closes it
    open = OpenCard(page, "Cof.Food.1");
    Click(Below(*open, "action"));
    EXPECT_EQ(left(), 3) << "it pays when the goods have arrived";
    PlayFrames(70);
    EXPECT_EQ(left(), 2);
    Click(Below(*open, "action"));
    // Hides the page while the payment is still under way. Going from 2 to exactly 1 shows that
    // the payment is neither dropped nor made twice.
    page->SetActive(false);
    page->SetActive(true);
    PlayFrames(70);
    EXPECT_EQ(left(), 1);
}

TEST_F(StashViews, AChestShowsItsItemsPageByPage) {
    SceneObject* const screen = Build("Test: OpenChestAnimation\n");
    auto& view = *screen->Get<OpenChestAnimationView>();
    const GameMetaStateEntity& chest = TransactionTools::CreateChest(*meta, "Lc.Blue.2", 1);
    std::vector<GameMetaStateEntity*> items;
    // Twelve items of ten kinds: the three equal boosters share slot 0 and the chest lands in slot
    // 6. Nine kinds fill the first page, so the tenth, Cof.Food.2, comes first on the second page.
    for (const char* product :
         {"Tb.Prd.All.1", "Tb.Prd.All.1", "Tb.Prd.All.1", "Tb.Trn.All.1", "Cof.Food.1", "Cof.Mat.1", "Cof.Sci.1",
          "Pu.Prd.Food.1", "Lc.Blue.2", "Tb.Prd.All.2", "Tb.Trn.All.2", "Cof.Food.2"}) {
        // The list holds addresses, so it counts on entities staying in place while more are
        // created.
        items.push_back(&TransactionTools::CreateItem(*meta, product));
    }
    SceneObject *const foot = Below(*screen, "foot"), *const slots = Below(*screen, "slots");
    // Runs frames until the foot appears and returns how many that took; the cap of 1000 ends the
    // loop if it never does. In a hurry it taps on frame 0 and on every fifth frame after that.
    // The 70 frames that follow are not counted.
    const auto playUntilOk = [&](bool isInAHurry) {
        int frames = 0;
        for (; !foot->IsActive() && frames < 1000; ++frames) {
            if (isInAHurry && frames % 5 == 0) Below(*screen, "tapcatcher")->Get<engine::Button>()->OnSubmit();
            engine::RunFrame();
        }
        for (int i = 0; i < 70; ++i) engine::RunFrame();
        return frames;
    };
    const auto ok = [&] { Below(*screen, "ok")->Get<engine::Button>()->OnSubmit(); };

    view.ShowChestAnimation({}, chest, items);
    // Left alone, the first page takes more than 360 frames; with taps the second has to be done
    // in fewer than 60.
    EXPECT_GT(playUntilOk(false), 60 * 6);
    EXPECT_EQ(slots->Child(0)->ChildCount(), 3) << "identical items share a slot";
    EXPECT_EQ(TextOf(slots->Child(0)->Child(2), "card/count/number"), "3x");
    EXPECT_FALSE(slots->Child(7)->Child(0)->Find("card/frame")->IsActive());
    EXPECT_TRUE(slots->Child(6)->Child(0)->Find("card/frame")->IsActive()) << "a chest is rare";
    ok();
    EXPECT_LT(playUntilOk(true), 60);
    EXPECT_EQ(TextOf(slots->Child(0)->Child(0), "card/strip/name"), "Coffer T2") << "the second page";
    EXPECT_TRUE(view.IsOpen());
    // The first ok turned the page and left the view open; on the last page the same button closes
    // it.
    ok();
    EXPECT_FALSE(view.IsOpen());
}

TEST_F(StashViews, AnOpenChestFitsIntoAnyWindow) {
    engine::Template::Read("test.ui", "Test: Area + Canvas + AdjustCanvasToWideScreen\n  OpenChestAnimation\n");
    SceneObject* const screen = engine::Template::Instantiate("Test");
    // ShowChestAnimation is not called here, so these parts are switched on by hand before they
    // are measured.
    for (const char* part : {"background", "foot"}) Below(*screen, part)->SetActive(true);
    for (const auto& [width, height] : {std::pair{720, 1280}, {480, 800}, {960, 1010}, {1024, 768}, {1920, 500}}) {
        engine::Window::Main().Resize(width, height);
        PlayFrames(3);
        const engine::PixelArea window(static_cast<float>(width), static_cast<float>(height));
        std::vector<engine::PixelArea> places;
        const SceneObject& slots = *Below(*screen, "slots");
        // The first and the last slot stand in for the ones between them.
        for (const SceneObject* part : {Below(*screen, "title"), Below(*screen, "chest"), Below(*screen, "ok"),
                                        slots.Child(0), slots.Child(slots.ChildCount() - 1)})
            places.emplace_back(*part->Get<engine::RectTransform>());
        for (size_t i = 0; i < places.size(); ++i) {
            const engine::PixelArea& a = places[i];
            EXPECT_TRUE(window.Holds(a)) << i << " at " << width;
            for (size_t j = 0; j < i; ++j) {
                const engine::PixelArea& b = places[j];
                // Two areas are apart when one lies wholly beside, above or below the other.
                // Shared edges count as apart: a.left at 100 against b.right at 100 passes. Since
                // j stays below i, each pair is tested once.
                EXPECT_TRUE(a.left >= b.right || b.left >= a.right || a.bottom >= b.top || b.bottom >= a.top)
                    << i << " over " << j << " at " << width;
            }
        }
    }
}

TEST_F(StashViews, WhatNothingKnowsTakesAPlaceAtTheEnd) {
    Give("Xyz");
    Give("Tb.Prd.Gone.1");
    Give("Cof.Food.1");
    SceneObject* const page = OpenStash();
    // Cards skips entries with an empty product, and neither unknown id shows up by name, so the
    // coffer stands alone although it was given last.
    EXPECT_THAT(Cards(page), ElementsAre("1x Coffer T1"));
    EXPECT_THAT(errors, testing::Contains(HasSubstr("Xyz")));
    errors.clear();
}

TEST_F(StashViews, ABadgeTellsOfNewItemsUntilTheyWereSeen) {
    SceneObject* const sign = Build("Test: NewItemBadge\n");
    // Plays ten frames first so that the badge can catch up. An inactive badge reads as an empty
    // text, whatever its label still says.
    const auto news = [&] {
        PlayFrames(10);
        return sign->Find("badge")->IsActive() ? TextOf(sign, "badge/label") : "";
    };
    EXPECT_EQ(news(), "");
    Give("Tb.Prd.All.1", 2);
    Give("Misc.2ndGovToolDrop");  // no page shows it
    EXPECT_EQ(news(), "2");
    // Opening the stash marks the items as seen. The page is destroyed so that it cannot mark the
    // next booster too, and the badge then counts 1 instead of all three boosters.
    OpenStash()->Destroy();
    EXPECT_EQ(news(), "");
    Give("Tb.Prd.All.1");
    EXPECT_EQ(news(), "1");
}

TEST_F(StashViews, GemsFallAtOnceAndCountUp) {
    GameMetaStateEntity& gems = *meta->CreateEntity();
    gems.AddGemDelta(50);
    PlayFrames(1);
    auto* const label = Build("Test: Label + GemTotalView\n")->Get<engine::Label>();
    EXPECT_EQ(label->Text(), "50");
    // Raises the total by 100 to watch it climb. The first steps close about three tenths of the
    // remaining gap: 50 + 30 = 80, then 80 + 21 = 101. The last ones go up by 1 until 150 is
    // reached.
    gems.ReplaceGemDelta(150);
    std::vector<std::string> shown;
    for (int i = 0; i < 150; ++i) {
        PlayFrames(1);
        // A text that stays for several frames is recorded once, so the list tells the sequence
        // and not the timing.
        if (shown.empty() || shown.back() != label->Text()) shown.push_back(label->Text());
    }
    EXPECT_THAT(shown, ElementsAre("50", "80", "101", "116", "126", "133", "138", "142", "144", "146", "147", "148",
                                   "149", "150"));
    // A loss is shown in full after a single frame, unlike the climb before.
    gems.ReplaceGemDelta(20);
    PlayFrames(1);
    EXPECT_EQ(label->Text(), "20");
}

}  // namespace
}  // namespace game
