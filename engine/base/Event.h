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
    Subscription(Subscription&&) noexcept = default;
    Subscription& operator=(Subscription&& other) noexcept;
    ~Subscription();

    void End();
    explicit operator bool() const { return alive_ != nullptr; }

private:
    friend class EventBase;
    std::shared_ptr<bool> alive_;  // the event reads it before it calls the listener
};

/// The part of an event that does not depend on what its listeners are told.
class EventBase {
public:
    EventBase(const EventBase&) = delete;
    EventBase& operator=(const EventBase&) = delete;

    /// Those who listen at this moment, to be told later by RaiseFor. 0 when nobody has ever listened.
    uint64_t Listeners() const { return list_ ? list_->nextNumber : 0; }
    /// Ends the listening of all.
    void Clear();

protected:
    struct Entry {
        std::shared_ptr<bool> alive;
        uint64_t number = 0;
        virtual ~Entry();
    };

    struct List {
        std::vector<std::unique_ptr<Entry>> entries;
        uint64_t nextNumber = 1;
        int raises = 0;          // running ones, each inside the one before
        bool abandoned = false;  // the event has gone; the last raise takes the list away
        ~List();
        void ForgetEnded();
    };

    /// Holds the list while listeners run: they may even destroy the event.
    struct Raising {
        List* list;
        explicit Raising(List* running) : list(running) { ++list->raises; }
        ~Raising() {
            if (--list->raises == 0 && list->abandoned) delete list;
        }
    };

    EventBase() = default;
    ~EventBase();

    static Subscription NewSubscription();
    void Add(const Subscription& listening, std::unique_ptr<Entry> entry);

    List* list_ = nullptr;
};

/// Tells its listeners in the order in which they came. A listener that comes during a raise is told from the next
/// one on; one that ends its listening is not called any more, not even by the raise that is running.
template <class... Args>
class Event : public EventBase {
public:
    using Listener = std::function<void(Args...)>;

    Subscription Subscribe(Listener listener) {
        Subscription listening = NewSubscription();
        SubscribeWith(listening, std::move(listener));
        return listening;
    }
    /// For as long as another subscription lasts, to whichever event.
    void SubscribeWith(const Subscription& other, Listener listener) {
        Add(other, std::unique_ptr<Entry>(new Call(std::move(listener))));
    }

    void Raise(Args... args) const {
        if (list_) RaiseFor(list_->nextNumber, args...);
    }
    void RaiseFor(uint64_t listeners, Args... args) const {
        if (!list_) return;
        const Raising raising{list_};
        // By position, since listeners may add others; none goes while a raise is running.
        for (size_t i = 0; i < raising.list->entries.size(); ++i) {
            const Entry& entry = *raising.list->entries[i];
            if (entry.number >= listeners) break;
            if (*entry.alive) static_cast<const Call&>(entry).listener(args...);
        }
    }

private:
    struct Call final : Entry {
        Listener listener;
        explicit Call(Listener&& call) : listener(std::move(call)) {}
    };
};

}  // namespace engine
