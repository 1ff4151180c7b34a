#include "engine/device/Image.h"

#include <array>
#include <cstring>
#include <stdexcept>
#include <string_view>
#include <zlib.h>

#include "engine/storage/Files.h"

namespace engine {
namespace {

void AppendNumber(std::string& out, uint32_t value) {
    for (const int shift : {24, 16, 8, 0}) out += static_cast<char>(value >> shift & 255);
}

void AppendChunk(std::string& out, std::string_view name, std::string_view data) {
    AppendNumber(out, static_cast<uint32_t>(data.size()));
    const size_t checked = out.size();
    out += name;
    out += data;
    const auto* bytes = reinterpret_cast<const Bytef*>(out.data() + checked);
    AppendNumber(out, static_cast<uint32_t>(crc32(0, bytes, static_cast<uInt>(out.size() - checked))));
}

}  // namespace

std::string EncodePng(const Image& image) {
    const size_t rowSize = static_cast<size_t>(image.width) * 4;
    std::string rows;
    rows.reserve((rowSize + 1) * static_cast<size_t>(image.height));
    for (int y = 0; y < image.height; ++y) {
        rows += '\1';  // each byte follows as its difference from the pixel to the left
        const auto* row = reinterpret_cast<const uint8_t*>(image.pixels.data()) + static_cast<size_t>(y) * rowSize;
        for (size_t i = 0; i < rowSize; ++i) rows += static_cast<char>(row[i] - (i < 4 ? 0 : row[i - 4]));
    }

    uLongf size = compressBound(static_cast<uLong>(rows.size()));
    std::string packed(size, '\0');
    const int result =
        compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()),
                  static_cast<uLong>(rows.size()), Z_BEST_SPEED);
    if (result != Z_OK) throw std::runtime_error("A picture could not be packed");
    packed.resize(size);

    std::string header;
    AppendNumber(header, static_cast<uint32_t>(image.width));
    AppendNumber(header, static_cast<uint32_t>(image.height));
    header += std::string_view("\x08\x06\0\0\0", 5);  // 8 bits a channel, with alpha

    std::string png = "\x89PNG\r\n\x1a\n";
    AppendChunk(png, "IHDR", header);
    AppendChunk(png, "IDAT", packed);
    AppendChunk(png, "IEND", {});
    return png;
}

bool SavePng(const Image& image, const std::filesystem::path& file) {
    return image.width > 0 && Files::Write(file, EncodePng(image));
}

}  // namespace engine
