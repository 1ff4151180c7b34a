#pragma once
#include <span>
#include <string>
#include <string_view>

#include "game/lib/EnumNames.h"

namespace game {

struct BalanceData;

/// An experiment with the balance. The first start of a new player decides which variant he gets, and he keeps it.
struct RemoteConfigPolicy {
    enum class State {
        NoConfig = 0,
        StartedBeforeConfigWasAvailable = 1,
        StartedInOldVersion = 2,        // not in the experiment, for good
        NotStartedHasRemoteConfig = 3,  // has a value, and was not told to use it
        Active = 4,
    };
    static constexpr int VALUE_DEFAULT = 0, REMOTE_VALUE_NOT_IN_TEST = -1;

    std::string_view VALUE_VAR;             // among the remote settings
    std::string_view STATE_KEY, VALUE_KEY;  // among the preferences
    std::string_view ACTIVATION_EVENT_NAME;
    std::string_view name;  // in the log
    bool changesGuideQuests;
    /// Gives the balance data the variant. Answers false, and changes nothing, where they lack what it is about.
    bool (*apply)(BalanceData& data, bool isNew);

    State GetState() const;
    void PersistState(State state) const;
    void PersistRemoteValue(int value) const;
    /// The variant; 0 for those who are not in the experiment.
    int GetValue() const;
    bool IsInExperiment() const { return GetState() == State::Active; }
    void RecordOfferedInOldVersion() const { PersistState(State::StartedInOldVersion); }
    /// The value that was stored holds if it is still the remote one.
    void RecordActivation(int storedValue, int remoteValue) const;
    /// The same as `apply`, for the balance data that are active.
    bool ActivateValue() const;
};

extern const RemoteConfigPolicy RemoteConfigPolicyEarlyGameBalance1, RemoteConfigPolicyEarlyGameBalance2,
    RemoteConfigPolicyForceResetForCastle7;

namespace RemoteConfigPolicies {

std::span<const RemoteConfigPolicy* const> All();
/// Whether the player gets the new guide quests.
bool NewGuideQuestsActive();
/// For balance data that are about to become active.
void Apply(BalanceData& data);

}  // namespace RemoteConfigPolicies
}  // namespace game
