#include "game/uplink/Uplink.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

using testing::ElementsAre;
using testing::SizeIs;
using enum RequestType;

class UplinkTests : public UplinkFixture {
protected:
    UplinkTests() {
        StartGame();
        Pass(3);
        EXPECT_TRUE(Link().IsReady());
    }
};

TEST_F(UplinkTests, WhatIsQueuedTogetherTravelsTogetherAndInOrder) {
    Queue().RequestTransmissionAllowed = false;
    Ask(CopySaveSlot, "a");
    Ask(GetSlotList, "b");
    Pass(5);
    EXPECT_THAT(backend.bundles, SizeIs(1));  // the login that followed from the new save id
    Queue().RequestTransmissionAllowed = true;
    Pass(1);
    ASSERT_THAT(backend.bundles, SizeIs(2));
    const RequestBundle& bundle = backend.bundles.back();
    EXPECT_EQ(bundle.Id, 2);
    EXPECT_EQ(bundle.SaveId, Link().SaveId());
    EXPECT_EQ(bundle.Pw, Link().SavePw());
    EXPECT_EQ(bundle.Version, 347);
    ASSERT_THAT(bundle.Requests, SizeIs(2));
    EXPECT_EQ(bundle.Requests[1].Id, 3);
    EXPECT_THAT(outcomes, ElementsAre("a:", "b:"));
    EXPECT_EQ(Queue().LastSeenServerTime(), SmallBackend::Time());
}

TEST_F(UplinkTests, EveryCallbackHearsOfEveryFaultyAnswer) {
    const auto change = [](auto change) -> SmallBackend::Answer {
        return [change](const RequestBundle& bundle) {
            ResponseBundle answer = SmallBackend::AnswerTo(bundle);
            change(answer);
            return SmallBackend::Packed(answer);
        };
    };
    const auto reply = [](BackendReply reply) -> SmallBackend::Answer {
        return [reply](const auto&) { return reply; };
    };
    const std::string empty = "Received empty or invalid response: ";
    const struct {
        SmallBackend::Answer answer;
        std::string first, second;
    } cases[] = {
        {change([](auto& a) { a.Id = 0; }), "Couldn't deserialize responseBundle",
         "Couldn't deserialize responseBundle"},
        {change([](auto& a) { a.Id += 1; }), "Unexpected response bundle", "Unexpected response bundle"},
        {change([](auto& a) { a.Responses.reset(); }), "No responses", "No responses"},
        {change([](auto& a) { a.Responses->pop_back(); }), "", "not enough responses"},
        {change([](auto& a) { a.Responses->back().Id = 1; }), "", "Unexpected response"},
        {change([](auto& a) { a.ServerTime = {}; }), "", ""},
        {reply({200, "{\"errorMessage\":\"x Task timed out after 3.00 seconds\"}"}), "Lambda timeout",
         "Lambda timeout"},
        {reply({200, "{\"D\":\"\"}"}), empty + "{\"D\":\"\"}", empty + "{\"D\":\"\"}"},
        {reply({200, "{\"D\":\"!\"}"}), "Couldn't deserialize responseBundle", "Couldn't deserialize responseBundle"},
        {reply({500, "oh"}), "oh", "oh"},
        {reply({0, "no way"}), "no way", "no way"},
    };
    for (const auto& [answer, first, second] : cases) {
        outcomes.clear();
        backend.answers = {answer};
        Ask(CopySaveSlot, "a");
        Ask(GetSlotList, "b");
        Pass(2);
        EXPECT_THAT(outcomes, ElementsAre("a:" + first, "b:" + second));
        EXPECT_EQ(Queue().LastSeenServerTime(), SmallBackend::Time());
    }
}

