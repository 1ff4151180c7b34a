#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <string>

namespace engine {

/// Messages of the desktop that are due later. They keep a thread of their own while one is due, since a game in the
/// background plays no frames, and go by the clock on the wall, since a machine may sleep meanwhile.
class Reminders {
public:
    struct Message {
        std::string title, text;
    };
    /// What shows the messages, from one thread at a time.
    struct Desktop {
        std::function<void(const Message&)> show;
        std::function<void()> takeAway;  // all that it has shown
    };

    /// Those of the running desktop. Without a session bus they are only written to the log.
    static Reminders& Main();
    explicit Reminders(Desktop desktop);
    Reminders(const Reminders&) = delete;
    Reminders& operator=(const Reminders&) = delete;

    /// Takes the place of the one with the same id.
    void Schedule(int id, Message message, std::chrono::seconds after);
    /// Those that are shown go away too.
    void CancelAll();

private:
    struct State;
    void Work();
    const std::shared_ptr<State> state_;
};

}  // namespace engine
