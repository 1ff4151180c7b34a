#include "engine/Options.h"

#include <charconv>
#include <stdexcept>
#include <unistd.h>

namespace engine {
namespace {

template <class Number>
Number ToNumber(std::string_view text, Number lowest, Number highest) {
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || number < lowest || number > highest)
        throw std::invalid_argument("a whole number from " + std::to_string(lowest) + " to " + std::to_string(highest));
    return number;
}

void ReadSize(Options& options, std::string_view text) {
    const size_t cross = text.find('x');
    if (cross == text.npos) throw std::invalid_argument("a size such as 720x1280");
    options.width = ToNumber(text.substr(0, cross), 64, 8192);
    options.height = ToNumber(text.substr(cross + 1), 64, 8192);
}

void ReadScreenshot(Options& options, std::string_view text) {
    options.screenshot = std::filesystem::absolute(text);
    if (!std::filesystem::is_directory(options.screenshot.parent_path()) ||
        std::filesystem::is_directory(options.screenshot))
        throw std::invalid_argument("a file in a folder that exists");
}

void ReadScript(Options& options, std::string_view text) {
    options.script = std::filesystem::absolute(text);
    if (!std::filesystem::exists(options.script) || std::filesystem::is_directory(options.script))
        throw std::invalid_argument("a file that exists");
}

void ReadData(Options& options, std::string_view text) {
    std::error_code error;
    options.data = std::filesystem::absolute(text, error);
    std::filesystem::create_directories(options.data, error);
    if (error || access(options.data.c_str(), W_OK | X_OK) != 0)
        throw std::invalid_argument("a folder that can be written");
}

constexpr Option kOptions[] = {
    {"--headless", "", "play without a window", [](Options& options, std::string_view) { options.headless = true; }},
    {"--frames", "N", "stop after N frames of 1/60 s; such a run can be repeated exactly",
     [](Options& options, std::string_view value) { options.frames = ToNumber<int64_t>(value, 1, 1'000'000'000); }},
    {"--screenshot", "FILE", "write the last frame as a PNG picture", ReadScreenshot},
    {"--script", "FILE", "play the taps and keys that are written there, then stop", ReadScript},
    {"--show", "VIEW", "open that view, or show any template, once the game runs",
     [](Options& options, std::string_view value) { options.show = value; }},
    {"--data", "DIR", "keep preferences and saves there", ReadData},
    {"--seed", "N", "start the random numbers there",
     [](Options& options, std::string_view value) { options.seed = ToNumber<uint32_t>(value, 0, UINT32_MAX); }},
    {"--size", "WxH", "size of the window in pixels", ReadSize},
    {"--help", "", "show these lines", [](Options& options, std::string_view) { options.help = true; }},
};

std::vector<Option> AllOptions(std::span<const Option> more) {
    std::vector<Option> all(std::begin(kOptions), std::end(kOptions));
    all.insert(all.end() - 1, more.begin(), more.end());
    return all;
}

}  // namespace

int Options::ToNumber(std::string_view text, int lowest, int highest) {
    return engine::ToNumber<int>(text, lowest, highest);
}

Options Options::Read(std::span<const char* const> arguments, std::span<const Option> more) {
    Options options;
    const std::vector<Option> all = AllOptions(more);
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string_view name = arguments[i];
        const auto option = std::ranges::find(all, name, &Option::name);
        if (option == all.end())
            throw std::invalid_argument("There is no option " + std::string(name) + "; --help lists them");
        std::string_view value;
        if (!option->value.empty()) {
            if (++i == arguments.size() || !*arguments[i])  // an empty one is a variable of the shell that is not set
                throw std::invalid_argument(std::string(name) + " needs a value: " + std::string(option->value));
            value = arguments[i];
        }
        try {
            option->read(options, value);
        } catch (const std::invalid_argument& needed) {
            throw std::invalid_argument(std::string(name) + " needs " + needed.what() + ", not \"" +
                                        std::string(value) + "\"");
        }
    }
    return options;
}

std::string Options::Help(std::span<const Option> more) {
    std::string text;
    for (const Option& option : AllOptions(more)) {
        std::string line = "  " + std::string(option.name) + " " + std::string(option.value);
        line.resize(21, ' ');
        text += line + std::string(option.help) + "\n";
    }
    return text;
}

}  // namespace engine
