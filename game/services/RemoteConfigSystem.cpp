#include "game/services/RemoteConfigSystem.h"

#include <algorithm>

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/RemoteConfigPolicy.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/AnalyticsServices.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/Text.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/SaveGameTools.h"
#include "game/services/RemoteSettings.h"
#include "game/uplink/AccountHandler.h"
#include "game/uplink/AwsUplink.h"

namespace game {
namespace {

constexpr std::string_view kHintVariable = "resethint_ab1";
constexpr std::string_view kHintValue = "exp_resethint2", kHintActive = "exp_resethint2_active";
constexpr int kHintNeverRead = -2, kHintNever = -1, kHintAlways = 0;

engine::Preferences& Preferences() { return engine::Preferences::Main(); }
int GetResetHintValue() { return Preferences().GetInt(kHintValue, kHintNeverRead); }
bool IsInResetHintExperiment() { return Preferences().GetInt(kHintActive) == 1; }
constexpr const char* Word(bool flag) { return flag ? "True" : "False"; }
int RemoteValue(std::string_view key) { return static_cast<int>(RemoteSettings::Main().GetLong(key)); }

/// The running game. Routines hold it, and ask after every wait whether it still runs: its contexts go with it.
struct Session {
    explicit Session(Contexts& running) : contexts(running) {}
    Contexts& contexts;
    bool hasEnded = false;
};
using SessionPtr = std::shared_ptr<Session>;

void Start(engine::Routine routine) { MainThreadDispatcher::Main().ExecuteRoutineOnMainThread(std::move(routine)); }

engine::Routine DecideResetHint(SessionPtr session) {
    co_await engine::Seconds(0.5f);
    if (session->hasEnded) co_return;
    const int value = RemoteValue(kHintVariable);
    if (value != GetResetHintValue())
        Analytics::LogEvent(IsInResetHintExperiment() ? "Hint_ChangedConfig" : "Hint_SetConfig", "Var", value);
    Preferences().SetInt(kHintValue, value);

    co_await engine::Seconds(5);
    const Session* const running = session.get();
    co_await engine::Until([running] { return running->hasEnded || RemoteConfig::isAccountKnown(); });
    if (session->hasEnded) co_return;
    if (!RemoteConfig::IsFirstGame(session->contexts)) {
        Logger::Debug("RemoteConfig: Cancelled, not a new user.");
        co_return;
    }
    Analytics::LogEvent("Exp_ResetHint2", "bab", value);
    Preferences().SetInt(kHintActive, 1);
    Logger::Debug(Format("RemoteConfig: ResetHintAb {0}", value));
}

/// Whether the game has a clock whose time the backend has told.
bool HasTrustedTime(Contexts& contexts) {
    AppStateContext& appState = *contexts.appState;
    return appState.hasNtpTimeHandler() && appState.ntpTimeHandler().TimeCalculator->GetNtpTime().IsTrusted;
}

/// Once for each player. A game that ends in between leaves him outside of the experiment, with the value.
engine::Routine ApplyPolicy(SessionPtr session, const RemoteConfigPolicy& policy) {
    co_await engine::Seconds(5);
    const Session* const running = session.get();
    co_await engine::Until([running] { return running->hasEnded || RemoteConfig::isAccountKnown(); });
    if (session->hasEnded || policy.GetState() != RemoteConfigPolicy::State::NoConfig) co_return;
    if (!RemoteConfig::IsFirstGame(session->contexts)) {
        Logger::Debug(Format("RemoteConfig {0}: Cancelled, not a new user.", policy.name));
        policy.RecordOfferedInOldVersion();
        co_return;
    }
    const int value = RemoteValue(policy.VALUE_VAR);
    policy.PersistRemoteValue(value);
    policy.PersistState(RemoteConfigPolicy::State::NotStartedHasRemoteConfig);
    Logger::Debug(Format("RemoteConfig: {0} {1}", policy.name, value));

    co_await engine::Until([running] { return running->hasEnded || HasTrustedTime(running->contexts); });
    if (session->hasEnded) co_return;
    if (BalanceTools::Data().DataVersion < ContentVersionManager::FIRST_CONTENT_VERSION_WITH_EXPERIMENTS) {
        policy.RecordOfferedInOldVersion();
        co_return;
    }
    policy.RecordActivation(value, RemoteValue(policy.VALUE_VAR));
    if (policy.ActivateValue() && policy.changesGuideQuests && policy.GetValue() == 1)
        CreateNewQuestsSystem::CreateGuideQuests(session->contexts);
}

/// The settings are there, or will not be in this run.
void Fetch(const SessionPtr& session) {
    static constexpr std::pair<std::string_view, int> kDefaults[] = {
        {"stockpile_at_10_bool", 0}, {"adboost_hint_minland_int", 0}, {"balance_ab1", 0},           {kHintVariable, 7},
        {"early_balance_1", -1},     {"early_balance_2", -1},         {"force_castle_7_reset", -1},
    };
    RemoteSettings& settings = RemoteSettings::Main();
    for (const auto& [key, value] : kDefaults) settings.SetDefault(key, value);
    try {
        settings.Fetch();
    } catch (const std::exception& exception) {
        Logger::Exception(exception);
        return;
    }
    settings.Activate();
    Logger::Debug(Format("RemoteConfig Remote data loaded and ready (last fetch time {0}).",
                         engine::ToText(engine::Clock::Main().Now())));
    Start(DecideResetHint(session));
    for (const RemoteConfigPolicy* policy : RemoteConfigPolicies::All()) Start(ApplyPolicy(session, *policy));
}

bool IsReady() { return Analytics::DependencyStatus() == Analytics::kAvailable; }

engine::Routine FetchOnceReady(SessionPtr session) {
    constexpr float kLongest = 60;
    if (!IsReady()) Logger::Debug("RemoteConfig: Services not available, postponing");
    for (float delay = 5; !IsReady() && !session->hasEnded; delay = std::min(2 * delay, kLongest))
        co_await engine::Seconds(delay);
    if (session->hasEnded) co_return Logger::Debug("RemoteConfig: Init cancelled due to shutdown");
    Logger::Debug(Format("RemoteConfig: isInRExp {0} isInEgb1Exp {1} isInEgb2Exp {2} isInFc7Exp {3} isFirstGame {4}",
                         Word(IsInResetHintExperiment()), Word(RemoteConfigPolicyEarlyGameBalance1.IsInExperiment()),
                         Word(RemoteConfigPolicyEarlyGameBalance2.IsInExperiment()),
                         Word(RemoteConfigPolicyForceResetForCastle7.IsInExperiment()),
                         Word(RemoteConfig::IsFirstGame(session->contexts))));
    Fetch(session);
}

}  // namespace

class RemoteConfigSystem final : public IInitializeSystem, public ITearDownSystem {
public:
    explicit RemoteConfigSystem(Contexts& contexts) : session_(std::make_shared<Session>(contexts)) {}

