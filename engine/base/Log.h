#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "engine/base/Event.h"

namespace engine {

enum class LogLevel { Information, Warning, Error, Exception };

/// The engine's log: a line on the standard error stream for each entry, and hooks.
/// Any thread writes, and the hooks hear what the main thread writes. What a hook itself writes is only a line.
/// Only the engine writes entries of the level Exception: for what leaves a callback (see Guard.h).
namespace Log {

struct Entry {
    LogLevel level;
    std::string text;
};

/// Opens those of the three standard streams that whoever started the program has closed. Else the first files or
/// connections would take their places, and the log would be written there.
void OpenStreams();

void Write(LogLevel level, std::string_view text);
inline void Information(std::string_view text) { Write(LogLevel::Information, text); }
inline void Warning(std::string_view text) { Write(LogLevel::Warning, text); }
inline void Error(std::string_view text) { Write(LogLevel::Error, text); }

Subscription Hook(std::function<void(const Entry&)> hook);

/// How many entries of the level Exception have been written since the start.
int ExceptionCount();

}  // namespace Log
}  // namespace engine
