#include "game/uplink/AwsUplink.h"

#include <cmath>

#include "engine/storage/Preferences.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/uplink/AccountHandler.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/PlayersGame.h"
#include "game/uplink/Secret.h"
#include "game/uplink/SignInService.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

using InitState = AwsUplink::InitState;

constexpr float kCheckInterval = 0.5f, kBetweenGetIds = 10, kLongestInvoke = 140, kLongestAction = 300;
constexpr float kAuthCooldown = 5;
constexpr int kAuthErrorsBeforeRelogin = 3;
constexpr double kIdentityHolds = 1.5 * 24 * 3600;
constexpr double kLargestSkew = 15 * 60;

constexpr const char* kStateNames[] = {"Uninitialized",   "Error",     "ErrorCredentialsExpired",
                                       "GettingIdQueued", "GettingId", "NeedSync",
                                       "Syncing",         "Ready"};

float Now() { return engine::Clock::Main().Time(); }
engine::Preferences& Secrets() { return engine::Preferences::Secrets(); }

/// What comes behind the region, so far as it helps to find it in a log.
std::string Short(const std::string& id) {
    const size_t colon = id.find(':');
    return colon == std::string::npos ? id : id.substr(colon + 1, 10);
}

/// The sign-in that stands behind the identity; none for this machine's guest.
std::string Provider() { return AccountHandler::GetGplayAuthCode().empty() ? "" : AccountHandler::kProvider; }

std::string WithoutRegion(const std::string& id) {
    const std::string region = std::string(Identity::kRegion) + ':';
    return id.starts_with(region) ? id.substr(region.size()) : id;
}

}  // namespace

void AwsUplink::OnCreated() {
    SceneSingleton::OnCreated();
    AccountHandler& account = *AccountHandler::Instance();
    credentials_ = std::make_shared<DeveloperAuthenticatedCredentials>(AccountHandler::GetGplayAuthCode());
    credentials_->identityChanged = [this](const auto& before, const auto& now) { OnIdentityChanged(before, now); };
    credentials_->codeRefused = [&account] { account.RefreshTokensBecauseTheyDidntWork(); };
    Keep(account.AuthTokenUpdated.Subscribe([this](const auto&... told) { OnAuthTokenUpdated(told...); }));
    Keep(account.AuthTokenRemoved.Subscribe([this](const auto& provider) { OnAuthTokenRemoved(provider); }));

    OpenPlayerInfo();
    saveId_ = Secrets().GetString(UplinkKeys::kSaveId);
    savePw_ = Secrets().GetString(UplinkKeys::kSavePw);
    Keep(SaveIdChanged.Subscribe([this] { TellReports(); }));
    FinishSignIn();
    EnqueueGetIdCommand();
    CallRepeatedly(2 * kCheckInterval, kCheckInterval, [this] { Check(); });
}

/// Tells of an earlier start that ended in the middle of it.
void AwsUplink::OpenPlayerInfo() {
    if (Secrets().GetInt(UplinkKeys::kOpening) == 1) Analytics::LogEvent("AwsCreateDatasetDeadlock");
    Secrets().SetInt(UplinkKeys::kOpening, 1);
    Secrets().Save();
    playerInfo_.emplace("PlayerInfo");
    Secrets().Delete(UplinkKeys::kOpening);
    Secrets().Save();
}

void AwsUplink::OnDestroyed() {
    credentials_->identityChanged = nullptr;
    credentials_->codeRefused = nullptr;
}

void AwsUplink::OnPaused(bool paused) {
    if (paused) return;
    ResetAuthErrors();
    credentialsExpiredRetries_ = 0;
    nextSync_ = 0;
    if (state_ == InitState::ErrorCredentialsExpired) SetState(InitState::Uninitialized);
}

std::string AwsUplink::NameOf(InitState state) { return kStateNames[static_cast<int>(state)]; }

void AwsUplink::SetState(InitState state) {
    if (state_ == state) return;
    Logger::Debug("AwsUplink: " + NameOf(state));
    state_ = state;
    const bool isNews = state == InitState::NeedSync && Secrets().GetInt(UplinkKeys::kSyncOwed) != 1;
    if (isNews) Secrets().SetInt(UplinkKeys::kSyncOwed, 1);
}

