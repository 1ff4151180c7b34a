#include "engine/Frame.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/content/RemoteConfigPolicy.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/QuestContext.h"
#include "game/lib/MainThreadDispatcherSingleton.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/System.h"
#include "game/services/RemoteConfigSystem.h"
#include "tests/game/HeardEvents.h"
#include "tests/game/Rules.h"

namespace game {

class RemoteConfigSystem;

namespace {

using engine::DateTimeOffset;
using State = RemoteConfigPolicy::State;
using testing::Contains;
using testing::Not;
using testing::StartsWith;

class RemoteConfigTest : public Rules {
protected:
    RemoteConfigTest() {
        engine::Clock::Main().DriveByHand(DateTimeOffset::FromUnixSeconds(1'800'000'000));
        engine::Preferences::Main().DeleteAll();
        MainThreadDispatcherSingleton::EnsureInstance();
        RemoteConfig::isAccountKnown = [] { return true; };
        contexts.appState->SetNtpTimeHandler(&time);
        data->DataVersion = 21;
        data->BuildCostBaseTable[BuildingType::Castle] = {BuildCostInfo{std::vector<BuildCostInfoEntry>(6)}};
        CastleCost() = 1'140'000;
        Activate();
    }
    ~RemoteConfigTest() override {
        End();
        engine::Scenes::UnloadAll();
        engine::Files::Delete(kFile);
        engine::Preferences::Main().DeleteAll();
    }

    double& CastleCost() { return data->BuildCostBaseTable.at(BuildingType::Castle)[0].LevelEntries[5].BaseCost; }
    static double ActiveCastleCost() {
        return BalanceTools::Data().BuildCostBaseTable.at(BuildingType::Castle)[0].LevelEntries[5].BaseCost;
    }

    void Begin(std::string_view settings) {
        engine::Files::Write(kFile, settings);
        system = MakeSystem<RemoteConfigSystem>({contexts, simulation, false});
        dynamic_cast<IInitializeSystem&>(*system).Initialize();
    }
    void End() {
        if (system) dynamic_cast<ITearDownSystem&>(*system).TearDown();
        system.reset();
    }
    static void Play(float seconds) {
        for (float played = 0; played < seconds; played += 0.25f) engine::RunFrame(0.25);
    }

    const std::filesystem::path kFile = engine::Files::DataFolder() / "remote-settings.json";
    HeardEvents heard;
    IdleTimeCalculator time{[] { return engine::Clock::Main().Now(); },
                            [] { return engine::Clock::Main().RealTimeSinceStart(); }};
    FreezableFeature simulation{"Simulation", contexts};
    std::unique_ptr<ISystem> system;
};

TEST_F(RemoteConfigTest, ANewPlayerKeepsTheVariantThatHeGot) {
    time.SetNewTimeFromTrustedSource(engine::Clock::Main().Now());
    Begin(R"({"early_balance_1": 1, "force_castle_7_reset": 1, "resethint_ab1": 3})");
    Play(8);
    EXPECT_THAT(heard.lines, Contains("Exp_Egb1 bab=1"));
    EXPECT_THAT(heard.lines, Contains("Exp_FrcCstl7Reset bab=1"));
    EXPECT_THAT(heard.lines, Contains("Hint_SetConfig Var=3"));
    EXPECT_THAT(heard.lines, Contains("Exp_ResetHint2 bab=3"));
    EXPECT_THAT(heard.lines, Not(Contains(StartsWith("Exp_Egb2")))) << "not in that test";
    EXPECT_EQ(RemoteConfigPolicyEarlyGameBalance2.GetState(), State::NotStartedHasRemoteConfig);
    EXPECT_EQ(BalanceTools::Data().MinPrestigeForCastleLevel7, 15);
    EXPECT_TRUE(contexts.quest->GetEntityWithQuestId("GQ_3rdFoodStore")) << "the new goals follow at once";

    BalanceData next = *data;
    RemoteConfigPolicies::Apply(next);
    EXPECT_EQ(next.BuildCostBaseTable.at(BuildingType::Castle)[0].LevelEntries[5].BaseCost, 570'000);

    End();
    heard.lines.clear();
    Begin(R"({"early_balance_1": 0, "resethint_ab1": 5})");
    Play(8);
    EXPECT_THAT(heard.lines, Contains("Hint_ChangedConfig Var=5"));
    EXPECT_THAT(heard.lines, Not(Contains(StartsWith("Exp_Egb1"))));
    EXPECT_EQ(RemoteConfigPolicyEarlyGameBalance1.GetValue(), 1);

    End();
    engine::Preferences::Main().DeleteAll();
    Begin(R"({"early_balance_2": 0})");
    Play(8);
    EXPECT_THAT(heard.lines, Contains("Exp_Egb2 bab=0"));
}

TEST_F(RemoteConfigTest, OthersAreNotInTheExperiments) {
    contexts.gameMetaState->SetResets(1);
    Begin(R"({"early_balance_1": 1})");
    Play(8);
    EXPECT_EQ(RemoteConfigPolicyEarlyGameBalance1.GetState(), State::StartedInOldVersion);
    EXPECT_EQ(ActiveCastleCost(), 1'140'000);
    EXPECT_THAT(heard.lines, Not(Contains(StartsWith("Exp_"))));
}

TEST_F(RemoteConfigTest, AGameThatEndsDecidesNothingMore) {
    Begin(R"({"early_balance_1": 1})");
    Play(6);  // no trusted time yet
    EXPECT_EQ(RemoteConfigPolicyEarlyGameBalance1.GetState(), State::NotStartedHasRemoteConfig);
    End();
    time.SetNewTimeFromTrustedSource(engine::Clock::Main().Now());
    Play(8);
    EXPECT_EQ(RemoteConfigPolicyEarlyGameBalance1.GetState(), State::NotStartedHasRemoteConfig);
    EXPECT_EQ(ActiveCastleCost(), 1'140'000);
}

TEST_F(RemoteConfigTest, BrokenSettingsLeaveTheGameAsItIs) {
    Begin(R"({"early_balance_1": )");
    Play(8);
    EXPECT_EQ(RemoteConfigPolicyEarlyGameBalance1.GetState(), State::NoConfig);
    EXPECT_TRUE(RemoteConfig::ShouldShowResetHint(contexts)) << "never read";
}

TEST_F(RemoteConfigTest, TheResetHintWaitsForItsDay) {
    struct {
        int value;
        double days;
        bool isShown;
    } const kCases[] = {{-2, 0, true}, {0, 0, true}, {-1, 100, false}, {7, 7.5, true}, {7, 6.9, false}};
    for (const auto& [value, days, isShown] : kCases) {
        engine::Preferences::Main().SetInt("exp_resethint2", value);
        const DateTimeOffset start = engine::Clock::Main().Now() - engine::TimeSpan::FromSeconds(days * 24 * 3600);
        contexts.gameMetaState->ReplaceSaveGameInfo(start, 0, "", false, false, "", {}, {}, std::nullopt, 0, false, {});
        EXPECT_EQ(RemoteConfig::ShouldShowResetHint(contexts), isShown) << value << " after " << days;
    }
}

}  // namespace
}  // namespace game
