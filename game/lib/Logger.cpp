#include "game/lib/Logger.h"

#include "engine/base/Log.h"
#include "game/lib/DetailedException.h"
#include "game/lib/MainThreadDispatcher.h"

namespace game {
namespace {

Logger::CrashReporter& Reporter() {
    static Logger::CrashReporter reporter;
    return reporter;
}

std::string Prefixed(std::string_view text) { return std::string("WQJ: ").append(text); }

void Tell(const std::function<void(std::string_view)>& listener, std::string_view text) {
    if (listener) listener(text);
}

void LeaveBreadcrumb(std::string text, bool isException) {
    const auto leave = [text = std::move(text), isException] {
        Tell(Reporter().log, text);
        if (isException) Tell(Reporter().recordException, text);
    };
    MainThreadDispatcher& dispatcher = MainThreadDispatcher::Main();
    if (dispatcher.IsMainThread()) {
        leave();
    } else {
        dispatcher.Enqueue(leave, true);
    }
}

}  // namespace

void Logger::Debug(std::string_view text) {
    engine::Log::Information(Prefixed(text));
    LeaveBreadcrumb(std::string(text), false);
}

void Logger::Error(std::string_view text) {
    engine::Log::Error(Prefixed(text));
    LeaveBreadcrumb(std::string(text), false);
}

void Logger::Exception(const std::exception& exception) {
    // The text is made here once: the exception may be gone when the main thread reports it.
    std::string text = ExceptionExtensions::ToDetailedString(exception);
    engine::Log::Error(Prefixed(text));
    LeaveBreadcrumb(std::move(text), true);
}

void Logger::CrashlyticsLog(std::string_view text) { Tell(Reporter().log, text); }

void Logger::FlushLogs() { MainThreadDispatcher::Main().ProcessLogQueue(); }

void Logger::SetCrashReporter(CrashReporter reporter) { Reporter() = std::move(reporter); }

}  // namespace game
