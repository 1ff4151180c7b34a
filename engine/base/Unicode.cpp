#include "engine/base/Unicode.h"

#include <wctype.h>

namespace engine {

char32_t TakeCharacter(std::string_view& utf8) {
    constexpr char32_t kDamaged = 0xFFFD;
    const auto first = static_cast<unsigned char>(utf8.front());
    utf8.remove_prefix(1);
    if (first < 0x80) return first;

    const int following = first >= 0xF0 && first < 0xF5 ? 3 : first >= 0xE0 ? 2 : first >= 0xC2 ? 1 : 0;
    if (following == 0 || first >= 0xF5 || utf8.size() < static_cast<size_t>(following)) return kDamaged;
    char32_t character = first & (0x3F >> following);
    for (int i = 0; i < following; ++i) {
        const auto next = static_cast<unsigned char>(utf8[i]);
        if ((next & 0xC0) != 0x80) return kDamaged;
        character = character << 6 | (next & 0x3F);
    }
    const bool tooLong = character < (following == 1 ? 0x80u : following == 2 ? 0x800u : 0x10000u);
    if (tooLong || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) return kDamaged;
    utf8.remove_prefix(following);
    return character;
}

void AppendCharacter(std::string& utf8, char32_t character) {
    const auto tail = [&](int shift) { utf8 += static_cast<char>(0x80 | (character >> shift & 0x3F)); };
    if (character < 0x80) {
        utf8 += static_cast<char>(character);
    } else if (character < 0x800) {
        utf8 += static_cast<char>(0xC0 | character >> 6);
        tail(0);
    } else if (character < 0x10000) {
        utf8 += static_cast<char>(0xE0 | character >> 12);
        tail(6);
        tail(0);
    } else {
        utf8 += static_cast<char>(0xF0 | character >> 18);
        tail(12);
        tail(6);
        tail(0);
    }
}

char32_t ToUpper(char32_t character) {
    static const locale_t kUnicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (kUnicode) return towupper_l(character, kUnicode);
    return character >= 'a' && character <= 'z' ? character - 32 : character;
}

}  // namespace engine