/// Does what is due when nothing else brings the link forward.
void AwsUplink::Check() {
    Secrets().Save();
    if (Now() < authCooldownEnds_ || !AccountHandler::Instance()->IsSetUp()) return;
    const bool idle = !busy_ && actions_.empty();
    if (state_ == InitState::NeedSync && idle) {
        if (DeviceIsOnline() && Now() >= nextSync_) EnqueueSync();
        return;
    }
    if (state_ == InitState::Uninitialized && Now() - lastGetId_ > kBetweenGetIds) {
        if (DeviceIsOnline()) EnqueueGetIdCommand();
        return;
    }
    if (busy_) {
        if (invoking_ && Now() - invokedAt_ > kLongestInvoke) {
            AbandonInvoke();
        } else if (Now() - busySince_ > kLongestAction && busyWith_ != UplinkKeys::kSyncAction) {
            Logger::Exception(std::runtime_error(
                Format("Stuck in busy state for {0} with {1}", Now() - busySince_, std::string(busyWith_))));
            busySince_ = Now();
        }
    }
    if (!busy_ && actions_.empty()) ProcessFromInvokeQueue();
    if (!busy_ && !actions_.empty() && DeviceIsOnline()) {
        busy_ = true;
        EndAction();
    }
}

void AwsUplink::ExecuteOrEnqueueAction(WaitingAction action) {
    const char* const reason = busy_ || !actions_.empty()               ? ": "
                               : !DeviceIsOnline()                      ? " because offline: "
                               : !AccountHandler::Instance()->IsSetUp() ? " because account handler isn't there yet: "
                                                                        : nullptr;
    if (!reason) return Begin(action, "Executing: ");
    Logger::Debug(std::string("Deferring") + reason + action.name);
    actions_.push_back(action);
}

void AwsUplink::Begin(WaitingAction action, std::string_view how) {
    Logger::Debug(std::string(how) + action.name);
    busy_ = true;
    busyWith_ = action.name;
    busySince_ = Now();
    (this->*action.run)();
}

/// Every action ends here, and the next one begins.
void AwsUplink::EndAction() {
    if (!busy_) return Logger::Error("Invalid Busy State");
    busy_ = false;
    if (IsInErrorState() || actions_.empty() || Now() < authCooldownEnds_) return;
    const WaitingAction next = actions_.front();
    actions_.pop_front();
    Begin(next, "Busy: True. Executing deferred: ");
}

void AwsUplink::EnqueueGetIdCommand() {
    SetState(InitState::GettingIdQueued);
    lastGetId_ = Now();
    ExecuteOrEnqueueAction({"GetId", &AwsUplink::GetId});
}

void AwsUplink::GetId() {
    SetState(InitState::GettingId);
    const std::string cached = credentials_->CachedIdentity();
    const std::string lastSync = Secrets().GetString(UplinkKeys::kLastSync);
    const double age = static_cast<double>(engine::Clock::Main().Now().ToUnixSeconds()) - std::atof(lastSync.c_str());
    if (!cached.empty() && std::abs(age) < kIdentityHolds) {
        userId_ = cached;
        TellReports();
        Logger::Debug("Cached Identity Id: " + cached + " Logins: " + Provider());
        if (saveId_.empty() || Secrets().GetInt(UplinkKeys::kSyncOwed) == 1) {
            SetState(InitState::NeedSync);
            EnqueueSync();
        } else {
            SetState(InitState::Ready);
            WarmUp();
        }
        return EndAction();
    }
    background_.Start(
        "Identity",
        [credentials = credentials_, backend = BackendChoice::Current(), now = engine::Clock::Main().Now()](
            const std::stop_token& stop) { return credentials->RefreshIdentity(backend, now, stop); },
        [this, run = run_](const std::string& identity) {
            if (state_ != InitState::GettingId || run != run_) {
                Logger::Debug("GetId result ignored, state was overriden and is now " + NameOf(state_));
                return EndAction();
            }
            Logger::Debug("Identity Id: " + identity + " Logins: " + Provider());
            userId_ = identity;
            TellReports();
            if (saveId_.empty() && !IsSaveAwaited()) CreateSaveId();
            SetState(InitState::NeedSync);
            EnqueueSync();
            EndAction();
        });
}

