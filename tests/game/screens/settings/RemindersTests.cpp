#include <cmath>

#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/widgets/UiController.h"
#include "tests/game/screens/RealmViews.h"

namespace game {
namespace {

TEST_F(RealmViews, TheOfferToRemindEndsWithTheTimeThatItNames) {
    engine::Template::Instantiate("Interface");
    UiController& ui = *UiController::Instance();
    const auto isOpenAt = [&](double eta) {
        contexts->viewModel->ReplaceNextSettlementCost({}, IsBuildCommandExecutable_State{}, {}, {}, eta, 0);
        engine::RunFrame();
        return ui.CurrentView() == ui.AskForNotificationPermissionView.Get();
    };
    contexts->input->ReplaceSelectedGridCell({0, 0});
    isOpenAt(50);
    ui.ShowAskForNotificationsPermissionView();
    EXPECT_TRUE(isOpenAt(0.1));
    EXPECT_TRUE(isOpenAt(NAN)) << "the rates are not known for a moment";
    EXPECT_FALSE(isOpenAt(0));
    EXPECT_FALSE(contexts->input->hasSelectedGridCell()) << "or the next tap on the tile would open nothing";

    for (const double eta : {0.0, double{INFINITY}}) {
        isOpenAt(eta);
        ui.ShowAskForNotificationsPermissionView();
        EXPECT_TRUE(isOpenAt(0)) << "it has named no time";
        ui.HideCurrent();
    }
}

}  // namespace
}  // namespace game
