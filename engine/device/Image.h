#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace engine {

/// A picture of RGBA pixels, red in the lowest byte, top row first.
struct Image {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    uint32_t At(int x, int y) const {
        return pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
};

std::string EncodePng(const Image& image);
bool SavePng(const Image& image, const std::filesystem::path& file);

}  // namespace engine