    void Initialize() override {
        Logger::Debug(Format("RemoteConfig: preInit isFirstGame {0} osa {1} didhr {2}",
                             Word(RemoteConfig::IsFirstGame(session_->contexts)),
                             SaveGameTools::GetOnlineSaveAmountCached(), Word(SaveGameTools::DidHardReset())));
        Start(FetchOnceReady(session_));
    }
    void TearDown() override { session_->hasEnded = true; }

private:
    const SessionPtr session_;
};
SYSTEM(RemoteConfigSystem)

std::function<bool()> RemoteConfig::isAccountKnown = [] {
    const AccountHandler* const account = AccountHandler::Instance();
    const AwsUplink* const uplink = AwsUplink::Instance();
    return account && uplink && account->IsSetUp() && uplink->IsReady() && !uplink->IsBusyOrHasQueuedActions();
};

bool RemoteConfig::IsFirstGame(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const bool hasReset = meta.hasResets() && meta.resets().Value != 0;
    return !hasReset && !CreateNewQuestsSystem::IsTutorialComplete(contexts) && !SaveGameTools::DidHardReset() &&
           SaveGameTools::GetOnlineSaveAmountCached() == 0;
}

bool RemoteConfig::ShouldShowResetHint(Contexts& contexts) {
    constexpr double kSecondsPerDay = 24 * 3600;
    const int days = GetResetHintValue();
    if (days == kHintNeverRead || days == kHintAlways) return true;
    if (days == kHintNever) return false;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasSaveGameInfo()) return days < 0;
    const engine::DateTimeOffset now = ContextsExt::GetCheckedTime(contexts).value_or(engine::Clock::Main().Now());
    return (now - meta.saveGameInfo().SaveStart).TotalSeconds() / kSecondsPerDay > days;
}

}  // namespace game
