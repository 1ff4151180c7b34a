#include <cmath>

#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/services/LocalNotifications.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// Offers to remind the player when the next land can be claimed.
class AskForNotificationPermissionView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(okButton->Clicked(), [this] {
            if (LocalNotifications::CanWeAskForPermissions()) LocalNotifications::AskForNotificationPermission();
            Hide();
        });
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        lastEta = -1;
        ShowEta();
        const bool canHelp =
            LocalNotifications::AreNotificationsAllowedInSystem() || LocalNotifications::CanWeAskForPermissions();
        notificationsDisabledHint->SetActive(!canHelp);
        okButton->SetInteractable(canHelp);
    }
    void OnFrame() override { ShowEta(); }

private:
    void ShowEta() {
        ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
        const double eta = viewModel.hasNextSettlementCost() ? viewModel.nextSettlementCost().Eta : 0;
        if (eta == lastEta || (std::isnan(eta) && std::isnan(lastEta))) return;
        lastEta = eta;
        std::string value = "0";
        if (eta > 0) {
            value = "<style=attn_green>";
            TimeSpanExtension::AppendEtaString(value, std::nearbyint(eta), false);
            value += "</style>";
        }
        etaText->SetText(T("Notification/PermissionPopup/ETA", value));
    }

    Ref<Label> etaText{this, "etaText"};
    Ref<SceneObject> notificationsDisabledHint{this, "notificationsDisabledHint"};
    Ref<Button> okButton{this, "okButton"};
    double lastEta = -1;
};
const engine::Registered<AskForNotificationPermissionView, UiViewBehaviour> kAskForNotificationPermissionView{
    "AskForNotificationPermissionView"};

}  // namespace game
