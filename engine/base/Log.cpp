#include "engine/base/Log.h"

#include <atomic>
#include <cstdio>
#include <cxxabi.h>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

#include "engine/base/Guard.h"
#include "engine/base/TypeName.h"

namespace engine {
namespace {

const std::thread::id kMainThread = std::this_thread::get_id();

struct Sink {
    std::atomic<int> exceptions = 0;
    Event<const Log::Entry&> hooks;
    bool tellingHooks = false;
};

Sink& TheSink() {
    static Sink& sink = *new Sink;  // written to until the very end
    return sink;
}

void TellHooks(const Log::Entry& entry) {
    Sink& sink = TheSink();
    if (sink.tellingHooks) return;
    sink.tellingHooks = true;
    Guarded("a hook of the log", [&] { sink.hooks.Raise(entry); });
    sink.tellingHooks = false;
}

}  // namespace

void Log::OpenStreams() {
    int place = 0;
    while (place >= 0 && place <= STDERR_FILENO) place = open("/dev/null", O_RDWR);
    close(place);
}

void Log::Write(LogLevel level, std::string_view text) {
    static constexpr std::array kNames{"info", "warning", "error", "exception"};
    Sink& sink = TheSink();
    if (level == LogLevel::Exception) ++sink.exceptions;

    std::string line = kNames[static_cast<size_t>(level)];
    line.append(": ").append(text).append("\n");
    fwrite(line.data(), 1, line.size(), stderr);  // locks the stream
    if (std::this_thread::get_id() == kMainThread) TellHooks({level, std::string(text)});
}

Subscription Log::Hook(std::function<void(const Entry&)> hook) { return TheSink().hooks.Subscribe(std::move(hook)); }

int Log::ExceptionCount() { return TheSink().exceptions; }

void LogException(std::string_view where, std::exception_ptr exception) {
    std::string text;
    try {
        std::rethrow_exception(std::move(exception));
    } catch (const std::exception& error) {
        text = TypeName(typeid(error)) + ": " + error.what();
    } catch (...) {
        text = TypeName(*abi::__cxa_current_exception_type());
    }
    Log::Write(LogLevel::Exception, text + " (from " + std::string(where) + ")");
}

}  // namespace engine
