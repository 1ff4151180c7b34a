#pragma once
#include <string>
#include <string_view>

namespace game {

/// Packs texts for saves, for the backend and for problem reports: gzip, then Base64. Any thread may use it.
namespace CompressionUtil {

std::string CompressToBase64(std::string_view text);

/// A text that is not Base64 throws std::invalid_argument. Of a damaged stream all that could be read comes back, with
/// a line in the engine's log. One that unpacks to more than `longest` bytes is no text of ours: std::length_error.
std::string DecompressFromBase64(std::string_view base64, size_t longest = size_t{64} << 20);

}  // namespace CompressionUtil
}  // namespace game
