#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

std::string ToBase64(std::string_view bytes);
/// None when the text is not Base64; white space is passed over.
std::optional<std::string> FromBase64(std::string_view text);

std::array<uint8_t, 20> Sha1(std::string_view bytes);
/// 32 bytes.
std::string Sha256(std::string_view bytes);
/// Two lower-case digits for each byte.
std::string ToHexadecimal(std::string_view bytes);

std::string Gzip(std::string_view bytes, int level = 6);

struct Unzipped {
    std::string bytes;       // all that could be read, also before an error
    std::string_view error;  // empty when the stream was whole
};
/// Stops with an error at `limit` bytes, so that a small hostile text cannot fill the memory.
Unzipped Gunzip(std::string_view bytes, size_t limit = size_t{256} << 20);

}  // namespace engine
