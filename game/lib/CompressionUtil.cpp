#include "game/lib/CompressionUtil.h"

#include <stdexcept>

#include "engine/base/Unicode.h"
#include "engine/storage/Encoding.h"
#include "game/lib/Logger.h"

namespace game {
namespace {

/// Whatever is not a JSON object is stored with every byte changed by this one. It hides nothing; the format has it so.
/// No UTF-8 text begins with '{' afterwards, which is how the reader tells the two apart.
constexpr char kMask = static_cast<char>(0xD7);

std::string MaskedUnlessObject(std::string text) {
    if (!text.starts_with('{')) {
        for (char& c : text) c ^= kMask;
    }
    return text;
}

std::string WithoutDamage(std::string_view text) {
    std::string whole;
    whole.reserve(text.size());
    for (std::string_view rest = text; !rest.empty();) engine::AppendCharacter(whole, engine::TakeCharacter(rest));
    return whole;
}

}  // namespace

std::string CompressionUtil::CompressToBase64(std::string_view text) {
    return engine::ToBase64(engine::Gzip(MaskedUnlessObject(std::string(text))));
}

std::string CompressionUtil::DecompressFromBase64(std::string_view base64, size_t longest) {
    const std::optional<std::string> bytes = engine::FromBase64(base64);
    if (!bytes) throw std::invalid_argument("The text is not Base64");
    if (bytes->empty()) return {};
    engine::Unzipped unzipped = engine::Gunzip(*bytes, longest);
    if (!unzipped.error.empty()) {
        const std::string problem = "The text " + std::string(unzipped.error);
        if (unzipped.bytes.size() == longest) throw std::length_error(problem);
        Logger::Error(problem);
    }
    return WithoutDamage(MaskedUnlessObject(std::move(unzipped.bytes)));
}

}  // namespace game
