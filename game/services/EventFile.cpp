#include "game/services/EventFile.h"

#include <condition_variable>
#include <cstdio>
#include <mutex>
#include <system_error>

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/storage/JsonWriter.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"

namespace game {

struct EventFile::State {
    void Run(const std::stop_token& stop);

    std::unique_ptr<FILE, int (*)(FILE*)> file{nullptr, fclose};
    std::mutex mutex;
    std::condition_variable_any added;
    std::string lines;  // not yet written; guarded by the mutex
    bool hasEnded = false;
};

void EventFile::State::Run(const std::stop_token& stop) {
    bool isWhole = true;
    std::unique_lock lock(mutex);
    while (!lines.empty() || !(hasEnded || stop.stop_requested())) {
        added.wait(lock, stop, [this] { return hasEnded || !lines.empty(); });
        const std::string written = std::exchange(lines, {});
        lock.unlock();
        const bool worked =
            fwrite(written.data(), 1, written.size(), file.get()) == written.size() && fflush(file.get()) == 0;
        if (!worked && std::exchange(isWhole, false)) engine::Log::Error("The file of events cannot be written");
        lock.lock();
    }
}

EventFile::EventFile(const std::filesystem::path& file) : state_(std::make_shared<State>()) {
    state_->file.reset(fopen(file.c_str(), "ae"));
    if (!state_->file) throw std::system_error(errno, std::generic_category(), file.string());
    engine::Workers::Start("events", [state = state_](const std::stop_token& stop) { state->Run(stop); });
}

EventFile::~EventFile() {
    const std::lock_guard lock(state_->mutex);
    state_->hasEnded = true;
    state_->added.notify_all();
}

void EventFile::Write(std::string_view service, std::string_view name, const Analytics::Parameters& parameters) {
    engine::JsonWriter json;
    json.BeginObject();
    json.Key("time");
    json.String(engine::ToText(engine::Clock::Main().Now()));
    json.Key("service");
    json.String(service);
    json.Key("name");
    json.String(name);
    json.Key("parameters");
    json.BeginObject();
    for (const auto& [key, value] : parameters) {
        json.Key(key);
        if (const auto* whole = std::get_if<int64_t>(&value.Get())) {
            json.Int(*whole);
        } else if (const auto* number = std::get_if<double>(&value.Get())) {
            json.Double(*number);
        } else {
            json.String(std::get<std::string>(value.Get()));
        }
    }
    json.EndObject();
    json.EndObject();
    const std::string line = json.Finish() + "\n";
    const std::lock_guard lock(state_->mutex);
    state_->lines += line;
    state_->added.notify_all();
}

}  // namespace game
