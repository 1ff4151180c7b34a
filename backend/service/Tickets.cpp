#include "backend/service/Tickets.h"

#include <algorithm>
#include <openssl/crypto.h>

#include "engine/storage/Encoding.h"
#include "game/lib/OpenIdTools.h"
#include "game/lib/StringSerializationApi.h"

namespace backend {
namespace {

constexpr std::string_view kHeader = R"({"alg":"HS256","typ":"JWT"})";
constexpr std::string_view kUses[] = {"identity", "calls"};

struct Payload {
    std::string sub, use;
    int64_t exp = 0;  // Unix seconds

    void Describe(game::Schema& d) {
        d("sub", sub);
        d("use", use);
        d("exp", exp);
    }
};

std::string ToBase64Url(std::string_view bytes) {
    std::string text = engine::ToBase64(bytes);
    text.erase(std::ranges::find(text, '='), text.end());
    std::ranges::replace(text, '+', '-');
    std::ranges::replace(text, '/', '_');
    return text;
}

bool AreEqual(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace

std::string Ticket::Write(const Store::Tables& tables) const {
    const Payload payload{identity, std::string(kUses[static_cast<size_t>(use)]), end.ToUnixSeconds()};
    const std::string text =
        ToBase64Url(kHeader) + '.' + ToBase64Url(game::StringSerializationApi::Serialize(payload, true));
    return text + '.' + tables.Sign(text);
}

std::optional<Ticket> Ticket::Read(const Store::Tables& tables, std::string_view text) {
    const size_t payloadBegin = text.find('.') + 1, signature = text.rfind('.') + 1;
    if (payloadBegin == 0 || signature == payloadBegin) return {};
    if (!AreEqual(text.substr(signature), tables.Sign(text.substr(0, signature - 1)))) return {};
    const std::string_view encoded = text.substr(payloadBegin, signature - 1 - payloadBegin);
    const auto payload = game::StringSerializationApi::Deserialize<Payload>(
        engine::FromBase64(game::OpenIdTools::DecodeBase64Url(encoded)).value_or(""));
    return Ticket{payload.use == kUses[0] ? Use::Identity : Use::Calls, payload.sub,
                  engine::DateTimeOffset::FromUnixSeconds(payload.exp)};
}

}  // namespace backend
