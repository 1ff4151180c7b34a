#include "game/lib/OpenIdTools.h"

#include <algorithm>
#include <stdexcept>

#include "engine/storage/Encoding.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "game/lib/DetailedException.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

struct JwtPayload {
    int64_t exp = 0;  // Unix seconds

    void Describe(Schema& d) { d("exp", exp); }
};

engine::DateTimeOffset ReadTimeOut(std::string_view payload) {
    const std::optional<std::string> json = engine::FromBase64(OpenIdTools::DecodeBase64Url(payload));
    if (!json) throw std::invalid_argument("The payload is not Base64");
    constexpr int64_t kLatest = 253'402'300'799;  // the end of the year 9999
    const int64_t seconds = std::max<int64_t>(StringSerializationApi::Deserialize<JwtPayload>(*json).exp, 0);
    if (seconds > kLatest) throw std::out_of_range("No date is that late");
    engine::DateTimeOffset end = engine::DateTimeOffset::FromUnixSeconds(seconds);
    end.offsetMinutes = engine::Clock::Main().Now().offsetMinutes;
    return end;
}

}  // namespace

std::string OpenIdTools::DecodeBase64Url(std::string_view text) {
    std::string base64(text);
    std::ranges::replace(base64, '_', '/');
    std::ranges::replace(base64, '-', '+');
    if (base64.size() % 4 == 1) throw std::invalid_argument("Couldnt url decode base64");
    while (base64.size() % 4 != 0) base64 += '=';
    return base64;
}

engine::DateTimeOffset OpenIdTools::GetOpenIdTokenTimeOut(std::string_view token, bool silent) {
    if (std::ranges::count(token, '.') != 2) return {};
    const size_t first = token.find('.'), second = token.rfind('.');
    try {
        const engine::DateTimeOffset end = ReadTimeOut(token.substr(first + 1, second - first - 1));
        if (!silent) Logger::Debug("JWT Exp: " + ToText(end));
        return end;
    } catch (const std::exception& failure) {
        Logger::Debug("Couldn't unpack token" + ExceptionExtensions::ToDetailedString(failure));
        return {};
    }
}

}  // namespace game
