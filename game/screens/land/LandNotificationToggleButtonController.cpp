#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/services/LocalNotifications.h"
#include "game/widgets/UiController.h"

namespace game {

/// The bell beside a price that takes a while to save up for. It offers to remind the player.
class LandNotificationToggleButtonController final : public engine::View {
public:
    void OnCreated() override {
        Listen(bell_->Clicked(), [] { UiController::Instance()->ShowAskForNotificationsPermissionView(); });
    }
    void OnEnabled() override { bell_->Object().SetActive(IsWorthIt()); }

private:
    static bool IsWorthIt() {
        constexpr double kShortWait = 30;
        Contexts& contexts = Contexts::sharedInstance();
        ViewModelContext& viewModel = *contexts.viewModel;
        return viewModel.hasNextSettlementCost() && viewModel.nextSettlementCost().Eta > kShortWait &&
               !LocalNotifications::AreNotificationsAllowedInSystem() &&
               CreateNewQuestsSystem::IsTutorialComplete(contexts) &&
               contexts.game->GetGroup(GameMatcher::Construction)->count() == 0;
    }

    engine::Ref<engine::Button> bell_{this, "bell"};
};
const engine::Registered<LandNotificationToggleButtonController> kLandNotificationToggleButtonController{
    "LandNotificationToggleButtonController"};

}  // namespace game