void AwsUplink::OnIdentityChanged(const std::string& before, const std::string& now) {
    Logger::Debug("Identity Changed from " + before + " to " + now);
    userId_ = now;
    TellReports();
    if (saveId_.empty() && !IsSaveAwaited()) CreateSaveId();
    if (state_ == InitState::Syncing) {
        Logger::Debug("Syncstore is syncing, not changing saveid to " + saveId_);
    } else if (playerInfo_->Get(UplinkKeys::kSaveId) != saveId_) {
        PutSaveIntoDataset();
    } else {
        Logger::Debug("Syncstore saveid stays at: " + saveId_);
    }
    EnqueueSync();
}

void AwsUplink::OnAuthTokenUpdated(const std::string& provider, const std::string& token) {
    Logger::Debug("Auth Updated: " + provider + (token.size() < 6 ? " EMPTY" : ""));
    if (!credentials_->SetAuthCode(token)) return;
    Logger::Debug("Cleared credentials.");
    BecomePlayer();
    ++run_;
    SetState(InitState::Uninitialized);
    lastGetId_ = Now() - kBetweenGetIds;
}

/// Or the sign-out: the program may have ended in the middle of it.
void AwsUplink::FinishSignIn() {
    const bool isIn = !AccountHandler::GetGplayAuthCode().empty(), wasIn = PlayersGame::IsSignedIn();
    if (isIn && !wasIn) return BecomePlayer();
    if (!wasIn || AccountHandler::GooglePlayWantsToBeLoggedIn()) return FollowBackend();
    SignInService::Current()->Forget();
    LeavePlayer();
}

/// The player signs in with his own key here, or as somebody with other games: those of this machine wait for him.
/// Which save is his the next sync tells.
void AwsUplink::BecomePlayer() {
    if (!PlayersGame::IsSignedIn()) {
        PlayersGame::ForgetOwnAside();
        Secrets().SetString(UplinkKeys::kOwnSaveId, saveId_);
        Secrets().SetString(UplinkKeys::kOwnSavePw, savePw_);
    }
    Secrets().SetString(UplinkKeys::kSignedInAt, std::to_string(engine::Clock::Main().Now().ToUnixSeconds()));
    for (const char* key : {UplinkKeys::kLastSync, UplinkKeys::kPasswordChanged}) Secrets().Delete(key);
    FollowBackend();
    Secrets().Delete(UplinkKeys::kOwnSaveWins);
    playerInfo_->Wipe();
    ClearSaveId();
}

void AwsUplink::OnAuthTokenRemoved(const std::string& provider) {
    Logger::Debug("Auth Token Removed: " + provider);
    LeavePlayer();
}

/// This machine's own save comes back.
void AwsUplink::LeavePlayer() {
    FollowBackend();
    Restart();
    Secrets().Delete(UplinkKeys::kOwnSaveWins);
    Secrets().Delete(UplinkKeys::kPasswordChanged);
    Secrets().Delete(UplinkKeys::kSignedInAt);
    const std::string id = Secrets().GetString(UplinkKeys::kOwnSaveId);
    const std::string password = Secrets().GetString(UplinkKeys::kOwnSavePw);
    Secrets().Delete(UplinkKeys::kOwnSaveId);
    Secrets().Delete(UplinkKeys::kOwnSavePw);
    if (id.empty()) return ClearSaveId();
    AdoptSave(id, password);
    PutSaveIntoDataset();
    SaveIdChanged.Raise();
}

/// Another backend knows neither this machine's tokens nor how often it has synced. The player's game is the one here,
/// whatever save the other one last had.
void AwsUplink::FollowBackend() {
    const std::string address = BackendChoice::Address();
    if (Secrets().GetString(UplinkKeys::kLastServer) == address) return;
    Secrets().SetString(UplinkKeys::kLastServer, address);
    credentials_->ClearTokens();
    playerInfo_->ForgetSyncs();
    Secrets().SetInt(UplinkKeys::kOwnSaveWins, 1);
    Secrets().SetInt(UplinkKeys::kSyncOwed, 1);
}

