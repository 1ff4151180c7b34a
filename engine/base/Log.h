#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "engine/base/Event.h"

namespace engine {

enum class LogLevel { Information, Warning, Error, Exception };

/// The engine's log: a line on the standard error stream for each entry, and hooks that see every entry.
/// Any thread writes; hooks are called on the main thread, at once for its own entries and otherwise in its next frame.
/// What a hook itself writes is only a line.
/// Only the engine writes entries of the level Exception: for what leaves a callback (see Guard.h).
namespace Log {

struct Entry {
    LogLevel level;
    std::string text;
};

void Write(LogLevel level, std::string_view text);
inline void Information(std::string_view text) { Write(LogLevel::Information, text); }
inline void Warning(std::string_view text) { Write(LogLevel::Warning, text); }
inline void Error(std::string_view text) { Write(LogLevel::Error, text); }

Subscription Hook(std::function<void(const Entry&)> hook);

/// Tells the hooks what other threads have written; the application does so at the start of each frame.
void TellHooksOfOtherThreads();

/// How many entries of the level Exception have been written since the start.
int ExceptionCount();

}  // namespace Log
}  // namespace engine
