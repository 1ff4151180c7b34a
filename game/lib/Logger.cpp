#include "game/lib/Logger.h"

#include "engine/base/Log.h"
#include "game/lib/AnalyticsServices.h"
#include "game/lib/DetailedException.h"
#include "game/lib/MainThreadDispatcher.h"

namespace game {
namespace {

thread_local int silences = 0;

std::string Prefixed(std::string_view text) { return std::string("WQJ: ").append(text); }

void LeaveBreadcrumb(std::string text, bool isException) {
    const auto leave = [text = std::move(text), isException] {
        Analytics::LeaveBreadcrumb(text);
        if (isException) Analytics::ReportSurvivedException(text);
    };
    MainThreadDispatcher& dispatcher = MainThreadDispatcher::Main();
    if (dispatcher.IsMainThread()) {
        leave();
    } else {
        dispatcher.Enqueue(leave, true);
    }
}

}  // namespace

Logger::Silence::Silence() { ++silences; }
Logger::Silence::~Silence() { --silences; }

void Logger::Debug(std::string_view text) {
    if (silences > 0) return;
    engine::Log::Information(Prefixed(text));
    LeaveBreadcrumb(std::string(text), false);
}

void Logger::Error(std::string_view text) {
    if (silences > 0) return;
    engine::Log::Error(Prefixed(text));
    LeaveBreadcrumb(std::string(text), false);
}

void Logger::Exception(const std::exception& exception) {
    if (silences > 0) return;
    // The text is made here once: the exception may be gone when the main thread reports it.
    std::string text = ExceptionExtensions::ToDetailedString(exception);
    engine::Log::Error(Prefixed(text));
    LeaveBreadcrumb(std::move(text), true);
}

void Logger::CrashlyticsLog(std::string_view text) { Analytics::LeaveBreadcrumb(text); }

void Logger::FlushLogs() { MainThreadDispatcher::Main().ProcessLogQueue(); }

}  // namespace game
