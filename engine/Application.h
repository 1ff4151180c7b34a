#pragma once
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/time/DateTime.h"

namespace engine {

struct Option;
struct Options;

/// The running program: reads the options, opens what the game stands on and plays frames until the end.
namespace Application {

struct Game {
    std::string name;                           // of its folder for preferences and saves
    std::string title;                          // of the window
    std::string about;                          // the first line of the help
    std::function<void(const Options&)> start;  // registers the scenes and loads the first one
    /// Opens the view of that name, or answers false as long as it cannot.
    std::function<bool(std::string_view view)> show = nullptr;
    std::span<const Option> options = {};
    /// When the stored game was saved. A run with a fixed number of frames begins then.
    std::function<std::optional<DateTimeOffset>()> lastSaved = nullptr;
    /// Asked when the player has closed or minimised the window: whether the game still has something to bring to its
    /// end, unseen. It gets frames until it has not, for 5 s at most.
    std::function<bool()> isFinishing = nullptr;
};

/// Answers the exit code: 1 when an exception was logged, 2 when an option makes no sense.
int Run(int argumentCount, char** arguments, const Game& game);

/// How often the game is shown at most; 60 when nothing is said.
void SetFrameRate(int framesPerSecond);

}  // namespace Application
}  // namespace engine
