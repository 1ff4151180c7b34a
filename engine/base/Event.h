#pragma once
#include <cstdint>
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
    template <class...>
    friend class Event;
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
    ~Event() {
        if (!list_) return;
        Clear();
        list_->abandoned = true;
        if (list_->raises == 0) delete list_;
    }

    Subscription Subscribe(Listener listener) {
        Subscription listening(std::make_shared<bool>(true));
        SubscribeWith(listening, std::move(listener));
        return listening;
    }
    /// For as long as another subscription lasts, to whichever event.
    void SubscribeWith(const Subscription& other, Listener listener) {
        if (!list_) list_ = new List;
        if (list_->entries.size() == list_->entries.capacity()) list_->ForgetEnded();
        list_->entries.push_back(std::make_unique<Entry>(other.alive_, std::move(listener), list_->nextNumber++));
    }

    void Raise(Args... args) const {
        if (list_) RaiseFor(list_->nextNumber, args...);
    }

    /// Those who listen at this moment, to be told later by RaiseFor. 0 when nobody has ever listened.
    uint64_t Listeners() const { return list_ ? list_->nextNumber : 0; }
    void RaiseFor(uint64_t listeners, Args... args) const {
        if (!list_) return;
        const Raising raising{list_};
        // By position, since listeners may add others; none goes while a raise is running.
        for (size_t i = 0; i < raising.list->entries.size(); ++i) {
            const Entry& entry = *raising.list->entries[i];
            if (entry.number >= listeners) break;
            if (*entry.alive) entry.call(args...);
        }
    }

    /// Ends the listening of all.
    void Clear() {
        if (!list_) return;
        for (const auto& entry : list_->entries) *entry->alive = false;
        list_->ForgetEnded();
    }

private:
    struct Entry {
        std::shared_ptr<bool> alive;
        Listener call;
        uint64_t number;
        Entry(std::shared_ptr<bool> flag, Listener listener, uint64_t count)
            : alive(std::move(flag)), call(std::move(listener)), number(count) {}
    };

    struct List {
        std::vector<std::unique_ptr<Entry>> entries;
        uint64_t nextNumber = 1;
        int raises = 0;          // running ones, each inside the one before
        bool abandoned = false;  // the event has gone; the last raise takes the list away
        void ForgetEnded() {
            if (raises == 0) std::erase_if(entries, [](const auto& entry) { return !*entry->alive; });
        }
    };

    /// Holds the list while listeners run: they may even destroy the event.
    struct Raising {
        List* list;
        explicit Raising(List* running) : list(running) { ++list->raises; }
        ~Raising() {
            if (--list->raises == 0 && list->abandoned) delete list;
        }
    };

    List* list_ = nullptr;
};

}  // namespace engine
