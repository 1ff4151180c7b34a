#pragma once
#include <filesystem>
#include <memory>
#include <string_view>

#include "game/lib/Analytics.h"

namespace game {

/// Keeps what the game tells of how it is played: a line of JSON an event, written by a thread of its own.
class EventFile {
public:
    /// Adds to the file. Throws when it cannot be written.
    explicit EventFile(const std::filesystem::path& file);
    ~EventFile();

    /// `service` is who would have got the event. Any thread.
    void Write(std::string_view service, std::string_view name, const Analytics::Parameters& parameters);

private:
    struct State;
    const std::shared_ptr<State> state_;
};

}  // namespace game
