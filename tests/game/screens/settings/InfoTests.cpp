#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/screens/settings/ChangeNotes.h"
#include "game/widgets/GenericMessagePopup.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/screens/Below.h"

namespace game {
namespace {

using testing::ElementsAre;
using InfoTests = engine::InterfaceFixture;

TEST_F(InfoTests, MessagesWaitForEachOther) {
    engine::SceneObject* built = engine::Template::Instantiate("MessagePopup", canvas);
    engine::RunFrame();
    GenericMessagePopup& popup = *GenericMessagePopup::Instance();
    const auto title = [&] { return Below(*built, "title")->Get<engine::Label>()->Text(); };
    const auto click = [&](const char* button) { Below(*built, button)->Get<engine::Button>()->OnSubmit(); };
    EXPECT_FALSE(popup.IsShowingSomething());

    int confirmed = 0;
    popup.EnqueueMessage("News", "Only to read");
    popup.EnqueueMessage("Question", "Yes?", [&] { ++confirmed; });
    popup.EnqueueMessage("Another", "No?", [&] { confirmed += 100; });
    EXPECT_EQ(title(), "News");
    EXPECT_FALSE(Below(*built, "cancel")->IsActive());
    click("ok");
    EXPECT_EQ(title(), "Question");
    EXPECT_TRUE(Below(*built, "cancel")->IsActive());
    click("ok");
    EXPECT_EQ(title(), "Another");
    click("cancel");
    EXPECT_EQ(confirmed, 1);
    EXPECT_FALSE(popup.IsShowingSomething());
}

TEST(ChangeNotesTests, NotesEndWithALineAndPagesAreFullFromTheEnd) {
    EXPECT_THAT(ChangeNotes::Read("a\r\nb\n----\n----\nc\n---- and more\n \n"), ElementsAre("a\nb\n", "", "c\n"));
    EXPECT_THAT(ChangeNotes::Read("a\n----\rb"), ElementsAre("a\n", "b\n"));
    EXPECT_THAT(ChangeNotes::Read(""), ElementsAre());

    struct Case {
        size_t notes, page, first, end;
    };
    for (const Case& one : {Case{25, 0, 0, 5}, {25, 1, 5, 15}, {25, 2, 15, 25}, {10, 0, 0, 10}, {3, 0, 0, 3}}) {
        const auto [first, end] = ChangeNotes::PageAt(one.page, one.notes);
        EXPECT_EQ(std::pair(first, end), std::pair(one.first, one.end)) << one.notes << ", page " << one.page;
    }
    EXPECT_EQ(ChangeNotes::PageCount(10), 1u);
    EXPECT_EQ(ChangeNotes::PageCount(25), 3u);
}

}  // namespace
}  // namespace game
