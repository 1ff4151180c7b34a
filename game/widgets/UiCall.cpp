#include <algorithm>
#include <stdexcept>

#include "game/widgets/UiController.h"

namespace game {
namespace {

/// What a button may ask the controller to do.
struct Command {
    using Call = void (*)(UiController& ui);
    std::string_view name;
    Call call = nullptr;

    Command() = default;
    constexpr Command(std::string_view itsName, Call itsCall) : name(itsName), call(itsCall) {}
};

#define COMMAND(Name) Command(#Name, [](UiController& ui) { ui.Name(); })
constexpr Command kCommands[] = {
    COMMAND(HideCurrent),
    COMMAND(ShowAdBoostView),
    COMMAND(ShowAskForNotificationsPermissionView),
    COMMAND(ShowContextForSelectedLandView),
    COMMAND(ShowDailyRewardView),
    COMMAND(ShowDestroyBuildingView),
    COMMAND(ShowDmView),
    COMMAND(ShowEmptyLandView),
    COMMAND(ShowFAQ),
    COMMAND(ShowGameUpdatedView),
    COMMAND(ShowGlobalBuildListView),
    COMMAND(ShowGovernorInventoryView),
    COMMAND(ShowGovernorInventoryViewNormalMode),
    COMMAND(ShowGovernorSubselectorViewOverGovernorView),
    COMMAND(ShowGuideQuestOverviewUiView),
    COMMAND(ShowLandToClaim),
    COMMAND(ShowNeutralVillageQuestView),
    COMMAND(ShowPlaceToBuild),
    COMMAND(ShowResetGameView),
    COMMAND(ShowResourceLinkView),
    COMMAND(ShowResourceProductionListFood),
    COMMAND(ShowResourceProductionListMaterial),
    COMMAND(ShowResourceProductionListScience),
    COMMAND(ShowSaveSlotListView),
    COMMAND(ShowSettingsView),
    COMMAND(ShowShop),
    COMMAND(ShowStash),
    COMMAND(ShowTechTreeView),
    COMMAND(ShowVillageTileSwapView),
};
#undef COMMAND

bool FromText(std::string_view text, Command& command) {
    const auto* found = std::ranges::find(kCommands, text, &Command::name);
    if (found == std::end(kCommands)) throw std::invalid_argument("game/widgets/UiCall.cpp lists the commands");
    command = *found;
    return true;
}

/// Opens a view when its button is clicked: `PlainButton("Research") + UiCall(ShowTechTreeView)`.
class UiCall final : public engine::View {
public:
    Command command;

    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            UiController* ui = UiController::Instance();
            if (ui && command.call) command.call(*ui);
        });
    }

private:
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<UiCall> kUiCall{"UiCall", {{"command", &UiCall::command}}};

}  // namespace
}  // namespace game
