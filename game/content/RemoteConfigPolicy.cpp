/*
 * Keeps the state and value of each experiment in the preferences and writes the chosen variant
 * into the balance data. A stored remote value takes part once the state allows it, and
 * RecordActivation moves the state to Active when that value is still the remote one. Apply then
 * prepares balance data that are about to be used, for active experiments only, while
 * ActivateValue changes the data already in use. All decisions go through GetState and GetValue,
 * so nothing is cached here.
 */
#include "game/content/RemoteConfigPolicy.h"

#include <cmath>
#include <stdexcept>

#include "engine/storage/Preferences.h"
#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"

namespace game {
namespace {

using namespace ContentVersionManager;

/// The castle's sixth stretch of levels costs half.
bool HalveCastleCost(BalanceData& data, bool isNew) {
    constexpr size_t kEntry = 5;
    constexpr double kUsual = 1'140'000, kHalf = 570'000;
    if (!data.IsLoaded() || data.DataVersion < FIRST_CONTENT_VERSION_WITH_EXPERIMENTS ||
        data.DataVersion > LAST_CONTENT_VERSION_WITH_CASTLE_COST_EXPERIMENT)
        return false;

    auto* const curves = data.BuildCostBaseTable.Find(BuildingType::Castle);
    if (!curves || curves->empty() || curves->front().LevelEntries.size() <= kEntry)
        throw std::runtime_error("Mismatch");
    double& cost = curves->front().LevelEntries[kEntry].BaseCost;
    // Both prices are accepted, so the variant can be applied again or switched back on the same
    // data. Any other price means the table is not the one this experiment knows, and it is left
    // unwritten.
    if (std::abs(cost - kUsual) > 1 && std::abs(cost - kHalf) > 1) throw std::runtime_error("Mismatch");
    // The usual price is written too, which undoes an earlier halving.
    cost = isNew ? kHalf : kUsual;
    return true;
}

/// The castle's seventh level needs a reset before it.
bool AskForPrestige(BalanceData& data, bool isNew) {
    if (!data.IsLoaded() || data.DataVersion < FIRST_CONTENT_VERSION_WITH_EXPERIMENTS) return false;
    data.MinPrestigeForCastleLevel7 = isNew ? 15 : 0;
    return true;
}

}  // namespace

// The values follow the order of the struct's fields. The first two policies share one apply
// function and differ in their keys and names, so each keeps its own state.
const RemoteConfigPolicy RemoteConfigPolicyEarlyGameBalance1{
    "early_balance_1", "exp_egb1_s", "exp_egb1_v", "Exp_Egb1", "EGB1", true, HalveCastleCost};
const RemoteConfigPolicy RemoteConfigPolicyEarlyGameBalance2{
    "early_balance_2", "exp_egb2_s", "exp_egb2_v", "Exp_Egb2", "Egb2", true, HalveCastleCost};
const RemoteConfigPolicy RemoteConfigPolicyForceResetForCastle7{
    "force_castle_7_reset", "exp_fc7r_s", "exp_fc7r_v", "Exp_FrcCstl7Reset", "FC7", false, AskForPrestige};

RemoteConfigPolicy::State RemoteConfigPolicy::GetState() const {
    return static_cast<State>(engine::Preferences::Main().GetInt(STATE_KEY));
}

void RemoteConfigPolicy::PersistState(State state) const {
    // An unchanged state causes neither a log entry nor a save.
    if (state == GetState()) return;
    Logger::Debug(Format("RemoteConfig_{0}State: {1}", name, static_cast<int>(state)));
    engine::Preferences::Main().SetInt(STATE_KEY, static_cast<int>(state));
    engine::Preferences::Main().Save();
}

// Sets the value without saving; the save at the end of RecordActivation also covers it.
void RemoteConfigPolicy::PersistRemoteValue(int value) const { engine::Preferences::Main().SetInt(VALUE_KEY, value); }

int RemoteConfigPolicy::GetValue() const {
    const State state = GetState();
    // In the other states a stored value may exist but is ignored, and the default of 0 counts.
    const bool hasValue = state == State::NotStartedHasRemoteConfig || state == State::Active;
    return hasValue ? engine::Preferences::Main().GetInt(VALUE_KEY) : VALUE_DEFAULT;
}

void RemoteConfigPolicy::RecordActivation(int storedValue, int remoteValue) const {
    // A stored 1 with a remote 1 activates; a stored 1 with a remote 0 leaves the state as it was.
    // The event is sent once, because after the change to Active this condition no longer holds.
    if (GetState() == State::NotStartedHasRemoteConfig && storedValue != REMOTE_VALUE_NOT_IN_TEST &&
        storedValue == remoteValue) {
        Analytics::LogEvent(ACTIVATION_EVENT_NAME, "bab", storedValue);
        PersistState(State::Active);
    }
    engine::Preferences::Main().Save();
}

bool RemoteConfigPolicy::ActivateValue() const {
    bool applied = false;
    // The state is not checked here: without a usable value GetValue gives 0, and the usual
    // numbers are written.
    BalanceTools::ChangeActive([&](BalanceData& data) { applied = apply(data, GetValue() == 1); });
    return applied;
}

std::span<const RemoteConfigPolicy* const> RemoteConfigPolicies::All() {
    static constexpr const RemoteConfigPolicy* kAll[] = {&RemoteConfigPolicyEarlyGameBalance1,
                                                         &RemoteConfigPolicyEarlyGameBalance2,
                                                         &RemoteConfigPolicyForceResetForCastle7};
    return kAll;
}

bool RemoteConfigPolicies::NewGuideQuestsActive() {
    return RemoteConfigPolicyEarlyGameBalance1.GetValue() == 1 || RemoteConfigPolicyEarlyGameBalance2.GetValue() == 1;
}

void RemoteConfigPolicies::Apply(BalanceData& data) {
    const auto apply = [&data](const RemoteConfigPolicy& policy) {
        if (policy.IsInExperiment()) policy.apply(data, policy.GetValue() == 1);
        // Answers whether the player is in the experiment, not whether the data changed. An active
        // first experiment therefore keeps the second from overwriting the price, even if its own
        // apply did nothing.
        return policy.IsInExperiment();
    };
    // Both change the same price.
    if (!apply(RemoteConfigPolicyEarlyGameBalance1)) apply(RemoteConfigPolicyEarlyGameBalance2);
    apply(RemoteConfigPolicyForceResetForCastle7);
}

}  // namespace game
