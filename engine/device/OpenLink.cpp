#include "engine/device/OpenLink.h"

#include <SDL2/SDL.h>
#include <algorithm>
#include <string>

#include "engine/base/Log.h"

namespace engine {

bool IsSafeLink(std::string_view address) {
    // Everything outside of plain visible characters must have been percent-encoded.
    if (!std::ranges::all_of(address, [](char c) { return c > ' ' && c < 0x7f && c != '"' && c != '\\' && c != '`'; }))
        return false;
    static constexpr std::string_view kSchemes[] = {"https://", "http://", "mailto:"};
    return std::ranges::any_of(kSchemes, [&](std::string_view scheme) {
        const auto isSame = [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a + 32 : a) == b; };
        return address.size() > scheme.size() &&
               std::equal(scheme.begin(), scheme.end(), address.begin(), [&](char s, char a) { return isSame(a, s); });
    });
}

bool OpenLink(std::string_view address) {
    if (!IsSafeLink(address)) {
        Log::Warning("A link was not followed: it is no web or mail address");
        return false;
    }
    // The address is one argument of the desktop's opener; no shell reads it.
    return SDL_OpenURL(std::string(address).c_str()) == 0;
}

std::string EscapeForLink(std::string_view text, std::string_view more) {
    static constexpr char kDigits[] = "0123456789ABCDEF";
    std::string escaped;
    for (const char c : text) {
        const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
        if (isLetter || std::string_view("-_.~").find(c) != std::string_view::npos || more.find(c) != more.npos) {
            escaped += c;
        } else {
            const auto byte = static_cast<unsigned char>(c);
            (escaped += '%').append({kDigits[byte >> 4], kDigits[byte & 15]});
        }
    }
    return escaped;
}

bool OpenFile(const std::filesystem::path& file) {
    const std::string address = "file://" + EscapeForLink(std::filesystem::absolute(file).string(), "/");
    return SDL_OpenURL(address.c_str()) == 0;
}

}  // namespace engine
