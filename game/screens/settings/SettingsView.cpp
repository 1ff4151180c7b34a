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
        Listen(news_->Changed(), [this](bool isOn) { Unfold(*changeLog_, isOn); });
        Listen(help_->Changed(), [this](bool isOn) { Unfold(*faq_, isOn); });
        changeLog_->SetActive(false);
        faq_->SetActive(false);
    }
    void OnPostShow() override {
        const UiController* ui = UiController::Instance();
        if (!ui || !ui->IsPrewarming()) OpenNewsOnceAVersion();
        ShowChoices();
        for (const Option& option : options_)
            option.toggle->SetOnSilently(Settings().*option.member != option.isInverse);
        ShowName();
        version_->SetText(T("Settings/Version", kAppVersion, BalanceTools::Data().DataVersion));
        list_->SetVerticalPosition(1);
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        isNameEdited_ = false;
        TakeOptions();
    }
    /// While the game loads, the view has been made but not filled.
    void OnQuit() override {
        if (!AppState().isLoading()) TakeOptions();
    }
    bool OnBackButtonPressed() override { return true; }
    void ShowFAQ() override { help_->SetOn(true); }

private:
    struct Option {
        Ref<Toggle> toggle;
        bool SystemSettings::*member;
        bool isInverse = false;
    };

    void TakeOptions() {
        for (const Option& option : options_) Settings().*option.member = option.toggle->IsOn() != option.isInverse;
        KeepSettings();
    }

    /// What opens below the edge of the screen comes into view.
    void Unfold(SceneObject& section, bool isOpen) {
        section.SetActive(isOpen);
        if (isOpen && Object().IsActive()) StartRoutine(ScrollToFolds());
    }
    engine::Routine ScrollToFolds() {
        co_await engine::NextFrame();
        ScrollViewExt::CenterOnItem(*list_, news_->Transform(), 0.25f);
    }

    void ListenToName() {
        name_->SetLimit(kLongestPlayerName);
        Listen(name_->Changed(), [this](auto&&...) { isNameEdited_ = true; });
        Listen(name_->Submitted(), [this](auto&&...) { TakeName(); });
        Listen(takeName_->Clicked(), [this] { TakeName(); });
        Keep(AppState().GetGroup(AppStateMatcher::PlayerName)->Listen(GroupEvent::Added, [this] {
            if (!isNameEdited_) ShowName();
        }));
    }
    void TakeName() {
        isNameEdited_ = false;
        AppState().ReplacePlayerName(CleanPlayerName(name_->Text()));
    }
    void ShowName() {
        if (AppState().hasPlayerName()) name_->SetText(AppState().playerName().Name);
        isNameEdited_ = false;
    }

    void ListenToScreen() {
        Listen(saveEnergy_->Changed(), [](bool isOn) {
            Settings().EnergySave = isOn;
            KeepSettings();
        });
        for (size_t i = 0; i < scales_.size(); ++i) {
            Listen(scales_[i]->Changed(), [i](bool isOn) {
                if (isOn) engine::Renderer::SetScale(kScales[i]);
            });
        }
        for (size_t i = 0; i < sides_.size(); ++i) {
            Listen(sides_[i]->Changed(), [i](bool isOn) {
                if (!isOn) return;
                Settings().LandscapeUiOrientation = kSides[i];
                KeepSettings();
            });
        }
        // One of the two is always on.
        Listen(portrait_->Changed(), [this](bool isOn) { TakeOrientation(isOn, *landscape_); });
        Listen(landscape_->Changed(), [this](bool isOn) { TakeOrientation(isOn, *portrait_); });
    }
    void TakeOrientation(bool isOn, Toggle& other) {
        if (!isOn) other.SetOnSilently(true);
        Settings().AllowedOrientation = !landscape_->IsOn()  ? AllowedOrientation::Portrait
                                        : !portrait_->IsOn() ? AllowedOrientation::Landscape
                                                             : AllowedOrientation::LandScapeAndPortrait;
        KeepSettings();
    }

    void ShowChoices() {
        const SystemSettings& settings = Settings();
        (settings.EnergySave ? saveEnergy_ : smooth_)->SetOnSilently(true);
        const auto scale = std::ranges::lower_bound(kScales, engine::Renderer::Scale()) - std::begin(kScales);
        scales_[static_cast<size_t>(scale)]->SetOnSilently(true);
        landscape_->SetOnSilently(settings.AllowedOrientation != AllowedOrientation::Portrait);
        portrait_->SetOnSilently(settings.AllowedOrientation != AllowedOrientation::Landscape);
        for (size_t i = 0; i < sides_.size(); ++i) {
            if (settings.LandscapeUiOrientation == kSides[i]) sides_[i]->SetOnSilently(true);
        }
    }

    void OpenNewsOnceAVersion() {
        constexpr std::string_view kKey = "LastChangeLogVersion";
        engine::Preferences& stored = engine::Preferences::Main();
        const bool isNew = stored.GetString(kKey) != kAppVersion;
        news_->SetOnSilently(isNew);
        changeLog_->SetActive(isNew);
        if (!isNew) return;
        stored.SetString(kKey, std::string(kAppVersion));
        stored.Save();
    }

    // In the order of their toggles.
    static constexpr float kScales[] = {0.25f, 0.5f, 0.75f, 1};
    static constexpr LandscapeUiOrientation kSides[] = {LandscapeUiOrientation::Left, LandscapeUiOrientation::Center,
                                                        LandscapeUiOrientation::Right};

    Ref<engine::ScrollView> list_{this, "list"};
    Ref<engine::TextInput> name_{this, "name"};
    Ref<Button> takeName_{this, "takeName"};
    Ref<Toggle> saveEnergy_{this, "saveEnergy"}, smooth_{this, "smooth"};
    RefList<Toggle> scales_{this, "scales"}, sides_{this, "sides"};
    Ref<Toggle> portrait_{this, "portrait"}, landscape_{this, "landscape"};
    Option options_[7]{
        {Ref<Toggle>{this, "scientific"}, &SystemSettings::ScientificNotation},
        {Ref<Toggle>{this, "confirmMaxUpgrade"}, &SystemSettings::SkipConfirmMaxUpgrade, true},
        {Ref<Toggle>{this, "hideShrinePopups"}, &SystemSettings::HideShrinePopups},
        {Ref<Toggle>{this, "hideCellEta"}, &SystemSettings::HideCellEtaAndPrice},
        {Ref<Toggle>{this, "hideCartLoad"}, &SystemSettings::HideCartLoad},
        {Ref<Toggle>{this, "hideStored"}, &SystemSettings::HideResourceStoredFloats},
        {Ref<Toggle>{this, "hideFlying"}, &SystemSettings::HideFlyingResources},
    };
    Ref<Toggle> news_{this, "news"}, help_{this, "help"};
    Ref<SceneObject> changeLog_{this, "changeLog"}, faq_{this, "faq"};
    Ref<Label> version_{this, "version"};
    bool isNameEdited_ = false;  // and not confirmed yet
};
const engine::Registered<SettingsView, UiViewBehaviour> kSettingsView{"SettingsView"};

}  // namespace game
