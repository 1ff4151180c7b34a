#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "game/lib/SceneSingleton.h"
#include "game/uplink/Background.h"
#include "game/uplink/DeveloperAuthenticatedCredentials.h"
#include "game/uplink/Messages.h"
#include "game/uplink/SyncedDataset.h"

namespace game {

/// The way to the backend. It knows who the player is, and by which id and password the backend finds his save; the two
/// follow him to all his machines as records of the dataset "PlayerInfo". Whatever it does with the backend is an
/// action, and one runs at a time. An invoke is one call of the backend's function, whichever backend was chosen; it is
/// made only in the state Ready.
class AwsUplink final : public SceneSingleton<AwsUplink> {
public:
    enum class InitState {
        Uninitialized,            // the identity must be fetched
        Error,                    // never entered
        ErrorCredentialsExpired,  // until the game comes back from a pause or the player signs in anew
        GettingIdQueued,
        GettingId,
        NeedSync,
        Syncing,
        Ready,
    };
    struct Outcome {
        int call = 0;  // as EnqueueInvoke numbered it
        std::string result;
        RequestError error;
    };

    engine::Event<const Outcome&> InvokeCompleted;
    /// Or the password.
    engine::Event<> SaveIdChanged;

    void OnCreated() override;
    void OnPaused(bool paused) override;
    void OnDestroyed() override;

    /// `pack` answers what is sent, on the call's own thread, and once more when the call has to be repeated.
    int EnqueueInvoke(std::function<std::string()> pack);
    /// None of the calls so far is made or repeated any more, and none has an outcome.
    void DiscardInvokes();

    /// While a sync runs nobody can say which password will stand after it.
    bool CanChangePassword() const { return state_ != InitState::Syncing; }
    /// The game is another slot from now on: the one with this password, or a new one. Answers false, and changes
    /// nothing, while it cannot.
    bool ChangeSavegamePassword(std::optional<std::string> password = {});
    /// The backend does not know the save: another machine may have changed id or password.
    void RequestSync();
    void ClearSaveId();
    void ClearCredentials() { credentials_->ClearCredentials(); }
    void ClearCredentialsAndWipeCache() { credentials_->ClearIdentityCache(); }
    /// For developers: the backend refuses the player for the third time.
    void ForceAuthLost();

    const std::string& SaveId() const { return saveId_; }
    const std::string& SavePw() const { return savePw_; }
    InitState State() const { return state_; }
    bool IsReady() const { return state_ == InitState::Ready; }
    bool IsInErrorState() const;
    static bool DeviceIsOnline();
    bool IsBusyOrHasQueuedActions() const;
    /// Empty until it is known.
    std::string GetUserId() const { return credentials_->CachedIdentity(); }
    std::string GetUserIdForUi() const;
    /// One line for reports, without a secret.
    std::string GetStatusDebug() const;
    /// Whether the device's clock is more than 15 minutes off.
    bool HasClockSkew() const;

private:
    struct WaitingAction {
        const char* name;
        void (AwsUplink::*run)();
    };
    struct InvokeData {
        int number;
        std::function<std::string()> pack;
        bool refused = false;    // it waits to be made again under a better sign-in
        bool discarded = false;  // it is under way, and ends there
    };

    static std::string NameOf(InitState state);
    void SetState(InitState state);
    void Check();
    void ExecuteOrEnqueueAction(WaitingAction action);
    void Begin(WaitingAction action, std::string_view how);
    void EndAction();

    // The identity: AwsUplink.cpp.
    void EnqueueGetIdCommand();
    void GetId();
    void OnIdentityChanged(const std::string& before, const std::string& now);
    void OnAuthTokenUpdated(const std::string& provider, const std::string& token);
    void OnAuthTokenRemoved(const std::string& provider);
    void FinishSignIn();
    void BecomePlayer();
    void LeavePlayer();
    bool IsSaveAwaited() const;
    void FollowBackend();
    void Restart();
    void HandleAuthError();
    bool HandleExpiredCredentials(const BackendReply& failure);
    void ResetAuthErrors();
    void OnNoAnswer();
    void OnAnswer() { silences_ = 0; }
    void TellReports() const;
    void CreateSaveId();
    void AdoptSave(std::string id, std::string password);
    void PutSaveIntoDataset();

    void OpenPlayerInfo();

    // The dataset: AwsUplinkSync.cpp.
    void EnqueueSync();
    void SyncAsync();
    void OnSyncAnswer(const BackendReply& reply);
    void OnSyncSuccess();
    void OnSyncFailure(const BackendReply& failure);
    void Resolve(const std::vector<SyncedDataset::Conflict>& conflicts);
    void Merge(const std::vector<std::string>& names);
    void OnMergeAnswer(const std::string& name, const BackendReply& reply);

    // Calls: AwsUplinkCalls.cpp.
    void ProcessFromInvokeQueue();
    void PerformInvoke();
    void OnInvoked(int attempt, const BackendReply& reply);
    void AbandonInvoke();
    void Report(RequestError error, std::string result = {});
    void WarmUp();
    /// Calls the backend with the player's credentials, on a thread of its own.
    void Call(std::string name, std::string_view path, std::function<std::string()> body,
              std::function<void(const BackendReply&)> then);

    std::shared_ptr<DeveloperAuthenticatedCredentials> credentials_;
    std::optional<SyncedDataset> playerInfo_;
    Background background_;

    std::string saveId_, savePw_, userId_;
    InitState state_ = InitState::Uninitialized;
    int run_ = 0;  // rises when the identity begins anew: answers for the one before are of no use

    std::deque<WaitingAction> actions_;
    bool busy_ = false;
    const char* busyWith_ = "";
    float busySince_ = 0;

    std::deque<InvokeData> invokes_;  // a call stays in it until its outcome is known
    bool invoking_ = false;           // the first one is under way
    int lastInvoke_ = 0, attempt_ = 0;
    float invokedAt_ = 0;

    float lastGetId_ = 0, authCooldownEnds_ = 0;
    int silences_ = 0;    // calls in a row that had no answer
    float nextSync_ = 0;  // after one that failed
    int authErrors_ = 0, credentialsExpiredRetries_ = 0, syncRounds_ = 0, merges_ = 0;
    bool isSyncLogWanted_ = false;  // after a conflict: the next good sync reports what led to it
};

extern template class SceneSingleton<AwsUplink>;

}  // namespace game
