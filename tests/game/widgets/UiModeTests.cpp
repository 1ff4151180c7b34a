#include "game/entities/Contexts.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/SystemTree.h"
#include "game/rules/quests/PassedQuests.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Content.h"

namespace game {
namespace {

using engine::SceneObject;
using Mode = GameUiMode_Mode;

class UiModeTests : public engine::InterfaceFixture {
protected:
    const GameContent content;
    std::shared_ptr<Contexts> contexts = std::make_shared<Contexts>();
    std::unique_ptr<Feature> systems;

    void SetUp() override {
        InterfaceFixture::SetUp();
        Contexts::SetSharedInstance(contexts);
        PassedQuests::CompleteAllButGoals(*contexts);
        systems = SystemTree::Create(*contexts);
        systems->Initialize();
        for (int i = 0; i < 3; ++i) systems->Execute();  // until the world stands
    }
};

TEST_F(UiModeTests, ObjectsAreShownInTheirModes) {
    SceneObject* test = Build(R"(
Test: Area
  usual: Area + UiModeObserver
  claim: Area + UiModeObserver("Claim, MultiClaim")
)");
    const auto shown = [&] { return std::pair(test->Child(0)->IsActive(), test->Child(1)->IsActive()); };
    EXPECT_EQ(shown(), std::pair(true, false));
    contexts->viewModel->ReplaceGameUiMode(Mode::Claim | Mode::MultiClaim);
    EXPECT_EQ(shown(), std::pair(false, true));
    contexts->viewModel->ReplaceGameUiMode(Mode::Normal);
    EXPECT_EQ(shown(), std::pair(true, false));
}

TEST_F(UiModeTests, AWhiteListHoldsTheMapStill) {
    InputContext& input = *contexts->input;
    InputEntity* entry = input.CreateEntity();
    entry->AddGridInputWhiteList({1, 1});
    systems->Execute();
    EXPECT_TRUE(input.isGridInputScrollDisabled());
    input.DestroyEntity(entry);
    systems->Execute();
    EXPECT_FALSE(input.isGridInputScrollDisabled());

    contexts->viewModel->ReplaceGameUiMode(Mode::TradeRouteSelect);
    input.CreateEntity()->AddGridInputWhiteList({1, 1});
    systems->Execute();
    EXPECT_FALSE(input.isGridInputScrollDisabled());
}

}  // namespace
}  // namespace game
