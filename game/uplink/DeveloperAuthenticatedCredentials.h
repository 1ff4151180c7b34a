#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "game/uplink/Backend.h"

namespace game {

/// Who the player is for the backend, and the right to call it in his name.
///
/// This machine's own secret makes him a guest who needs no sign-in. A key from the sign-in, the "auth code", takes its
/// place; the identity endpoint confirms it and gives a token, which is used until an hour before its end. The identity
/// follows from the secret in either case, so it is known while no backend can be reached.
class DeveloperAuthenticatedCredentials : public std::enable_shared_from_this<DeveloperAuthenticatedCredentials> {
public:
    enum class AuthCodeState { NotSet, Unused, Consumed };

    /// With the code of the last run, if the player is still signed in.
    explicit DeveloperAuthenticatedCredentials(std::string authCode);

    // On the main thread:
    /// Made at the first start of this machine.
    static std::string OwnSecret();
    /// Answers whether it is another one. Empty: the player is this machine's guest.
    bool SetAuthCode(std::string code);
    /// Empty until the backend has been asked for the first time.
    std::string CachedIdentity() const;
    /// How far the backend's clock is before the device's.
    engine::TimeSpan ClockOffset() const;
    void ClearCredentials();
    /// Also the token: another backend does not know it.
    void ClearTokens();
    /// The identity and the code, too.
    void ClearIdentityCache();

    // On the threads of calls; `now` is the device's time when they began:
    /// Answers the identity, which is never empty.
    std::string RefreshIdentity(const Backend& backend, engine::DateTimeOffset now, const std::stop_token& stop);
    /// Calls with credentials, which are renewed when they have run out.
    BackendReply Call(const Backend& backend, engine::DateTimeOffset now, BackendRequest request);

    // Told on the main thread; whoever sets them takes them away before he goes.
    std::function<void(const std::string& before, const std::string& now)> identityChanged;
    std::function<void()> codeRefused;

private:
    struct Known {
        std::string authCode, idFromServer, tokenFromServer;
        AuthCodeState authCodeState = AuthCodeState::NotSet;
        std::string identity;  // the last one that a refresh answered
        CredentialsResponse credentials;
        engine::TimeSpan clockOffset;
    };

    Known Copy() const;
    void Store();
    void OnMainThread(std::function<void(DeveloperAuthenticatedCredentials&)> act);
    std::string AskEndpoint(const Backend& backend, const Known& before, const std::stop_token& stop);
    BackendReply Exchange(const Backend& backend, engine::DateTimeOffset now, const std::stop_token& stop);

    std::string ownSecret_;
    mutable std::mutex mutex_;
    Known known_;  // guarded by the mutex
};

}  // namespace game
