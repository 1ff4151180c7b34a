#pragma once
#include <limits>
#include <string>

#include "engine/base/Event.h"
#include "engine/time/Routine.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Signs the player in and hands on the code that proves it. Until its set-up is done, with a sign-in or without, the
/// backend is not called. "Gplay" and "GooglePlay" in these names stand for the sign-in with the player's key
/// (KeySignIn).
class AccountHandler final : public SceneSingleton<AccountHandler> {
public:
    static constexpr const char* kProvider = "key";

    engine::Event<const std::string& /*provider*/, const std::string& /*token*/> AuthTokenUpdated;
    engine::Event<const std::string& /*provider*/> AuthTokenRemoved;
    engine::Event<> InitComplete;

    void Setup();
    bool IsSetUp() const { return googlePlayDone_; }

    void GplayLogin(bool fromUi, bool silent);
    void GplayLogout();
    /// Signs out and in again.
    engine::Routine DoRelogin();
    void Relogin() { StartRoutine(DoRelogin()); }
    /// The backend has refused the code.
    void RefreshTokensBecauseTheyDidntWork();

    /// Empty without one that can be used.
    static std::string GetGplayAuthCode();
    /// Unless the player has signed out or declined.
    static bool GooglePlayWantsToBeLoggedIn();
    static bool IsGplayLoggedIn();
    /// A sign-in was started and has never come to its end, not even in an earlier run.
    static bool HasGPlayLoginAttempt();

    // While it is suspended the player stays signed in, but the backend does not hear of it.
    static bool IsGooglePlaySuspended();
    static void SuspendTokens();
    static void UnsuspendGPlay();

    void OnPaused(bool paused) override;

private:
    static constexpr float kNever = std::numeric_limits<float>::lowest();

    void Authenticate(bool silent);
    void OnLoginResult(bool success, const std::string& error);
    void Complete();
    void RequestFreshCode();
    void OnFreshCode();
    void OnGotAccessToken(const std::string& provider, std::string token);

    bool googlePlayDone_ = false, performingGoogleLogin_ = false;
    float requestingGplayAuthTime_ = kNever;
    int emptyCodes_ = 0;  // in a row
};

}  // namespace game
