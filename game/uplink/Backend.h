#pragma once
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "engine/time/DateTime.h"

namespace game {

class Schema;

/// Everything that the game asks of its backend goes through this one function. It runs on the thread of the call,
/// several at once, and may take as long as it likes. `main` plugs in the one inside the game or a server.
struct BackendRequest {
    std::string_view path;    // one of BackendPaths
    std::string credentials;  // as CredentialsResponse gave them; empty where none are needed
    std::string body;
    std::stop_token stop;  // nobody waits for the answer any more
};

/// The body of a failure is its message, for the log and for those who tell kinds of failures apart.
struct BackendReply {
    int status = 0;
    std::string body;

    static constexpr int kOk = 200, kNoAnswer = 0;
    static constexpr int kInvalidParameter = 400;
    static constexpr int kNotAuthorized = 401;  // credentials that are missing, unknown or somebody else's
    static constexpr int kExpired = 403;        // with the text below
    static constexpr int kNotFound = 404;       // no such path, or nobody with this identity
    static constexpr std::string_view kExpiredText = "The retrieved credentials have already expired";
};
using Backend = std::function<BackendReply(const BackendRequest&)>;

namespace BackendPaths {

// Without credentials.
inline constexpr std::string_view kIdentity = "/prod/identity";        // PUT: CustomIdentityRequest
inline constexpr std::string_view kCountry = "/prod/country";          // GET: {"country":"DE"}
inline constexpr std::string_view kCredentials = "/prod/credentials";  // PUT: CredentialsRequest
// With them.
inline constexpr std::string_view kDataset = "/prod/dataset";          // PUT: DatasetRequest
inline constexpr std::string_view kFunction = "/prod/wqj-prod-ApiV1";  // PUT: an envelope with a RequestBundle

}  // namespace BackendPaths

/// A player is known by a secret of 128 bits, written as 32 hexadecimal digits. Whoever hears it can tell the identity
/// without having met the player: "REGION:GUID", cut from the secret's SHA-256.
namespace Identity {

inline constexpr std::string_view kRegion = "home";

bool IsSecret(std::string_view text);
std::string Of(std::string_view secret);

}  // namespace Identity

/// Exchanges a player's key for an identity.
struct CustomIdentityRequest {
    std::string GServerAuthCode;  // the secret
    std::string CurrentIdentity;  // not used

    void Describe(Schema& d);
};
/// Comes as {"D": "..."}, with this as plain JSON in it. A refused key is answered with a text that contains
/// "invalid_grant", and no failure.
struct CustomIdentityResponse {
    std::string IdentityId;
    std::string Token;  // a JSON Web Token that ends in a day ("exp")

    void Describe(Schema& d);
};

/// Exchanges the proof of an identity for what opens the other paths for an hour.
struct CredentialsRequest {
    std::string IdentityId;
    std::string Proof;  // the token of a CustomIdentityResponse, or the secret itself

    void Describe(Schema& d);
};
struct CredentialsResponse {
    std::string Credentials;
    engine::DateTimeOffset Expiration;
    engine::DateTimeOffset ServerTime;

    void Describe(Schema& d);
};

struct DatasetRecord {
    std::string Key, Value;
    int64_t SyncCount = 0;  // how often the backend has changed it; 0: it has never met it
    engine::DateTimeOffset DeviceTime;

    void Describe(Schema& d);
};
/// Tells the backend the records that have changed on the device. It takes each one whose SyncCount is its own, and
/// counts one up; the others stay as they are.
struct DatasetRequest {
    std::string Name;
    std::vector<DatasetRecord> Changed;
    bool Delete = false;  // the whole dataset

    void Describe(Schema& d);
};
struct DatasetResponse {
    std::vector<DatasetRecord> Records;  // all that the backend has now
    engine::DateTimeOffset Created;
    std::vector<std::string> Merged;  // datasets of other identities that have become this player's

    void Describe(Schema& d);
};

}  // namespace game
