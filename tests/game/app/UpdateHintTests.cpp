#include "engine/ui/Template.h"
#include "game/app/GameController.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/AppVersion.h"
#include "game/widgets/UiController.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

/// The game of a player whose backend knows a newer one.
class UpdateHints : public UplinkFixture {
protected:
    void Start(bool isRequired) {
        backend.usualAnswer = [isRequired](const Request& request) -> std::shared_ptr<ResponseData> {
            if (request.Type != RequestType::Login) return nullptr;
            auto login = std::make_shared<LoginResponseData>();
            login->LatestGameVersion = kAppPackageVersion + 1;
            login->UpdateRequired = isRequired;
            return login;
        };
        StartGame();
        engine::SceneObject::Create("Game")->Add<GameController>();
        engine::Template::Instantiate("Interface");
        Pass(5);
        Uplink::Instance()->SendInitialLogin(true);
        Pass(2);
    }
    /// Whether the hint comes once the player has collected what was made while he was away.
    bool IsAsked() {
        GameEventsContext& events = *Contexts::sharedInstance().gameEvents;
        GameEventsEntity* const collected = events.CreateEntity();
        collected->isApplyFastforwardResultEvent(true);
        events.DestroyEntity(collected);
        Pass(2);
        const UiController& ui = *UiController::Instance();
        return ui.CurrentView() && ui.CurrentView() == ui.GameUpdatedView.Get();
    }
};

TEST_F(UpdateHints, ComeOnceADay) {
    Start(false);
    ASSERT_TRUE(IsAsked());
    EXPECT_TRUE(UiController::Instance()->CurrentView()->OnBackButtonPressed());
    UiController::Instance()->HideCurrent();
    EXPECT_FALSE(IsAsked());
}

TEST_F(UpdateHints, CannotBePutOffWhenTheBackendInsists) {
    Start(true);
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(IsAsked());
        EXPECT_FALSE(UiController::Instance()->CurrentView()->OnBackButtonPressed());
        UiController::Instance()->HideCurrent();
    }
}

}  // namespace
}  // namespace game
