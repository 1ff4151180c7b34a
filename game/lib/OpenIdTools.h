#pragma once
#include <string>
#include <string_view>

#include "engine/time/DateTime.h"

namespace game {

/// Reads identity tokens (JSON Web Tokens). The signature is not checked: the answers only tell when to fetch a new
/// one.
namespace OpenIdTools {

/// When the token ends, with the device's offset; the unset moment for one that cannot be read. Neither the token nor
/// any part of it is logged.
engine::DateTimeOffset GetOpenIdTokenTimeOut(std::string_view token, bool silent);

/// Base64 from its variant for addresses. A length that cannot be throws std::invalid_argument.
std::string DecodeBase64Url(std::string_view text);

}  // namespace OpenIdTools
}  // namespace game
