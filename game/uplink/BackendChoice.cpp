#include "game/uplink/BackendChoice.h"

#include "engine/net/Http.h"
#include "engine/storage/Preferences.h"

namespace game {
namespace {

constexpr const char* kAddress = "Server";
constexpr double kLongestCall = 130;

Backend& BuiltIn() {
    static Backend backend;
    return backend;
}

engine::Http::Server ServerAt(std::string_view address) {
    const size_t pin = address.find('#');
    return {std::string(address.substr(0, pin)),
            pin == std::string_view::npos ? "" : std::string(address.substr(pin + 1))};
}

/// The same texts over HTTP; credentials travel in a header of their own.
BackendReply CallServer(const engine::Http::Server& server, const BackendRequest& request) {
    engine::Http::Request call{.path = std::string(request.path), .body = request.body, .longestSeconds = kLongestCall};
    if (request.path == BackendPaths::kCountry) call.method = "GET";
    if (!request.credentials.empty()) call.authorization = "Bearer " + request.credentials;
    engine::Http::Reply reply = engine::Http::Call(server, call, request.stop);
    return {reply.status, std::move(reply.body)};
}

}  // namespace

bool BackendChoice::IsServer(std::string_view address) {
    constexpr size_t kPinLength = 44;
    const size_t pin = address.find('#');
    return engine::Http::IsSafe(ServerAt(address)) &&
           (pin == std::string_view::npos || address.size() - pin - 1 == kPinLength);
}

void BackendChoice::SetBuiltIn(Backend backend) { BuiltIn() = std::move(backend); }

void BackendChoice::Choose(std::string address) {
    engine::Preferences& secrets = engine::Preferences::Secrets();
    address.empty() ? secrets.Delete(kAddress) : secrets.SetString(kAddress, std::move(address));
    secrets.Save();
}

std::string BackendChoice::Address() { return engine::Preferences::Secrets().GetString(kAddress); }

Backend BackendChoice::Current() {
    if (const std::string address = Address(); !address.empty()) {
        return [server = ServerAt(address)](const BackendRequest& request) { return CallServer(server, request); };
    }
    if (BuiltIn()) return BuiltIn();
    return [](const BackendRequest&) { return BackendReply{BackendReply::kNoAnswer, "There is no backend"}; };
}

bool BackendChoice::IsReachable() {
    return IsBuiltIn() ? BuiltIn() != nullptr : engine::Http::IsReachable(ServerAt(Address()));
}

}  // namespace game