TEST_F(UplinkTests, ADiscardEndsWhatIsUnderWayOnceAndForAll) {
    ASSERT_TRUE(Queue().LastLoginResponse());
    // In the middle of the answers, by the first of them.
    Queue().Queue().AddRequest(CopySaveSlot, std::make_shared<RequestData>(),
                               [this](const Request&, const RequestError&) {
                                   Queue().DiscardTransmissions();
                                   Ask(LoadGame, "after");
                               });
    Ask(GetSlotList, "b");
    Pass(2);
    EXPECT_THAT(outcomes, ElementsAre("b:Discarded.", "after:"));
    EXPECT_FALSE(Queue().LastLoginResponse()) << "the next game may be another save";

    // In the queue; what the callbacks ask for then is dropped.
    outcomes.clear();
    Queue().Queue().AddRequest(CopySaveSlot, std::make_shared<RequestData>(),
                               [this](const Request&, const RequestError&) { Ask(LoadGame, "dropped"); });
    Ask(GetSlotList, "b");
    Queue().Queue().AddRequest(DeleteSaveSlot, std::make_shared<RequestData>());
    const size_t before = backend.bundles.size();
    Queue().DiscardTransmissions();
    Pass(2);
    EXPECT_THAT(outcomes, ElementsAre("b:Discarded."));
    EXPECT_THAT(backend.bundles, SizeIs(before));
}

TEST_F(UplinkTests, AFailedLoginIsRepeatedAfterLongerAndLongerWaits) {
    const auto logins = [this] { return std::ssize(backend.bundles); };
    const auto before = logins();
    backend.answers.assign(3, [](const auto&) { return BackendReply{500, "x"}; });
    Queue().SendInitialLogin(true);
    Pass(2);
    EXPECT_EQ(logins(), before + 1);
    Pass(1);  // 2 s have passed, the next wait is 4 s
    EXPECT_EQ(logins(), before + 2);
    Pass(5);  // 8 s
    EXPECT_EQ(logins(), before + 3);
    Pass(6);
    EXPECT_EQ(logins(), before + 3);
    engine::Scenes::TellPaused(false);
    Pass(1);
    EXPECT_EQ(logins(), before + 4);
    EXPECT_TRUE(Queue().LastLoginResponse());

    Queue().SendInitialLogin(false);
    Pass(2);
    EXPECT_EQ(logins(), before + 4);
    engine::Clock::Main().DriveByHand(engine::Clock::Main().Now() - engine::TimeSpan::FromSeconds(7200));
    Queue().SendInitialLogin(false);
    Pass(2);
    EXPECT_EQ(logins(), before + 5);
}

TEST_F(UplinkTests, ARefusedCallIsRepeatedWithTheSamePayloadUntilTheSignInIsRenewed) {
    backend.faults[std::string(BackendPaths::kFunction)] = {{401, "no"}, {404, "nobody"}};
    Ask(GetSlotList, "a");
    Pass(4);
    const std::string password = Link().SavePw();
    EXPECT_TRUE(outcomes.empty());
    Pass(60);
    EXPECT_THAT(outcomes, ElementsAre("a:"));
    EXPECT_EQ(backend.bundles.back().Pw, password);
    EXPECT_TRUE(Link().IsReady());
}

TEST_F(UplinkTests, ExpiredCredentialsAreRenewedOnceAndThenWaitForThePlayer) {
    const BackendReply expired{BackendReply::kExpired, std::string(BackendReply::kExpiredText)};
    backend.faults[std::string(BackendPaths::kFunction)] = {expired, {200, ""}};
    Ask(GetSlotList, "a");
    Pass(20);
    EXPECT_THAT(outcomes, ElementsAre("a:" + expired.body));
    EXPECT_TRUE(Link().IsReady());

    backend.faults[std::string(BackendPaths::kFunction)] = {expired};
    Ask(GetSlotList, "b");
    Pass(20);
    EXPECT_TRUE(Link().IsInErrorState());
    Ask(GetSlotList, "c");
    Pass(20);
    EXPECT_THAT(outcomes, SizeIs(2));
    engine::Scenes::TellPaused(false);
    Pass(20);
    EXPECT_EQ(outcomes.back(), "c:");
}

TEST_F(UplinkTests, TheCountryIsAskedForUntilItIsKnown) {
    EXPECT_EQ(Queue().Country().Country(), "DE");
    EndGame();
    backend.country = "";
    StartGame();
    Pass(5);
    backend.country = "BE";
    Pass(4);
    EXPECT_FALSE(Queue().Country().IsLootBoxRestriced());
    Pass(5);
    EXPECT_TRUE(Queue().Country().IsLootBoxRestriced());
    EXPECT_EQ(engine::Preferences::Main().GetString("Country"), "BE");
}

}  // namespace
}  // namespace game
