#include <cmath>

#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/services/LocalNotifications.h"
#include "game/widgets/UiController.h"

namespace game {

/// Offers to remind the player when the next land can be claimed.
class AskForNotificationPermissionView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(okButton_->Clicked(), [this] {
            if (LocalNotifications::CanWeAskForPermissions()) LocalNotifications::AskForNotificationPermission();
            UiController::Instance()->Close(*this);
        });
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        lastEta_ = kNone;
        ShowEta();
        const bool canHelp =
            LocalNotifications::AreNotificationsAllowedInSystem() || LocalNotifications::CanWeAskForPermissions();
        notificationsDisabledHint_->SetActive(!canHelp);
        okButton_->SetInteractable(canHelp);
    }
    void OnFrame() override { ShowEta(); }

private:
    static constexpr double kNone = -1;

    /// Closes when a time that it has shown is over. While none is known, what it says stays.
    void ShowEta() {
        ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
        const double eta = viewModel.hasNextSettlementCost() ? viewModel.nextSettlementCost().Eta : 0;
        if (eta == lastEta_ || (std::isnan(eta) && lastEta_ != kNone)) return;
        const double last = std::exchange(lastEta_, eta);
        if (last > 0 && std::isfinite(last) && eta <= 0) return UiController::Instance()->Close(*this);
        std::string value = "0";
        if (eta > 0) {
            value = "<style=attn_green>";
            TimeSpanExtension::AppendEtaString(value, std::nearbyint(eta), false);
            value += "</style>";
        }
        etaText_->SetText(T("Notification/PermissionPopup/ETA", value));
    }

    Ref<Label> etaText_{this, "etaText"};
    Ref<SceneObject> notificationsDisabledHint_{this, "notificationsDisabledHint"};
    Ref<Button> okButton_{this, "okButton"};
    double lastEta_ = kNone;
};
const engine::Registered<AskForNotificationPermissionView, UiViewBehaviour> kAskForNotificationPermissionView{
    "AskForNotificationPermissionView"};

}  // namespace game
