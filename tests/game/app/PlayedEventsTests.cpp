#include "engine/ui/Selectable.h"
#include "engine/ui/Template.h"
#include "engine/ui/TextInput.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/devtools/DeveloperTools.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/saves/GameSaveSystem.h"
#include "game/screens/settings/UserReportingScript.h"
#include "game/services/LocalNotifications.h"
#include "game/uplink/HardReset.h"
#include "game/widgets/UiController.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/Realm.h"
#include "tests/game/app/WholeGame.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

using testing::Contains;
using testing::StartsWith;

void Press(const char* name) { engine::Scenes::Find(name)->Get<engine::Button>()->OnSubmit(); }

struct Row {
    const char* when;
    void (*happens)(Contexts& contexts);
    std::vector<const char*> told;
};

// What the loader, the screens and the services tell, beside the rules. All rows are played one after the other in one
// game.
const Row kPlayed[] = {
    {"the program starts, after starts that hung while the player was signed in",
     [](Contexts&) {},
     {"engine Load_MainSceneLoader_Awake", "CMPCheck", "CMPDone", "GooglePlayGotStuck", "AwsCreateDatasetDeadlock",
      "Load Name=MainSceneLoader_PreloadFinished", "engine Load_MainSceneLoader_PreloadFinished",
      "Load Name=MainScene_Pre", "Load Name=GameController_Awake", "Load Name=MainScene_Post TimeS="}},
    {"the game is saved",
     [](Contexts& c) { GameSaveSystem::RequestManualSave(c); },
     {"SaveGameAction action=SavedToDevice"}},
    {"the player saves to the cloud",
     [](Contexts&) {
         UiController::Instance()->ShowSaveSlotListView();
         Press("send");
     },
     {"SaveGameAction action=OnlineSaveButtonClicked"}},
    {"he loads another of his saves",
     [](Contexts&) {
         for (int i = 0; i < 600 && !engine::Scenes::Find("slot/Row/load"); ++i) engine::RunFrame(1.0 / 60);
         Press("slot/Row/load");
     },
     {"SaveGameAction action=RequestSaveGameBeforeSlotSwitch"}},
    {"the developers' menu opens", [](Contexts&) { UiController::Instance()->ShowDmView(); }, {"DmView"}},
    {"the player wants reminders",
     [](Contexts&) { LocalNotifications::AskForNotificationPermission(); },
     {"AskingForNotificationPermission", "user notifyPerm=Allowed"}},
    {"a report goes out in silence, without a word of the player's",
     [](Contexts&) {
         UserReportingScript::Instance()->IsInSilentMode = true;
         UserReportingScript::Instance()->CreateUserReport();
     },
     {"UserReportSent"}},
    {"the shop may sell no chests where the player lives",
     [](Contexts&) { UiController::Instance()->ShowShop(); },
     {"BE_Chest_Suppressed", "engine BE_Chest_Suppressed"}},
    {"the player asks why the next level takes so long",
     [](Contexts&) {
         const auto* const row = engine::Template::Instantiate("UpgradeRow", &UiController::Instance()->Object());
         row->Find("wait")->SetActive(true);  // as for a castle that is hours away
         Press("wait");
     },
     {"Hint_EtaTooHigh"}},
    {"a player who should reset comes back",
     [](Contexts& c) {
         engine::Preferences::Main().SetInt("exp_resethint2", 0);  // at any time
         c.gameMetaState->ReplacePrestige(0);
         DeveloperTools::SkipTime(c, 600);
     },
     {"LeapTime SaveId=", "Hint_ResetNow Mul="}},
    {"he doubles what was made",
     [](Contexts&) {
         Press("doubleButton");
         Press("doubleButtonInPopup");
     },
     {"Rewarded_Video_Skipped"}},
    {"the player throws the game away",
     [](Contexts& c) { HardReset::Wipe(c); },
     {"Hardreset Prestige=0 Resets=", "engine Hardreset Prestige=0 Resets=", "engine FPS MaxFps="}},
};

/// Knows of one save.
std::shared_ptr<ResponseData> ListSaves(const Request& request) {
    if (request.Type != RequestType::GetSlotList) return nullptr;
    auto list = std::make_shared<SlotListResponseData>();
    list->SaveGameTime = {SmallBackend::Time()};
    list->Pw = {"77777777"};
    list->Editable = {true};
    return list;
}

class PlayedEvents : public WholeGame {
protected:
    PlayedEvents() : WholeGame("played-events") {
        backend.country = "BE";
        backend.usualAnswer = ListSaves;
        backend.now = engine::Clock::Main().Now().ToUnixSeconds();
        BackendChoice::SetBuiltIn([this](const BackendRequest& request) { return backend(request); });
        Open(180, 320);  // a report takes pictures
        engine::Preferences::Main().SetInt("AH.GPGLoginAttempt", 1);
        engine::Preferences::Secrets().SetInt("AwsUplink.CreateDataSet", 1);
        Kingdom::Wanted().tiles = 20;
        Begin();
        Kingdom::Wanted() = {};
    }
    ~PlayedEvents() override {
        Forget();  // while somebody listens
        BackendChoice::SetBuiltIn({});
    }

    SmallBackend backend;
    HeardEvents heard;
};

TEST_F(PlayedEvents, TellOfEachRow) {
    for (const Row& row : kPlayed) {
        row.happens(Contexts::sharedInstance());
        const auto isTold = [this](const char* line) {
            return std::ranges::any_of(heard.lines, [line](const std::string& told) { return told.starts_with(line); });
        };
        // Some of it is done by other threads.
        for (int frames = 0; frames < 600 && !std::ranges::all_of(row.told, isTold); ++frames)
            engine::RunFrame(1.0 / 60);
        for (const char* line : row.told) EXPECT_THAT(heard.lines, Contains(StartsWith(line))) << "when " << row.when;
        heard.lines.clear();
    }
}

TEST_F(PlayedEvents, AreNotHeldUpByAnEndlessListOfSaves) {
    {
        const std::lock_guard lock(backend.mutex);
        backend.usualAnswer = [](const Request& request) {
            const auto list = std::dynamic_pointer_cast<SlotListResponseData>(ListSaves(request));
            if (!list) return std::shared_ptr<ResponseData>();
            list->SaveGameTime.resize(300, SmallBackend::Time());
            list->Pw.resize(300, "77777777");
            return std::shared_ptr<ResponseData>(list);
        };
    }
    UiController::Instance()->ShowSaveSlotListView();
    for (int i = 0; i < 600 && !engine::Scenes::Find("slot/Row/load"); ++i) engine::RunFrame(1.0 / 60);
    int rows = 0;
    UiController::Instance()->SaveSlotListView->Object().ForEachInChildren<engine::TextInput>(
        [&](engine::TextInput&) { ++rows; }, true);
    EXPECT_GE(rows, 100);
    EXPECT_LE(rows, 101) << "with the row that the others are made from";
}

}  // namespace
}  // namespace game
