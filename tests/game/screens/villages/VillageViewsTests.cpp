/*
 * Plays the quest of a neutral village through its panel, from the delivery of goods to winning
 * the village or running out of time. The fixture sets up a realm and an interface; selecting the
 * village's cell brings up the panel, and the tests press its buttons by name and read back labels
 * and quest state. Realm and engine advance separately, so Wait has to drive both. Time sits in
 * three places that are moved together: the engine clock, the trusted time in clock and the
 * governor anchor in the meta state.
 */
#include "engine/time/Clock.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/lib/Text.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using namespace NeutralVillageQuestTools;
using engine::Button;

/// The panel of a village beside a kingdom, a minute after its governor has come.
class VillageViews : public RealmFixture {
protected:
    VillageViews() : RealmFixture(1) {}

    void SetUp() override {
        RealmFixture::SetUp();
        contexts->gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
        Kingdom::Found(*contexts, 60);
        contexts->appState->SetNtpTimeHandler(&clock);
        clock.SetNewTimeFromTrustedSource(engine::Clock::Main().Now());
        // Integer division cuts the time down to the start of its UTC day: 90000 / 86400 * 86400 =
        // 86400. The anchor then lies 60 seconds into that day.
        const int64_t day = engine::Clock::Main().Now().ToUnixSeconds() / kDay * kDay;
        GovernorTime::SetGovernorGameTimeAnchor(*contexts->gameMetaState, day + 60);
        realm->Play(1);

        engine::SceneObject::Create("Governors")->Add<GovernorAssetProvider>();
        ui = Build("Test: Area + Canvas + AdjustCanvasToWideScreen + UiController\n  views: Area\n")
                 ->Get<UiController>();
        engine::RunFrame();
        village = &realm->Cell(GetPositionFromSlotId(1, 1));
        // No call here shows the panel; selecting the cell is what makes the interface open it, so
        // the interface is built first.
        contexts->input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*village));
        Wait();
    }

    // Each round advances the realm by one frame and then the interface by 0.3 seconds, so the
    // panel can show what the realm has just worked out. Four rounds give the interface 1.2
    // seconds.
    void Wait() {
        for (int i = 0; i < 4; ++i) {
            realm->PlayFrames(1);
            engine::RunFrame(0.3);
        }
    }
    Button& Part(const char* name) { return *Below(ui->NeutralVillageQuestView->Object(), name)->Get<Button>(); }
    std::string TextOf(const char* name) {
        return Below(ui->NeutralVillageQuestView->Object(), name)->Get<engine::Label>()->Text();
    }
    // The share refers to the first resource of the cost alone. Two calls with 0.5 add up to its
    // whole demand.
    void Bring(double share) {
        const ResourceList::Rse demand = *GetQuestState(realm->contexts, *village)->Cost.begin();
        village->resourceTable().Amount.AddResource(demand.T, demand.V * share);
        // The amount was changed in place; putting the table back through this call makes it a
        // change of the component as well.
        village->ReplaceResourceTable(village->resourceTable());
        Wait();
    }

    static constexpr int64_t kDay = 86400;
    // Reads the engine clock on each call, but the trusted time is set separately and is renewed
    // by hand after the engine clock has skipped.
    IdleTimeCalculator clock{[] { return engine::Clock::Main().Now(); }, [] { return 1.0; }};
    UiController* ui = nullptr;
    GameEntity* village = nullptr;
};

