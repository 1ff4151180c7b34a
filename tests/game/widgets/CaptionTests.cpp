#include "engine/ui/Label.h"
#include "game/lib/Localisation.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using Captions = engine::InterfaceFixture;

TEST_F(Captions, FollowThePlayersLanguage) {
    engine::SceneObject* test = Build(R"(
Button(text): Row
  label: Text($text)
Test: Column
  named: Button(@Button/Collect)
  replaced: Button(@Button/Collect)
)");
    const auto textOf = [&](const char* name) { return Find<engine::Label>(test, std::string(name) + "/label"); };
    EXPECT_EQ(textOf("named")->Text(), "Collect");
    textOf("replaced")->SetText("12");

    Localisation& texts = Localisation::Main();
    texts.AddLanguage({"pl-test", "Polski"}, "Button/Collect\tZbierz");
    texts.SetCurrent("pl-test");
    EXPECT_EQ(textOf("named")->Text(), "Zbierz");
    EXPECT_EQ(textOf("replaced")->Text(), "12") << "what code has written stays";
    texts.SetCurrent("en");
    EXPECT_EQ(textOf("named")->Text(), "Collect");
    EXPECT_THAT(errors, ElementsAre());

    Build("Test: Text(@Button/Colect)");
    EXPECT_THAT(errors, ElementsAre(HasSubstr("\"@Button/Colect\" is no value of \"text\" in Scene/Canvas/Test: "
                                              "it has no line in assets/locale/en.tsv")));
}

}  // namespace
}  // namespace game
