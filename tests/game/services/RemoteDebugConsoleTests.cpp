#include <gmock/gmock.h>

#include "engine/base/Workers.h"
#include "engine/render/Renderer.h"
#include "game/entities/Systems.h"
#include "game/services/RemoteDebugConsole.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace game {
namespace {

using testing::ElementsAre;

struct Counting : IExecuteSystem {
    explicit Counting(std::string name) : name_(std::move(name)) {}
    std::string Name() const override { return name_; }
    void Execute() override { ++count; }
    int count = 0;

private:
    const std::string name_;
};

class ConsoleTest : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        auto group = std::make_unique<Feature>("Render");
        group->Add(std::make_unique<Counting>("CartSystem"));
        root.Add(std::move(group));
        root.Add(std::make_unique<Counting>("UiSystem"));
        RemoteDebugConsole::Init(root);
    }
    void TearDown() override {
        RemoteDebugConsole::Forget();
        InterfaceFixture::TearDown();
    }
    static std::vector<std::string> Reply(std::string_view line) { return RemoteDebugConsole::Run(line); }
    Feature root{"Root"};
};

TEST_F(ConsoleTest, SystemsArePausedByTheirNumberOrAPartOfTheirName) {
    EXPECT_THAT(Reply("system list"), ElementsAre("system 0: Render", "system 1: CartSystem", "system 2: UiSystem"));
    EXPECT_THAT(Reply("system list ui"), ElementsAre("system 2: UiSystem"));
    EXPECT_THAT(Reply("system list Ui"), ElementsAre());
    EXPECT_THAT(Reply("system set 1,ui off"), ElementsAre("CartSystem is now off", "UiSystem is now off"));
    auto* const paused = root.Find<Counting>();
    root.Execute();
    EXPECT_EQ(paused->count, 0);
    EXPECT_THAT(Reply("system set all off"), ElementsAre("Render is now off"));
    EXPECT_THAT(Reply("system set all off"), ElementsAre());
    EXPECT_THAT(Reply("system set all on"), testing::SizeIs(3));
    root.Execute();
    EXPECT_EQ(paused->count, 1);

    const std::string usage = "Use system toggle <id> [on/off]";
    EXPECT_THAT(Reply("system set 2"), ElementsAre(usage, "A word is missing"));
    for (const char* command : {"system set 9 off", "system set -1 off"})
        EXPECT_THAT(Reply(command), ElementsAre(usage, testing::_));
    root.Execute();
    EXPECT_EQ(paused->count, 2) << "nothing was changed";
}

TEST_F(ConsoleTest, ASaveThatNoGameCouldLoadIsRefused) {
    for (const char* command : {"load", "load abc", "load bm8gZ3ppcA=="})
        EXPECT_THAT(Reply(command), ElementsAre("Use load <base64> to load a save", testing::_)) << command;
}

TEST_F(ConsoleTest, ObjectsAreHiddenAndFoundAgain) {
    const engine::SceneObject* const hud = Build("Test: Area\n  Hud: Area\n    HudBar: Area\n")->Find("Hud");
    EXPECT_THAT(Reply("go set hud"), ElementsAre("Hud", "HudBar"));
    EXPECT_THAT(Reply("go set hud off"), ElementsAre());
    EXPECT_FALSE(hud->IsActive());
    EXPECT_THAT(Reply("go set hud"), ElementsAre("Hud", "HudBar"));
    Reply("go set hud on");
    EXPECT_TRUE(hud->IsActive() && hud->Find("HudBar")->IsActive());
}

TEST_F(ConsoleTest, ThePictureIsDrawnMoreCoarsely) {
    EXPECT_THAT(Reply("dpi 0.5"), ElementsAre("dpi is now 0.5"));
    EXPECT_THAT(Reply("dpi off"), ElementsAre("dpi is now 1"));
    EXPECT_THAT(Reply("dpi"), ElementsAre("dpi off or value", testing::_));
    const std::string size = Reply("res").at(0);
    Reply("res 0.5");
    EXPECT_THAT(Reply("res 1"), ElementsAre(size)) << "factors are of the first size";
    EXPECT_THAT(Reply("res inf"), ElementsAre("inf is no factor"));
    EXPECT_THAT(Reply("msaa 0"), ElementsAre());
    EXPECT_THAT(Reply("msaa"), ElementsAre("0"));
    engine::Renderer::SetSamples(4);
}

}  // namespace
}  // namespace game