/// The identity begins anew; save id and password stay.
void AwsUplink::Restart() {
    ++run_;
    credentials_->ClearIdentityCache();
    credentials_->SetAuthCode(AccountHandler::GetGplayAuthCode());
    playerInfo_->Wipe();
    Secrets().Delete(UplinkKeys::kLastSync);
    state_ = InitState::Uninitialized;
}

void AwsUplink::HandleAuthError() {
    Logger::Debug(Format("Handle Auth Error. Count: {0}", authErrors_));
    ++authErrors_;
    authCooldownEnds_ = Now() + kAuthCooldown * static_cast<float>(authErrors_);
    AccountHandler& account = *AccountHandler::Instance();
    if (authErrors_ >= kAuthErrorsBeforeRelogin) {
        Logger::Debug("Giving up trying to use an authorized account.");
        if (AccountHandler::IsGplayLoggedIn()) {
            Logger::Debug("Auth error: Relogin");
            account.Relogin();
        } else if (AccountHandler::GooglePlayWantsToBeLoggedIn()) {
            Logger::Debug("Auth error: Try to login in again, because we should be");
            account.GplayLogin(false, false);
        }
    }
    Restart();
    if (!saveId_.empty()) PutSaveIntoDataset();
    if (authErrors_ < kAuthErrorsBeforeRelogin) account.RefreshTokensBecauseTheyDidntWork();
}

void AwsUplink::ForceAuthLost() {
    authErrors_ = kAuthErrorsBeforeRelogin - 1;
    HandleAuthError();
}

void AwsUplink::ResetAuthErrors() {
    authErrors_ = 0;
    authCooldownEnds_ = 0;
}

/// The player hears of it once; the game goes on, and everything is sent when the server is back.
void AwsUplink::OnNoAnswer() {
    if (++silences_ == 1 && !BackendChoice::IsBuiltIn()) Notices::Tell(T("Notification/NoServer"), "warning");
}

/// Answers whether it was such a failure; then it ends the action.
bool AwsUplink::HandleExpiredCredentials(const BackendReply& failure) {
    const auto giveUp = [this](const char* why) {
        Logger::Debug(why);
        SetState(InitState::ErrorCredentialsExpired);
        EndAction();
        Logger::Exception(std::runtime_error(why));
        return true;
    };
    if (failure.status == BackendReply::kInvalidParameter &&
        failure.body.find("valid public provider") != std::string::npos) {
        return giveUp("Something went really wrong, bailing...");
    }
    if (failure.status != BackendReply::kExpired ||
        failure.body.find(BackendReply::kExpiredText) == std::string::npos) {
        return false;
    }
    if (credentialsExpiredRetries_ > 0) return giveUp("Expired credentials, bailing out");
    ++credentialsExpiredRetries_;
    Logger::Exception(std::runtime_error("Expired credentials, restarting process, also forcing lambda call"));
    credentials_->ClearIdentityCache();
    credentials_->SetAuthCode(AccountHandler::GetGplayAuthCode());
    AccountHandler::Instance()->RefreshTokensBecauseTheyDidntWork();
    Call(
        "Warm-up", BackendPaths::kFunction, [] { return std::string(); },
        [](const BackendReply& reply) {
            Logger::Debug(Format("Expired credentials lambda call came back {0}", reply.status));
        });
    SetState(InitState::Uninitialized);
    EndAction();
    return true;
}

/// So that a report can be matched with its save.
void AwsUplink::TellReports() const {
    Analytics::CrashlyticsSetUserId(userId_, saveId_);
    Analytics::SetCrashMetadata("saveid", saveId_);
    Analytics::SetUserId(saveId_);
}

void AwsUplink::CreateSaveId() {
    AdoptSave(userId_, NewSecret(8));
    Logger::Debug("Save Id is now:" + saveId_);
    PutSaveIntoDataset();
    SaveIdChanged.Raise();
}

