#include <algorithm>

#include "engine/render/Renderer.h"
#include "engine/storage/Preferences.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/TextInput.h"
#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/AppVersion.h"
#include "game/lib/Text.h"
#include "game/screens/settings/PlayerNames.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {
namespace {

AppStateContext& AppState() { return *Contexts::sharedInstance().appState; }
SystemSettings& Settings() { return AppState().systemSettings(); }
/// Saves and applies them.
void KeepSettings() { AppState().ReplaceSystemSettings(Settings()); }

}  // namespace

/// Everything that the player may choose for himself. What changes the screen holds at once, the switches hold when the
/// view closes.
class SettingsView final : public UiViewBehaviour, public HasFAQ {
public:
    void OnCreated() override {
        ListenToName();
        ListenToScreen();
        Listen(news->Changed(), [this](bool isOn) { Unfold(*changeLog, isOn); });
        Listen(help->Changed(), [this](bool isOn) { Unfold(*faq, isOn); });
        changeLog->SetActive(false);
        faq->SetActive(false);
    }
    void OnPostShow() override {
        const UiController* ui = UiController::Instance();
        if (!ui || !ui->IsPrewarming()) OpenNewsOnceAVersion();
        ShowChoices();
        for (const Option& option : options)
            option.toggle->SetOnSilently(Settings().*option.member != option.isInverse);
        ShowName();
        version->SetText(T("Settings/Version", kAppVersion, BalanceTools::Data().DataVersion));
        list->SetVerticalPosition(1);
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        isNameEdited = false;
        for (const Option& option : options) Settings().*option.member = option.toggle->IsOn() != option.isInverse;
        KeepSettings();
    }
    bool OnBackButtonPressed() override { return true; }
    void ShowFAQ() override { help->SetOn(true); }

private:
    struct Option {
        Ref<Toggle> toggle;
        bool SystemSettings::*member;
        bool isInverse = false;
    };

    /// What opens below the edge of the screen comes into view.
    void Unfold(SceneObject& section, bool isOpen) {
        section.SetActive(isOpen);
        if (isOpen && Object().IsActive()) StartRoutine(ScrollToFolds());
    }
    engine::Routine ScrollToFolds() {
        co_await engine::NextFrame();
        ScrollViewExt::CenterOnItem(*list, news->Transform(), 0.25f);
    }

    void ListenToName() {
        name->SetLimit(kLongestPlayerName);
        Listen(name->Changed(), [this](auto&&...) { isNameEdited = true; });
        Listen(name->Submitted(), [this](auto&&...) { TakeName(); });
        Listen(takeName->Clicked(), [this] { TakeName(); });
        Keep(AppState().GetGroup(AppStateMatcher::PlayerName)->Listen(GroupEvent::Added, [this] {
            if (!isNameEdited) ShowName();
        }));
    }
    void TakeName() {
        isNameEdited = false;
        AppState().ReplacePlayerName(CleanPlayerName(name->Text()));
    }
    void ShowName() {
        if (AppState().hasPlayerName()) name->SetText(AppState().playerName().Name);
        isNameEdited = false;
    }

    void ListenToScreen() {
        Listen(saveEnergy->Changed(), [](bool isOn) {
            Settings().EnergySave = isOn;
            KeepSettings();
        });
        for (size_t i = 0; i < scales.size(); ++i) {
            Listen(scales[i]->Changed(), [i](bool isOn) {
                if (isOn) engine::Renderer::SetScale(kScales[i]);
            });
        }
        for (size_t i = 0; i < sides.size(); ++i) {
            Listen(sides[i]->Changed(), [i](bool isOn) {
                if (!isOn) return;
                Settings().LandscapeUiOrientation = kSides[i];
                KeepSettings();
            });
        }
        // One of the two is always on.
        Listen(portrait->Changed(), [this](bool isOn) { TakeOrientation(isOn, *landscape); });
        Listen(landscape->Changed(), [this](bool isOn) { TakeOrientation(isOn, *portrait); });
    }
    void TakeOrientation(bool isOn, Toggle& other) {
        if (!isOn) other.SetOnSilently(true);
        Settings().AllowedOrientation = !landscape->IsOn()  ? AllowedOrientation::Portrait
                                        : !portrait->IsOn() ? AllowedOrientation::Landscape
                                                            : AllowedOrientation::LandScapeAndPortrait;
        KeepSettings();
    }

    void ShowChoices() {
        const SystemSettings& settings = Settings();
        (settings.EnergySave ? saveEnergy : smooth)->SetOnSilently(true);
        const auto scale = std::ranges::lower_bound(kScales, engine::Renderer::Scale()) - std::begin(kScales);
        scales[static_cast<size_t>(scale)]->SetOnSilently(true);
        landscape->SetOnSilently(settings.AllowedOrientation != AllowedOrientation::Portrait);
        portrait->SetOnSilently(settings.AllowedOrientation != AllowedOrientation::Landscape);
        for (size_t i = 0; i < sides.size(); ++i) {
            if (settings.LandscapeUiOrientation == kSides[i]) sides[i]->SetOnSilently(true);
        }
    }

    void OpenNewsOnceAVersion() {
        constexpr std::string_view kKey = "LastChangeLogVersion";
        engine::Preferences& stored = engine::Preferences::Main();
        const bool isNew = stored.GetString(kKey) != kAppVersion;
        news->SetOnSilently(isNew);
        changeLog->SetActive(isNew);
        if (!isNew) return;
        stored.SetString(kKey, std::string(kAppVersion));
        stored.Save();
    }

    // In the order of their toggles.
    static constexpr float kScales[] = {0.25f, 0.5f, 0.75f, 1};
    static constexpr LandscapeUiOrientation kSides[] = {LandscapeUiOrientation::Left, LandscapeUiOrientation::Center,
                                                        LandscapeUiOrientation::Right};

    Ref<engine::ScrollView> list{this, "list"};
    Ref<engine::TextInput> name{this, "name"};
    Ref<Button> takeName{this, "takeName"};
    Ref<Toggle> saveEnergy{this, "saveEnergy"}, smooth{this, "smooth"};
    RefList<Toggle> scales{this, "scales"}, sides{this, "sides"};
    Ref<Toggle> portrait{this, "portrait"}, landscape{this, "landscape"};
    Option options[7]{
        {Ref<Toggle>{this, "scientific"}, &SystemSettings::ScientificNotation},
        {Ref<Toggle>{this, "confirmMaxUpgrade"}, &SystemSettings::SkipConfirmMaxUpgrade, true},
        {Ref<Toggle>{this, "hideShrinePopups"}, &SystemSettings::HideShrinePopups},
        {Ref<Toggle>{this, "hideCellEta"}, &SystemSettings::HideCellEtaAndPrice},
        {Ref<Toggle>{this, "hideCartLoad"}, &SystemSettings::HideCartLoad},
        {Ref<Toggle>{this, "hideStored"}, &SystemSettings::HideResourceStoredFloats},
        {Ref<Toggle>{this, "hideFlying"}, &SystemSettings::HideFlyingResources},
    };
    Ref<Toggle> news{this, "news"}, help{this, "help"};
    Ref<SceneObject> changeLog{this, "changeLog"}, faq{this, "faq"};
    Ref<Label> version{this, "version"};
    bool isNameEdited = false;  // and not confirmed yet
};
const engine::Registered<SettingsView, UiViewBehaviour> kSettingsView{"SettingsView"};

}  // namespace game
