#pragma once
#include <functional>
#include <memory>
#include <utility>
#include <vector>

namespace engine {

/// Keeps a listener listening. The listening ends when this goes; the event may go first.
class [[nodiscard]] Subscription {
public:
    Subscription() = default;
    /// `alive` is the flag that the event reads before it calls the listener.
    explicit Subscription(std::shared_ptr<bool> alive) : alive_(std::move(alive)) {}
    Subscription(Subscription&&) noexcept = default;
    Subscription& operator=(Subscription&& other) noexcept {
        End();
        alive_ = std::move(other.alive_);
        return *this;
    }
    ~Subscription() { End(); }

    void End() {
        if (alive_) *alive_ = false;
        alive_.reset();
    }
    explicit operator bool() const { return alive_ != nullptr; }

private:
    std::shared_ptr<bool> alive_;
};

/// Tells its listeners in the order in which they came. A listener that comes during a raise is told from the next
/// one on; one that ends its listening is not called any more, not even by the raise that is running.
template <class... Args>
class Event {
public:
    using Listener = std::function<void(Args...)>;

    Event() = default;
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    Subscription Subscribe(Listener listener) {
        auto alive = std::make_shared<bool>(true);
        entries_->push_back({alive, std::make_shared<Listener>(std::move(listener))});
        return Subscription(std::move(alive));
    }

    void Raise(Args... args) const {
        // The event itself may be destroyed by a listener.
        const std::shared_ptr<std::vector<Entry>> entries = entries_;
        const size_t count = entries->size();
        for (size_t i = 0; i < count; ++i) {
            const Entry entry = (*entries)[i];
            if (*entry.alive) (*entry.call)(args...);
        }
        if (entries.use_count() == 2) std::erase_if(*entries, [](const Entry& entry) { return !*entry.alive; });
    }

private:
    struct Entry {
        std::shared_ptr<bool> alive;
        std::shared_ptr<Listener> call;
    };
    std::shared_ptr<std::vector<Entry>> entries_ = std::make_shared<std::vector<Entry>>();
};

}  // namespace engine
