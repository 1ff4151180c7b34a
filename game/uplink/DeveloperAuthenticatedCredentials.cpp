#include "game/uplink/DeveloperAuthenticatedCredentials.h"

#include "engine/storage/Preferences.h"
#include "engine/time/DateText.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/OpenIdTools.h"
#include "game/lib/StringSerializationApi.h"
#include "game/uplink/Messages.h"
#include "game/uplink/Secret.h"

namespace game {
namespace {

constexpr const char *kOwnSecret = "Secret", *kIdFromServer = "DAC.Gauth", *kToken = "DAC.GTok",
                     *kIdentity = "DAC.LastIdRsp";
const engine::TimeSpan kTokenReserve = engine::TimeSpan::FromSeconds(3600);
const engine::TimeSpan kShortestCredentials = engine::TimeSpan::FromSeconds(30 * 60);
const engine::TimeSpan kAdjustedCredentials = engine::TimeSpan::FromSeconds(60 * 60);

/// None for a text that is not the record. What it was is not told: it may hold secrets.
template <class Record>
std::optional<Record> Read(std::string_view json) {
    try {
        return StringSerializationApi::Deserialize<Record>(json);
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

std::string DeveloperAuthenticatedCredentials::OwnSecret() {
    engine::Preferences& secrets = engine::Preferences::Secrets();
    std::string secret = secrets.GetString(kOwnSecret);
    if (Identity::IsSecret(secret)) return secret;
    secret = NewSecret(32);
    secrets.SetString(kOwnSecret, secret);
    return secret;
}

DeveloperAuthenticatedCredentials::DeveloperAuthenticatedCredentials(std::string authCode) : ownSecret_(OwnSecret()) {
    const engine::Preferences& secrets = engine::Preferences::Secrets();
    known_.idFromServer = secrets.GetString(kIdFromServer);
    known_.tokenFromServer = secrets.GetString(kToken);
    known_.identity = secrets.GetString(kIdentity);
    known_.authCode = std::move(authCode);
    if (known_.authCode.empty()) return;
    known_.authCodeState = known_.tokenFromServer.empty() ? AuthCodeState::Unused : AuthCodeState::Consumed;
}

DeveloperAuthenticatedCredentials::Known DeveloperAuthenticatedCredentials::Copy() const {
    const std::lock_guard lock(mutex_);
    return known_;
}

bool DeveloperAuthenticatedCredentials::SetAuthCode(std::string code) {
    const std::lock_guard lock(mutex_);
    if (code == known_.authCode) return false;
    // Another code is another player, or one whose tokens do not work.
    known_ = {.authCode = std::move(code), .identity = known_.identity, .clockOffset = known_.clockOffset};
    known_.authCodeState = known_.authCode.empty() ? AuthCodeState::NotSet : AuthCodeState::Unused;
    Logger::Debug("DAC Authcode Set");
    return true;
}

std::string DeveloperAuthenticatedCredentials::CachedIdentity() const { return Copy().identity; }

engine::TimeSpan DeveloperAuthenticatedCredentials::ClockOffset() const { return Copy().clockOffset; }

void DeveloperAuthenticatedCredentials::ClearCredentials() {
    const std::lock_guard lock(mutex_);
    known_.credentials = {};
}

void DeveloperAuthenticatedCredentials::ClearTokens() {
    {
        const std::lock_guard lock(mutex_);
        known_.idFromServer.clear();
        known_.tokenFromServer.clear();
        known_.credentials = {};
        if (!known_.authCode.empty()) known_.authCodeState = AuthCodeState::Unused;
    }
    Store();
}

void DeveloperAuthenticatedCredentials::ClearIdentityCache() {
    {
        const std::lock_guard lock(mutex_);
        known_ = {.clockOffset = known_.clockOffset};
    }
    Store();
}

void DeveloperAuthenticatedCredentials::OnMainThread(std::function<void(DeveloperAuthenticatedCredentials&)> act) {
    MainThreadDispatcher::Main().Enqueue([self = shared_from_this(), act = std::move(act)] { act(*self); });
}

/// The preferences belong to the main thread, and AwsUplink saves them soon.
void DeveloperAuthenticatedCredentials::Store() {
    OnMainThread([](DeveloperAuthenticatedCredentials& self) {
        const Known known = self.Copy();
        engine::Preferences& secrets = engine::Preferences::Secrets();
        const auto store = [&](const char* key, const std::string& value) {
            value.empty() ? secrets.Delete(key) : secrets.SetString(key, value);
        };
        store(kIdFromServer, known.idFromServer);
        store(kToken, known.tokenFromServer);
        store(kIdentity, known.identity);
    });
}

std::string DeveloperAuthenticatedCredentials::RefreshIdentity(const Backend& backend, engine::DateTimeOffset now,
                                                               const std::stop_token& stop) {
    const Known before = Copy();
    const auto isTokenGood = [&] {
        if (before.idFromServer.empty() || before.tokenFromServer.empty()) return false;
        return OpenIdTools::GetOpenIdTokenTimeOut(before.tokenFromServer, true) - now > kTokenReserve;
    };
    std::string identity;
    if (before.authCodeState != AuthCodeState::Unused && isTokenGood()) {
        identity = before.idFromServer;
    } else if (!before.authCode.empty()) {
        identity = AskEndpoint(backend, before, stop);
        if (identity.empty()) identity = before.idFromServer;
    }
    if (identity.empty()) identity = Identity::Of(before.authCode.empty() ? ownSecret_ : before.authCode);

    {
        const std::lock_guard lock(mutex_);
        // Somebody else has signed in meanwhile: the next refresh is his.
        if (known_.authCode != before.authCode) return identity;
        if (known_.identity == identity) return identity;
        known_.identity = identity;
        known_.credentials = {};
    }
    Store();
    OnMainThread([was = before.identity, identity](DeveloperAuthenticatedCredentials& self) {
        if (self.identityChanged) self.identityChanged(was, identity);
    });
    return identity;
}

/// Answers none when the endpoint gives none.
std::string DeveloperAuthenticatedCredentials::AskEndpoint(const Backend& backend, const Known& before,
                                                           const std::stop_token& stop) {
    Logger::Debug("DAC Contacting identity service...");
    const std::string body =
        StringSerializationApi::Serialize(CustomIdentityRequest{before.authCode, before.identity}, true);
    const BackendReply reply =
        backend({.path = BackendPaths::kIdentity, .credentials = {}, .body = body, .stop = stop});
    if (reply.status != BackendReply::kOk) {
        Logger::Error("DAC Didn't get identity");
        return {};
    }
    const bool isRefused = reply.body.find("invalid_grant") != std::string::npos;
    const auto envelope = isRefused ? std::nullopt : Read<JsonEnvelope>(reply.body);
    const auto answer = envelope ? Read<CustomIdentityResponse>(envelope->D) : std::nullopt;
    {
        const std::lock_guard lock(mutex_);
        if (known_.authCode != before.authCode) return {};
        known_.authCodeState = AuthCodeState::Consumed;
        if (answer && !answer->IdentityId.empty()) {
            known_.idFromServer = answer->IdentityId;
            known_.tokenFromServer = answer->Token;
            known_.credentials = {};
        }
    }
    if (isRefused) {
        Logger::Exception(std::runtime_error("invalid grant"));
        OnMainThread([](DeveloperAuthenticatedCredentials& self) {
            if (self.codeRefused) self.codeRefused();
        });
        return {};
    }
    if (!answer || answer->IdentityId.empty()) {
        Logger::Exception(std::runtime_error("The identity service gave no identity"));
        return {};
    }
    Logger::Debug("DAC Got identity: " + answer->IdentityId);
    Store();
    return answer->IdentityId;
}

BackendReply DeveloperAuthenticatedCredentials::Exchange(const Backend& backend, engine::DateTimeOffset now,
                                                         const std::stop_token& stop) {
    const std::string identity = RefreshIdentity(backend, now, stop);
    const Known known = Copy();
    const bool hasToken = !known.tokenFromServer.empty() && known.idFromServer == identity;
    const std::string& secret = known.authCode.empty() ? ownSecret_ : known.authCode;
    const CredentialsRequest request{identity, hasToken ? known.tokenFromServer : secret};
    BackendReply reply = backend({.path = BackendPaths::kCredentials,
                                  .credentials = {},
                                  .body = StringSerializationApi::Serialize(request, true),
                                  .stop = stop});
    if (reply.status != BackendReply::kOk) return reply;
    auto answer = Read<CredentialsResponse>(reply.body);
    if (!answer || answer->Credentials.empty()) return {500, "The credentials cannot be read"};

    const engine::TimeSpan offset =
        answer->ServerTime == engine::DateTimeOffset() ? engine::TimeSpan() : answer->ServerTime - now;
    const engine::DateTimeOffset there = now + offset;
    if (answer->Expiration - there < kShortestCredentials) {
        answer->Expiration = there + kAdjustedCredentials;
        Logger::Debug("DAC Adjusted expiration time to " + ToText(answer->Expiration));
        Logger::Exception(std::runtime_error("Adjusted expiration time"));
    }
    const std::lock_guard lock(mutex_);
    known_.clockOffset = offset;
    if (known_.authCode == known.authCode && known_.identity == identity) known_.credentials = *answer;
    return reply;
}

BackendReply DeveloperAuthenticatedCredentials::Call(const Backend& backend, engine::DateTimeOffset now,
                                                     BackendRequest request) {
    Known known = Copy();
    if (known.credentials.Credentials.empty() || known.credentials.Expiration <= now + known.clockOffset) {
        const BackendReply reply = Exchange(backend, now, request.stop);
        if (reply.status != BackendReply::kOk) return reply;
        known = Copy();
    }
    request.credentials = known.credentials.Credentials;
    return backend(request);
}

}  // namespace game
