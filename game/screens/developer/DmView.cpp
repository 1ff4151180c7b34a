/*
 * Fills a developer's panel with buttons that change the running game. OnCreated wires it all: the
 * table of entries becomes a list of buttons, and the fixed buttons are bound to functions of the
 * same shape. A click fetches the shared contexts and hands them to the action, so actions keep no
 * state of their own. Prestige is the exception, as it needs the number typed into the panel. Most
 * of the work is done by rules elsewhere; the helpers here add arguments, order and notices.
 */
#include <charconv>
#include <cmath>

#include "engine/scene/Scenes.h"
#include "engine/ui/Rows.h"
#include "engine/ui/TextInput.h"
#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Notices.h"
#include "game/rules/devtools/DeveloperTools.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorOperations.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/Purchases.h"
#include "game/saves/SaveGameTools.h"
#include "game/screens/developer/ResetLoop.h"
#include "game/services/LocalNotifications.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/OverrideSave.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

// The new governor is made for the map and the game time of the running game.
void RollGovernor(Contexts& contexts) {
    GovernorTools::CreateGovDm(*contexts.gameMetaState, GameContextExt::GetCurrentMapId(*contexts.game),
                               GameContextExt::GetGameTime(*contexts.game), 0);
}

void UseBalance23(Contexts& contexts) {
    // The data is loaded first, as the next line records the version of whatever is loaded then.
    // The other way round, the old version would be noted down.
    GameData::LoadSpecificBalanceDataVersion(23);
    contexts.gameMetaState->ReplaceContentVersion(BalanceTools::Data().DataVersion);
}

void TestNotification(Contexts&) {
    // The notice only explains why nothing may appear; the test goes out all the same.
    if (!LocalNotifications::AreNotificationsAllowedInSystem()) Notices::Tell("Reminders are switched off", "warning");
    LocalNotifications::TestNotification();
}

void LoadSave(Contexts& contexts, std::string_view name) {
    // A failed load is not repeated from here: the notice asks for another press.
    if (!OverrideSave::LoadFromResources(contexts, name))
        Notices::Tell("The backend is being asked for the save; try again", "warning");
}

struct Entry {
    const char* label;
    // A plain function pointer, so that the table can be constexpr. Lambdas fit as long as they
    // capture nothing.
    void (*act)(Contexts& contexts);
};
// A new row here is all that a further button needs; OnCreated walks the table. Functions can be
// named directly if they take the contexts and return nothing, others are wrapped in a lambda.
constexpr Entry kEntries[] = {
    {"AuthLost", [](Contexts&) { AwsUplink::Instance()->ForceAuthLost(); }},
    {"ResetLoop", [](Contexts&) { ResetLoop::Start(); }},
    {"Roll Gov", RollGovernor},
    {"Clear Govs", GovernorTools::ClearGovs},
    {"Clear FOW", DeveloperTools::ClearFog},
    {"Clear Resources", DeveloperTools::ClearResources},
    {"Clamp Walltime", DeveloperTools::ClampWalltime},
    {"BData 23", UseBalance23},
    {"World Completion To Map 5", DeveloperTools::CompleteMaps},
    {"Load Oldsave", [](Contexts& contexts) { LoadSave(contexts, "oldsave"); }},
    {"Load Govsave", [](Contexts& contexts) { LoadSave(contexts, "governorsave"); }},
    {"Load Huge", [](Contexts& contexts) { LoadSave(contexts, "biginfeasible"); }},
    {"Load PreMap 6", [](Contexts& contexts) { LoadSave(contexts, "premap6"); }},
    {"Load Map 6", [](Contexts& contexts) { LoadSave(contexts, "map6save"); }},
    {"Test Notification", TestNotification},
    {"Reset Shrines", DeveloperTools::ResetShrines},
    {"Reset NVCs", DeveloperTools::ResetVillages},
    {"Get Next Reset Prestige", DeveloperTools::GrantPrestigeOfNextReset},
    {"Crash", [](Contexts&) { throw std::runtime_error("Manual Crash"); }},
};

