#include "game/uplink/KeySignIn.h"

#include <optional>

#include "engine/storage/Preferences.h"
#include "game/uplink/Backend.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/DeveloperAuthenticatedCredentials.h"

namespace game {
namespace {

constexpr const char *kKey = "Key", *kServerBefore = "Key.ServerBefore";

struct KeyLine {
    std::string key, server;
};
std::optional<KeyLine> offered;

std::optional<KeyLine> Parsed(std::string_view line) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const size_t begin = line.find_first_not_of(kBlanks);
    if (begin == std::string_view::npos) return {};
    line = line.substr(begin, line.find_last_not_of(kBlanks) + 1 - begin);
    const size_t at = line.find('@');
    if (at == std::string_view::npos) return {};
    const std::string_view key = line.substr(0, at), server = line.substr(at + 1);
    if (!Identity::IsSecret(key) || !BackendChoice::IsServer(server)) return {};
    return KeyLine{std::string(key), std::string(server)};
}

}  // namespace

std::unique_ptr<SignInService>& SignInService::Current() {
    static std::unique_ptr<SignInService> service = std::make_unique<KeySignIn>();
    return service;
}

std::string KeySignIn::Line() {
    if (BackendChoice::IsBuiltIn()) return {};
    const std::string key = engine::Preferences::Secrets().GetString(kKey);
    return (key.empty() ? DeveloperAuthenticatedCredentials::OwnSecret() : key) + '@' + BackendChoice::Address();
}

bool KeySignIn::IsLine(std::string_view text) { return Parsed(text).has_value(); }

bool KeySignIn::Offer(std::string_view line) {
    offered = Parsed(line);
    return offered.has_value();
}

void KeySignIn::Authenticate(bool, Result result) {
    engine::Preferences& secrets = engine::Preferences::Secrets();
    if (const auto line = std::exchange(offered, std::nullopt)) {
        if (ServerAuthCode().empty()) secrets.SetString(kServerBefore, BackendChoice::Address());
        secrets.SetString(kKey, line->key);
        BackendChoice::Choose(line->server);
    }
    signedIn_ = !ServerAuthCode().empty();
    result(signedIn_, signedIn_ ? "" : "There is no key");
}

void KeySignIn::Forget() {
    if (ServerAuthCode().empty()) return;
    engine::Preferences& secrets = engine::Preferences::Secrets();
    const std::string before = secrets.GetString(kServerBefore);
    secrets.Delete(kKey);
    secrets.Delete(kServerBefore);
    BackendChoice::Choose(before);
}

std::string KeySignIn::UserId() const { return signedIn_ ? Identity::Of(ServerAuthCode()) : ""; }

std::string KeySignIn::ServerAuthCode() const { return engine::Preferences::Secrets().GetString(kKey); }

}  // namespace game
