#include "engine/base/ResetEvent.h"
#include "tests/game/uplink/SmallBackend.h"

namespace game {
namespace {

using testing::ElementsAre;

/// Calls that take as long as the test wants.
class UplinkThreadTests : public UplinkFixture {
protected:
    UplinkThreadTests() { Background::AnswersInTheNextFrame() = false; }
    ~UplinkThreadTests() override {
        release.Set();
        engine::Workers::End(std::chrono::seconds(5));
        Background::AnswersInTheNextFrame() = true;
    }
    template <class Condition>
    void PassUntil(Condition isReached) {
        for (int i = 0; i < 4000 && !isReached(); ++i) {
            Pass(0.25);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_TRUE(isReached());
    }
    int Bundles() {
        const std::lock_guard lock(backend.mutex);
        return static_cast<int>(backend.bundles.size());
    }
    void KeepSilentOnce() {
        const std::lock_guard lock(backend.mutex);
        backend.answers.push_back([this](const RequestBundle& bundle) {
            release.Wait();
            return SmallBackend::Packed(SmallBackend::AnswerTo(bundle));
        });
    }

    engine::ResetEvent release{engine::ResetEvent::Kind::Manual};
};

TEST_F(UplinkThreadTests, WhatIsNeverAnsweredIsSentAgainAndALateAnswerIsIgnored) {
    StartGame();
    PassUntil([] { return Queue().LastLoginResponse() != nullptr; });
    KeepSilentOnce();
    Ask(RequestType::GetSlotList, "a");
    const int before = Bundles();
    PassUntil([&] { return Bundles() == before + 1; });
    Pass(100);
    EXPECT_EQ(Bundles(), before + 1);
    PassUntil([this] { return !outcomes.empty(); });
    EXPECT_EQ(Bundles(), before + 2);
    Ask(RequestType::GetSlotList, "b");
    release.Set();
    PassUntil([this] { return outcomes.size() == 2; });
    Pass(5);
    EXPECT_THAT(outcomes, ElementsAre("a:", "b:"));
}

TEST_F(UplinkThreadTests, ADiscardedCallRunsOutAndTheNextOneFollows) {
    StartGame();
    PassUntil([] { return Queue().LastLoginResponse() != nullptr; });
    KeepSilentOnce();
    Ask(RequestType::GetSlotList, "old");
    const int before = Bundles();
    PassUntil([&] { return Bundles() == before + 1; });
    Queue().DiscardTransmissions();
    Ask(RequestType::LoadGame, "new");
    Pass(3);
    release.Set();
    PassUntil([this] { return outcomes.size() == 2; });
    EXPECT_THAT(outcomes, ElementsAre("old:Discarded.", "new:"));
    EXPECT_EQ(Bundles(), before + 2);
}

TEST_F(UplinkThreadTests, TheGameMayEndWhileACallIsUnderWay) {
    StartGame();
    PassUntil([] { return Queue().LastLoginResponse() != nullptr; });
    KeepSilentOnce();
    Ask(RequestType::GetSlotList, "a");
    const int before = Bundles();
    PassUntil([&] { return Bundles() == before + 1; });
    EndGame();
    release.Set();
    MainThreadDispatcher::Main().ProcessQueue();
    EXPECT_TRUE(outcomes.empty());
}

}  // namespace
}  // namespace game
