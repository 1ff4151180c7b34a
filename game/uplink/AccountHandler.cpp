#include "game/uplink/AccountHandler.h"

#include <algorithm>

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/SignInService.h"

namespace game {
namespace {

constexpr const char *kAttempt = "AH.GPGLoginAttempt", *kSignedOut = "-";
constexpr float kBetweenRequests = 15;
const std::string kStoredCode = std::string("AH.") + AccountHandler::kProvider;
const std::string kSuspended = kStoredCode + ".Suspended2", kSuspendedBefore = kStoredCode + ".Suspended";

engine::Preferences& Preferences() { return engine::Preferences::Main(); }

void MarkAttempt(bool runs) {
    runs ? Preferences().SetInt(kAttempt, 1) : Preferences().Delete(kAttempt);
    Preferences().Save();
}

/// The code is a secret.
std::string StoredCode() { return engine::Preferences::Secrets().GetString(kStoredCode); }
void StoreCode(const std::string& code) {
    if (StoredCode() == code) return;
    engine::Preferences::Secrets().SetString(kStoredCode, code);
    engine::Preferences::Secrets().Save();
}

/// Older versions kept tokens in the place of the code.
bool IsWebToken(const std::string& code) { return code.starts_with("eyJ") && std::ranges::count(code, '.') == 2; }

float Now() { return engine::Clock::Main().Time(); }

}  // namespace

void AccountHandler::Setup() {
    Logger::Debug("Gplay Setup");
    if (!GooglePlayWantsToBeLoggedIn()) {
        Logger::Debug("Skipping GPlay Login");
        Complete();
        if (HasGPlayLoginAttempt()) MarkAttempt(false);
        return;
    }
    GplayLogin(false, false);
    if (!IsGooglePlaySuspended()) return;
    Logger::Debug("Gplay is suspended.");
    Complete();
}

void AccountHandler::Complete() {
    if (googlePlayDone_) return;
    googlePlayDone_ = true;
    InitComplete.Raise();
}

void AccountHandler::GplayLogin(bool fromUi, bool silent) {
    googlePlayDone_ = false;
    Logger::Debug("Gplay Login");
    if (fromUi) AwsUplink::Instance()->ClearCredentials();
    Authenticate(silent);
}

/// The mark is for a service that never calls back; most do at once, and nothing needs to be written.
void AccountHandler::Authenticate(bool silent) {
    performingGoogleLogin_ = true;
    SignInService::Current()->Authenticate(silent,
                                           [self = engine::Handle(this)](bool success, const std::string& error) {
                                               if (self) self->OnLoginResult(success, error);
                                           });
    if (performingGoogleLogin_) MarkAttempt(true);
}

void AccountHandler::OnLoginResult(bool success, const std::string& error) {
    performingGoogleLogin_ = false;
    if (HasGPlayLoginAttempt()) MarkAttempt(false);
    Logger::Debug(std::string("Gplay Login Result: ") + (success ? "True" : "False") + " | " + error);
    const SignInService& service = *SignInService::Current();
    Logger::Debug(std::string("Gplay Id Auth Code: ") + (service.ServerAuthCode().empty() ? "EMPTY" : ""));
    Logger::Debug("Gplay User Id: " + service.UserId());
    if (success) {
        OnGotAccessToken(kProvider, service.ServerAuthCode());
    } else if (error.find("canceled") != std::string::npos) {
        StoreCode(kSignedOut);
    }
    Complete();
    if (success && !IsGooglePlaySuspended() && GetGplayAuthCode().empty()) RequestFreshCode();
}

void AccountHandler::GplayLogout() {
    SignInService::Current()->SignOut();
    StoreCode(kSignedOut);  // first: from here on the next start would go on with it
    SignInService::Current()->Forget();
    AuthTokenRemoved.Raise(kProvider);
}

engine::Routine AccountHandler::DoRelogin() {
    SignInService::Current()->SignOut();
    co_await engine::Until([] { return !IsGplayLoggedIn(); });
    co_await engine::NextFrame();
    GplayLogin(false, false);
}

void AccountHandler::RefreshTokensBecauseTheyDidntWork() {
    if (!googlePlayDone_ || GetGplayAuthCode().empty()) {
        Logger::Debug("Token refresh skipped.");
        return;
    }
    Logger::Debug("Token refresh requested.");
    RequestFreshCode();
}

void AccountHandler::RequestFreshCode() {
    if (Now() - requestingGplayAuthTime_ < kBetweenRequests) return;
    if (!IsGplayLoggedIn()) {
        Logger::Debug("Not requesting authcode because not authenticated.");
        return;
    }
    requestingGplayAuthTime_ = Now();
    Logger::Debug("Requesting new authcode...");
    SignInService::Current()->RenewServerAuthCode([] {
        MainThreadDispatcher::Main().Enqueue([] {
            if (AccountHandler* self = Instance()) self->OnFreshCode();
        });
    });
}

void AccountHandler::OnFreshCode() {
    const std::string code = SignInService::Current()->ServerAuthCode();
    requestingGplayAuthTime_ = kNever;
    if (!code.empty()) {
        emptyCodes_ = 0;
        Logger::Debug("Got another auth:");
        OnGotAccessToken(kProvider, code);
        return;
    }
    Logger::Debug("Got another authcode: EMPTY");
    if (++emptyCodes_ == 1) {
        RequestFreshCode();
    } else {
        CallLater(kBetweenRequests, [this] { RequestFreshCode(); });
    }
}

void AccountHandler::OnGotAccessToken(const std::string& provider, std::string token) {
    if (token.empty()) {
        token = StoredCode() == kSignedOut ? "" : StoredCode();
        Logger::Debug(std::string("Got no token, replacing with stored: ") + (token.empty() ? "EMPTY" : ""));
    } else {
        StoreCode(token);
    }
    if (!IsGooglePlaySuspended()) AuthTokenUpdated.Raise(provider, token);
}

std::string AccountHandler::GetGplayAuthCode() {
    const std::string code = StoredCode();
    return IsGooglePlaySuspended() || code == kSignedOut || IsWebToken(code) ? "" : code;
}

bool AccountHandler::GooglePlayWantsToBeLoggedIn() { return StoredCode() != kSignedOut; }
bool AccountHandler::IsGplayLoggedIn() { return SignInService::Current()->IsSignedIn(); }
bool AccountHandler::HasGPlayLoginAttempt() { return Preferences().GetInt(kAttempt) == 1; }
bool AccountHandler::IsGooglePlaySuspended() { return Preferences().GetInt(kSuspended) == 1; }

void AccountHandler::SuspendTokens() {
    Preferences().SetInt(kSuspended, 1);
    Preferences().Delete(kSuspendedBefore);
    Preferences().Save();
}

void AccountHandler::UnsuspendGPlay() { Preferences().Delete(kSuspended); }

void AccountHandler::OnPaused(bool paused) {
    if (paused || !googlePlayDone_ || performingGoogleLogin_ || GetGplayAuthCode().empty()) return;
    requestingGplayAuthTime_ = kNever;
    Logger::Debug("Request silent login");
    Authenticate(true);
}

}  // namespace game
