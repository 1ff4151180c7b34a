#include "game/uplink/Backend.h"

#include <algorithm>

#include "engine/storage/Encoding.h"
#include "game/lib/Schema.h"

namespace game {

bool Identity::IsSecret(std::string_view text) {
    return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

std::string Identity::Of(std::string_view secret) {
    std::string guid = engine::ToHexadecimal(engine::Sha256(secret)).substr(0, 32);
    for (const size_t place : {20, 16, 12, 8}) guid.insert(place, "-");
    return std::string(kRegion) + ':' + guid;
}

void CustomIdentityRequest::Describe(Schema& d) {
    d("GServerAuthCode", GServerAuthCode);
    d("CurrentIdentity", CurrentIdentity);
}

void CustomIdentityResponse::Describe(Schema& d) {
    d("IdentityId", IdentityId);
    d("Token", Token);
}

void CredentialsRequest::Describe(Schema& d) {
    d("IdentityId", IdentityId);
    d("Proof", Proof);
}

void CredentialsResponse::Describe(Schema& d) {
    d("Credentials", Credentials);
    d("Expiration", Expiration);
    d("ServerTime", ServerTime);
}

void DatasetRecord::Describe(Schema& d) {
    d("Key", Key);
    d("Value", Value);
    d("SyncCount", SyncCount);
    d("DeviceTime", DeviceTime);
}

void DatasetRequest::Describe(Schema& d) {
    d("Name", Name);
    d("Changed", Changed);
    d("Delete", Delete);
}

void DatasetResponse::Describe(Schema& d) {
    d("Records", Records);
    d("Created", Created);
    d("Merged", Merged);
}

}  // namespace game
