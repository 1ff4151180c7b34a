#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace engine {

struct Options;

struct Option {
    std::string_view name, value, help;
    void (*read)(Options& options, std::string_view value);  // throws what the value must be
};

/// What was asked for on the command line.
struct Options {
    bool headless = false;
    int64_t frames = 0;  // 0 runs until the player quits
    std::filesystem::path screenshot;
    std::filesystem::path script;
    std::string show;
    std::filesystem::path data;
    std::optional<uint32_t> seed;
    int width = 0, height = 0;  // of the window; 0 for its usual size
    bool help = false;
    bool startsAnew = false;  // without a folder for the data, nothing is read or kept

    // `more` are the game's own.
    /// Throws a std::invalid_argument with a message for the player.
    static Options Read(std::span<const char* const> arguments, std::span<const Option> more = {});
    /// One line for each option.
    static std::string Help(std::span<const Option> more = {});
    static int ToNumber(std::string_view text, int lowest, int highest);
};

}  // namespace engine