/// After a sign-in, until the first sync has told which one it is.
bool AwsUplink::IsSaveAwaited() const { return saveId_.empty() && Secrets().Has(UplinkKeys::kSignedInAt); }

/// One write changes both.
void AwsUplink::AdoptSave(std::string id, std::string password) {
    saveId_ = std::move(id);
    savePw_ = std::move(password);
    Secrets().SetString(UplinkKeys::kSaveId, saveId_);
    Secrets().SetString(UplinkKeys::kSavePw, savePw_);
    Secrets().Save();
}

void AwsUplink::PutSaveIntoDataset() {
    Logger::Debug("Setting save Id in syncstore to: " + saveId_);
    playerInfo_->Put(UplinkKeys::kSaveId, saveId_);
    playerInfo_->Put(UplinkKeys::kSavePw, savePw_);
}

bool AwsUplink::ChangeSavegamePassword(std::optional<std::string> password) {
    if (!CanChangePassword()) return false;
    if (password && password->empty()) throw std::invalid_argument("SavePw is empty!");
    savePw_ = password ? std::move(*password) : NewSecret(8);
    PutSaveIntoDataset();
    SetState(InitState::NeedSync);
    Secrets().SetInt(UplinkKeys::kPasswordChanged, 1);
    Secrets().Delete(UplinkKeys::kUploadedTo);
    if (!password) Secrets().Delete(UplinkKeys::kSignedInAt);  // a new game begins, which is the player's
    AdoptSave(saveId_, savePw_);
    return true;
}

void AwsUplink::ClearSaveId() {
    saveId_.clear();
    savePw_.clear();
    Secrets().Delete(UplinkKeys::kSaveId);
    Secrets().Delete(UplinkKeys::kSavePw);
    Secrets().Save();
}

void AwsUplink::RequestSync() {
    Logger::Debug("Resync requested!");
    Secrets().SetInt(UplinkKeys::kSyncOwed, 1);
    if (state_ == InitState::Ready) state_ = InitState::Uninitialized;
}

bool AwsUplink::IsInErrorState() const {
    return state_ == InitState::Error || state_ == InitState::ErrorCredentialsExpired;
}

bool AwsUplink::DeviceIsOnline() { return BackendChoice::IsReachable(); }

bool AwsUplink::IsBusyOrHasQueuedActions() const {
    return busy_ || !invokes_.empty() || !actions_.empty() || !(IsReady() || IsInErrorState());
}

std::string AwsUplink::GetUserIdForUi() const {
    const std::string identity = GetUserId().empty() ? "noid" : WithoutRegion(GetUserId());
    const std::string save = WithoutRegion(saveId_);
    return save.empty() || save == identity ? identity : identity + " | " + save;
}

std::string AwsUplink::GetStatusDebug() const {
    std::string names;
    for (const WaitingAction& action : actions_) names += (names.empty() ? "" : ", ") + std::string(action.name);
    std::string text = NameOf(state_);
    text += " | ActQ: " + names + " | InvQ: " + std::to_string(invokes_.size());
    text += std::string(" | CurInv: ") + (invoking_ ? "Y" : "N") + " | Busy: " + (busy_ ? "Y" : "N");
    if (busy_) text += std::string(" (") + busyWith_ + ") (" + std::to_string(std::lround(Now() - busySince_)) + ")";
    text += " | Creds: " + Provider();
    text += " | uId: " + Short(userId_) + " | saveId: " + Short(saveId_);
    text += std::string(" | acctRdy: ") + (AccountHandler::Instance()->IsSetUp() ? "True" : "False");
    return text + " | online: " + (DeviceIsOnline() ? "LAN" : "NO");
}

bool AwsUplink::HasClockSkew() const {
    const double offset = credentials_->ClockOffset().TotalSeconds();
    if (std::abs(offset) <= kLargestSkew) return false;
    Logger::Debug(Format("Clock offset {0}.", offset));
    return true;
}

template class SceneSingleton<AwsUplink>;

}  // namespace game
