#include "engine/storage/Encoding.h"

#include <limits>
#include <openssl/sha.h>
#include <stdexcept>
#include <zlib.h>

namespace engine {
namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/// The value of each character, -1 for what is none.
constexpr std::array<int8_t, 256> kValues = [] {
    std::array<int8_t, 256> values{};
    values.fill(-1);
    for (size_t i = 0; i < kAlphabet.size(); ++i) values[static_cast<uint8_t>(kAlphabet[i])] = static_cast<int8_t>(i);
    return values;
}();

constexpr int kGzipForm = 15 + 16;  // the largest window, with a gzip header and trailer

Bytef* AsInput(std::string_view bytes) { return reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data())); }

}  // namespace

std::string ToBase64(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        uint32_t group = 0;
        for (size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? static_cast<uint8_t>(bytes[i + k]) : 0);
        for (size_t k = 0; k < 4; ++k) text += k <= count ? kAlphabet[group >> (18 - 6 * k) & 63] : '=';
    }
    return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3);
    uint32_t group = 0;
    size_t characters = 0, padding = 0;
    for (const char c : text) {
        if (c == ' ' || (c >= '\t' && c <= '\r')) continue;
        const int value = kValues[static_cast<uint8_t>(c)];
        if (c == '=') {
            ++padding;
        } else if (value < 0 || padding > 0) {
            return {};
        }
        group = group << 6 | static_cast<uint32_t>(std::max(value, 0));
        if (++characters % 4 != 0) continue;
        if (padding > 2) return {};
        for (size_t k = 0; k < 3 - padding; ++k) bytes += static_cast<char>(group >> (16 - 8 * k) & 255);
        if (padding > 0) padding = 3;  // nothing may follow
    }
    if (characters % 4 != 0) return {};
    return bytes;
}

std::array<uint8_t, 20> Sha1(std::string_view bytes) {
    std::array<uint8_t, 20> digest;
    SHA1(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), digest.data());
    return digest;
}

std::string Sha256(std::string_view bytes) {
    std::string digest(SHA256_DIGEST_LENGTH, '\0');
    SHA256(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), reinterpret_cast<uint8_t*>(digest.data()));
    return digest;
}

std::string ToHexadecimal(std::string_view bytes) {
    std::string digits;
    for (const char byte : bytes) {
        digits += "0123456789abcdef"[static_cast<uint8_t>(byte) >> 4];
        digits += "0123456789abcdef"[static_cast<uint8_t>(byte) & 15];
    }
    return digits;
}

std::string Gzip(std::string_view bytes, int level) {
    z_stream stream{};
    if (deflateInit2(&stream, level, Z_DEFLATED, kGzipForm, 8, Z_DEFAULT_STRATEGY) != Z_OK) throw std::bad_alloc();
    std::string packed(deflateBound(&stream, bytes.size()), '\0');
    stream.next_in = AsInput(bytes);
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    size_t in = bytes.size(), out = packed.size();
    int result = Z_OK;
    while (result == Z_OK) {  // zlib counts in 32 bits
        const auto pieceIn = static_cast<uInt>(std::min<size_t>(in, 1 << 30));
        const auto pieceOut = static_cast<uInt>(std::min<size_t>(out, 1 << 30));
        stream.avail_in = pieceIn;
        stream.avail_out = pieceOut;
        result = deflate(&stream, pieceIn == in ? Z_FINISH : Z_NO_FLUSH);
        in -= pieceIn - stream.avail_in;
        out -= pieceOut - stream.avail_out;
    }
    deflateEnd(&stream);
    packed.resize(packed.size() - out);
    return packed;
}

Unzipped Gunzip(std::string_view bytes, size_t limit) {
    Unzipped result;
    z_stream stream{};
    if (inflateInit2(&stream, kGzipForm) != Z_OK) throw std::bad_alloc();
    std::array<char, 64 << 10> piece;
    size_t in = bytes.size();
    stream.next_in = AsInput(bytes);
    for (int state = Z_OK; state != Z_STREAM_END;) {
        const auto pieceIn = static_cast<uInt>(std::min<size_t>(in, 1 << 30));
        stream.avail_in = pieceIn;
        stream.next_out = reinterpret_cast<Bytef*>(piece.data());
        stream.avail_out = piece.size();
        state = inflate(&stream, Z_NO_FLUSH);
        in -= pieceIn - stream.avail_in;
        const size_t made = piece.size() - stream.avail_out, room = limit - result.bytes.size();
        result.bytes.append(piece.data(), std::min(made, room));
        if (made > room) {
            result.error = "unpacks to more than is allowed";
        } else if (state == Z_BUF_ERROR) {
            result.error = "ends too early";
        } else if (state != Z_OK && state != Z_STREAM_END) {
            result.error = "is not whole gzip data";
        }
        if (!result.error.empty()) break;
    }
    inflateEnd(&stream);
    return result;
}

}  // namespace engine
