#include "game/uplink/AccountHandler.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

class AccountHandlerTests : public UplinkFixture {
protected:
    AccountHandler& Handler() { return *AccountHandler::Instance(); }
};

TEST_F(AccountHandlerTests, WhoDeclinesIsNotAskedAgainAndAFailureIsNoAnswer) {
    EXPECT_FALSE(Handler().IsSetUp());
    StartGame();
    EXPECT_TRUE(Handler().IsSetUp());
    EXPECT_TRUE(AccountHandler::GooglePlayWantsToBeLoggedIn());
    refusal = "UI canceled";
    Handler().GplayLogin(true, false);
    EXPECT_FALSE(AccountHandler::GooglePlayWantsToBeLoggedIn());
    EXPECT_EQ(AccountHandler::GetGplayAuthCode(), "");
    EndGame();
    key = std::string(32, 'b');
    StartGame();
    EXPECT_FALSE(AccountHandler::IsGplayLoggedIn());
    EXPECT_TRUE(Handler().IsSetUp());
}

TEST_F(AccountHandlerTests, FreshCodesAreAskedForOneAtATime) {
    key = std::string(32, 'b');
    StartGame();
    EXPECT_EQ(AccountHandler::GetGplayAuthCode(), key);
    int codes = 0;
    const engine::Subscription listening = Handler().AuthTokenUpdated.Subscribe([&](const auto&...) { ++codes; });
    Handler().RefreshTokensBecauseTheyDidntWork();
    Handler().RefreshTokensBecauseTheyDidntWork();
    EXPECT_EQ(renewals, 1);
    Pass(1);
    EXPECT_EQ(codes, 1);

    // The first empty one is followed by the next at once, later ones after a while.
    key.clear();
    Handler().RefreshTokensBecauseTheyDidntWork();
    Pass(10);
    EXPECT_EQ(renewals, 3);
    Pass(10);
    EXPECT_EQ(renewals, 4);

    AccountHandler::SuspendTokens();
    EXPECT_EQ(AccountHandler::GetGplayAuthCode(), "");
}

TEST_F(AccountHandlerTests, ARefusedKeyIsRenewedAndTheGuestGoesOn) {
    key = std::string(32, 'b');
    backend.faults[std::string(BackendPaths::kIdentity)] = {{200, "{\"error\":\"invalid_grant\"}"}, {500, "x"}};
    StartGame();
    Pass(5);
    EXPECT_EQ(renewals, 1);
    EXPECT_TRUE(Link().IsReady());
    EXPECT_EQ(Link().GetUserId(), Identity::Of(key));
}

}  // namespace
}  // namespace game
