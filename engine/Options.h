#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>

namespace engine {

/// What was asked for on the command line.
struct Options {
    bool headless = false;
    int64_t frames = 0;  // 0 runs until the player quits
    std::filesystem::path screenshot;
    std::filesystem::path script;
    std::string show;
    std::filesystem::path data;
    std::optional<uint32_t> seed;
    int width = 720, height = 1280;
    bool help = false;

    /// Throws a std::invalid_argument with a message for the player.
    static Options Read(std::span<const char* const> arguments);
    /// One line for each option.
    static std::string Help();
};

}  // namespace engine