/// What is there goes for good, with the player's account, and the game begins as if it had just been installed.
void DeleteSave(Contexts& contexts) {
    // The order matters. The save goes first, and the suppression follows at once so that the game
    // still running does not write it back. Then the remembered facts, the credentials and the
    // save id are dropped. Loading the first scene comes last, because the new start must find all
    // of that gone.
    SaveGameTools::WipeSave(false);
    contexts.appState->CreateEntity()->AddSaveSuppressed("ManualDelete");
    SaveGameTools::ForgetHardReset();
    SaveGameTools::ForgetOnlineSaveAmountCached();
    AwsUplink::Instance()->ClearCredentialsAndWipeCache();
    AwsUplink::Instance()->ClearSaveId();
    engine::Scenes::Load(0);
}

/// "1,000" or "1e30"; what is no number is 0.
double ToNumber(std::string text) {
    // Commas are dropped wherever they stand, so "1,0,0" is 100 as well.
    std::erase(text, ',');
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text must be used up: "12abc" stops after 12 and gives 0, as do an empty text, a
    // leading space or plus sign, and "1e999", which is out of range.
    const bool isWhole = error == std::errc() && end == text.data() + text.size();
    // The parser accepts "inf" and "nan" as numbers, so they are sorted out here. Negative numbers
    // pass.
    return isWhole && std::isfinite(number) ? number : 0;
}

void ShowNextDailyReward(Contexts& contexts) {
    // Eligibility is granted only when it is missing, so that the view has a reward to show
    // whatever the clock says.
    if (!TransactionTools::IsEligibleForDailyReward(contexts)) TransactionTools::MakeDailyRewardEligible(contexts);
    UiController::Instance()->StopDelayedView();
    UiController::Instance()->ShowDailyRewardView();
}

}  // namespace

/// Bends the running game for whoever works on it. Nobody else gets to see it: the button among the settings and `main`
/// ask DeveloperMode.
class DmView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        // Has to be set before Show, which makes the rows. The click is hooked up once for each
        // row made, while the action is looked up in the row at the click, so filling a row anew
        // needs no second listener.
        entries_.OnMade = [this](EntryButton& made) {
            Listen(made.button->Clicked(), [&made] { made.act(Contexts::sharedInstance()); });
        };
        entries_.Show(kEntries, [](EntryButton& shown, const Entry& entry) {
            shown.label->SetText(entry.label);
            shown.act = entry.act;
        });
        // The action is copied into the listener; the button is needed only during this call.
        const auto bind = [this](Ref<Button>& button, void (*act)(Contexts&)) {
            Listen(button->Clicked(), [act] { act(Contexts::sharedInstance()); });
        };
        bind(deleteSaveButton_, DeleteSave);
        bind(loadSaveButton_, [](Contexts& contexts) { LoadSave(contexts, "randomsave"); });
        bind(nextDailyReward_, ShowNextDailyReward);
        bind(giveGems_, [](Contexts& contexts) { TransactionTools::GiveGemsTest(*contexts.gameMetaState, 1000); });
        // Not bound like the others, because it reads the input of this panel and so needs the
        // object.
        Listen(setPrestige_->Clicked(), [this] { SetPrestige(); });
    }
    void OnPostShow() override { Analytics::LogEvent("DmView"); }

private:
    struct EntryButton : engine::View {
        Ref<Button> button{this};
        Ref<Label> label{this, "label"};
        // Empty until the row is filled from the table, which happens in the same call of Show
        // that makes it.
        void (*act)(Contexts& contexts) = nullptr;
    };

    /// Silently: what follows prestige learns of it with its next change.
    void SetPrestige() {
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        // Without a prestige component nothing happens. The value is written in place and not
        // through a Replace call, which is what keeps it silent. "2,500" sets 2500, and a text
        // that is no number sets 0.
        if (meta.hasPrestige()) meta.prestige().Value = ToNumber(input_->Text());
    }

    Ref<Button> deleteSaveButton_{this, "deleteSaveButton"}, loadSaveButton_{this, "loadSaveButton"};
    Ref<Button> setPrestige_{this, "setPrestige"}, nextDailyReward_{this, "nextDailyReward"};
    Ref<Button> giveGems_{this, "giveGems"};
    Ref<engine::TextInput> input_{this, "input"};
    engine::Rows<EntryButton> entries_{this, "entry"};
};
const engine::Registered<DmView, UiViewBehaviour> kDmView{"DmView"};

}  // namespace game
