#include "backend/service/Texts.h"

#include "engine/base/Unicode.h"
#include "game/lib/CompressionUtil.h"

namespace backend {
namespace {

constexpr char kPacked = '~';  // begins neither JSON nor a save

}  // namespace

std::string Plain(std::string_view text, int longest) {
    std::string plain;
    for (int length = 0; !text.empty() && length < longest;) {
        const char32_t character = engine::TakeCharacter(text);
        if (character < 0x20 || (character >= 0x7F && character < 0xA0)) continue;
        engine::AppendCharacter(plain, character);
        ++length;
    }
    return plain;
}

std::string Stored(std::string text) {
    constexpr size_t kShort = 1000;
    if (text.size() <= kShort) return text;
    std::string packed = kPacked + game::CompressionUtil::CompressToBase64(text);
    return packed.size() < text.size() / 2 ? packed : text;
}

std::string Restored(std::string text) {
    if (!text.starts_with(kPacked)) return text;
    return game::CompressionUtil::DecompressFromBase64(std::string_view(text).substr(1));
}

}  // namespace backend
