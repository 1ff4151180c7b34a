// Rows of the settings that lead to what surrounds the game.
#include "engine/device/DeviceModel.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Toggle.h"
#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/AppVersion.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/screens/start/Consent.h"
#include "game/screens/start/PageView.h"
#include "game/services/LocalNotifications.h"
#include "game/services/SendMail.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/Uplink.h"

namespace game {

/// Whether the game reminds the player of itself at all.
class NotificationSettingView final : public engine::View {
public:
    void OnCreated() override { Listen(toggle_->Changed(), LocalNotifications::SetAllowed); }
    void OnEnabled() override { toggle_->SetOnSilently(LocalNotifications::AreNotificationsAllowedInSystem()); }

private:
    engine::Ref<engine::Toggle> toggle_{this};
};
const engine::Registered<NotificationSettingView> kNotificationSettingView{"NotificationSettingView"};

/// Whether it does so at the end of a free boost.
class AdBoostEndNotificationSettingView final : public engine::View {
public:
    void OnEnabled() override {
        AppStateContext& appState = AppState();
        toggle_->SetOnSilently(!appState.hasSystemSettings() || appState.systemSettings().AdBoostNotifications);
    }
    void OnDisabled() override {
        AppStateContext& appState = AppState();
        if (!appState.hasSystemSettings()) return;
        SystemSettings& settings = appState.systemSettings();
        if (std::exchange(settings.AdBoostNotifications, toggle_->IsOn()) != toggle_->IsOn())
            appState.ReplaceSystemSettings(settings);
    }

private:
    static AppStateContext& AppState() { return *Contexts::sharedInstance().appState; }
    engine::Ref<engine::Toggle> toggle_{this};
};
const engine::Registered<AdBoostEndNotificationSettingView> kAdBoostEndNotificationSettingView{
    "AdBoostEndNotificationSettingView"};

/// Begins a mail to the publisher, who writes the address into the template. Without one the button is not there.
class FeedbackMailButton final : public engine::View {
public:
    std::string Address;

    void OnCreated() override {
        Object().SetActive(!Address.empty());
        Listen(button_->Clicked(), [this] { SendMail::SendMailCrossplatform(Address, Subject(), ""); });
    }

private:
    static std::string Subject() {
        const double prestige = PrestigeExtension::GetCurrentPrestige(*Contexts::sharedInstance().gameMetaState);
        return Format("Feedback Version {0} {1} Linux {2} {3} {4}", kAppVersion, engine::DeviceModel(),
                      NumberExt::ToIdleNumShort(prestige), AwsUplink::Instance()->GetUserIdForUi(),
                      BalanceTools::Data().DataVersion);
    }
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<FeedbackMailButton> kFeedbackMailButton{"FeedbackMailButton",
                                                                 {{"address", &FeedbackMailButton::Address}}};

/// How many players talk there now, as far as the backend knows.
class PlayersChattingView final : public engine::View {
public:
    void OnEnabled() override { CallRepeatedly(0, 1, [this] { Show(); }); }
    void OnDisabled() override { CancelCalls(); }

private:
    void Show() {
        const int players = Uplink::Instance()->GetDiscordPresence();
        text_->SetText(players > 0 ? "<smallcaps>" + T("Settings/PlayersChatting", players) : "");
    }
    engine::Ref<engine::Label> text_{this, "chatting"};
};
const engine::Registered<PlayersChattingView> kPlayersChattingView{"PlayersChattingView"};

class PrivacyPolicyButton final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] { PageView::Open("privacy", T("Consent/Privacy")); });
    }

private:
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<PrivacyPolicyButton> kPrivacyPolicyButton{"PrivacyPolicyButton"};

/// Lets the player change what he has answered at the first start.
class ConsentButton final : public engine::View {
public:
    void OnCreated() override { Listen(button_->Clicked(), Consent::AskForNotes); }

private:
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<ConsentButton> kConsentButton{"ConsentButton"};

}  // namespace game