TEST_F(VillageViews, LeadThroughADeliveryToItsReward) {
    ASSERT_EQ(ui->CurrentView(), ui->NeutralVillageQuestView.Get());
    EXPECT_FALSE(Part("complete").Object().IsActive());
    // The pause button is a switch and the quest starts out inactive, so the first press runs it
    // and the third leaves it running for the delivery. The state flips within the press, while
    // the label is read after Wait.
    for (const bool isRunning : {true, false, true}) {
        Part("pause").OnSubmit();
        EXPECT_EQ(IsQuestActive(*village), isRunning);
        Wait();
        const std::string table = T("Label/Transport/VolumePerSec");
        EXPECT_THAT(TextOf("intake"), testing::HasSubstr(isRunning ? table : T("Label/QuestNotActive")));
    }
    Bring(0.5);
    for (const auto& [width, height] : {std::pair{1600, 900}, {480, 800}, {720, 1280}}) {
        engine::Window::Main().Resize(width, height);
        Wait();
        EXPECT_THAT(engine::Misplaced(ui->NeutralVillageQuestView->Object()), testing::ElementsAre()) << width;
    }

    Bring(0.5);
    EXPECT_FALSE(Part("pause").Object().IsActive());
    EXPECT_EQ(TextOf("note"), T("Label/Quest/Ready"));
    EXPECT_EQ(TextOf("intake"), "") << "it has all that it wants";
    // Has to exist before the button is pressed in order to hear the event.
    const HeardEvents heard;
    // No frame runs between the two presses, and the outcome must be that of a single one.
    for (int i = 0; i < 2; ++i) Part("complete").OnSubmit();  // two fingers
    Wait();
    EXPECT_THAT(heard.lines, testing::Contains(testing::StartsWith("GovQ_Success [State] govCls=")));
    EXPECT_TRUE(village->isPlayerOwned());
    EXPECT_FALSE(village->hasResourceCollectorHome());
    EXPECT_EQ(ui->CurrentView(), ui->UpgradeView.Get());
    EXPECT_FALSE(Below(ui->UpgradeView->Object(), "villageTile")->IsActive()) << "a centre cannot move";
}

TEST_F(VillageViews, TellWithoutScrollingWhatArrivesAndThatItComesTooLate) {
    Part("pause").OnSubmit();
    // A reference to the live cost, so the added 1e60 reaches the panel and no transport can
    // deliver that in time.
    ResourceList& wanted = GetQuestState(realm->contexts, *village)->Cost;
    wanted.AddResource(wanted.begin()->T, 1e60);
    for (const auto& [width, height] : {std::pair{1600, 900}, {720, 1280}}) {
        engine::Window::Main().Resize(width, height);
        Wait();
        // The hint has to stand before the volume with a line break between them. The translated
        // texts go in as patterns, so a character special to regular expressions would not stand
        // for itself.
        EXPECT_THAT(TextOf("intake"), testing::ContainsRegex(T("Label/Quest/TooSlowHint") + ".*\n.*" +
                                                             T("Label/Transport/VolumePerSec")));
        const auto areaOf = [this](const char* part) {
            return engine::PixelArea(*Below(ui->NeutralVillageQuestView->Object(), part)->Get<engine::RectTransform>());
        };
        EXPECT_TRUE(areaOf("body").Holds(areaOf("frame"))) << width;
    }
}

TEST_F(VillageViews, OfferAnotherTryOnceItsTimeIsOver) {
    Part("pause").OnSubmit();
    Bring(0.5);
    GameMetaStateContext& meta = *realm->contexts.gameMetaState;
    // Kept to prove later that the new try is another quest and not the old one with its
    // deliveries removed.
    const int seed = GetQuestState(realm->contexts, *village)->Seed;
    engine::Clock::Main().Skip(double{kDay});
    clock.SetNewTimeFromTrustedSource(engine::Clock::Main().Now());
    GovernorTime::SetGovernorGameTimeAnchor(meta, GovernorTime::GetGovernorGameTimeAnchor(meta) + kDay);
    // Two presses bring the switch back to running.
    Part("pause").OnSubmit();
    Part("pause").OnSubmit();  // it is over in this very frame
    Wait();
    EXPECT_EQ(TextOf("note"), T("Label/Quest/Timeout"));
    EXPECT_THAT(TextOf("intake"), testing::HasSubstr(T("Label/Quest/Failed")));
    const HeardEvents heard;
    const engine::SceneObject& foot = *Below(ui->NeutralVillageQuestView->Object(), "foot");
    EXPECT_THAT(Below(foot, "message")->Get<engine::Label>()->Text(), testing::HasSubstr("2 free village tiles"));
    // The first press only warns that the delivered half would be lost, so progress stays at 0.5.
    // The second accepts this: the village is not won, and a running quest with another seed
    // begins at 0.
    Part("complete").OnSubmit();
    EXPECT_FLOAT_EQ(QuestPercentDone(realm->contexts, *village), 0.5f) << "they would be lost";
    Part("complete").OnSubmit();
    Wait();
    EXPECT_THAT(heard.lines, testing::Contains(testing::StartsWith("GovQ_Failed [State] govCls=")));
    EXPECT_TRUE(IsQuestActive(*village));
    EXPECT_NE(GetQuestState(realm->contexts, *village)->Seed, seed);
    EXPECT_EQ(QuestPercentDone(realm->contexts, *village), 0);
    EXPECT_FALSE(village->isPlayerOwned());
}

}  // namespace
}  // namespace game
