#pragma once
#include <atomic>
#include <deque>
#include <mutex>

namespace game {

/// A table that is replaced as a whole now and then, while any thread reads it without a lock. What Get answered stays
/// as it is for ever: somebody may still look at it. Equal tables are kept once, so switching to and fro costs nothing.
template <class Table>
class Published {
public:
    explicit Published(Table first) { Set(std::move(first)); }

    const Table& Get() const { return *current_.load(std::memory_order_acquire); }
    void Set(Table table) {
        const std::lock_guard lock(mutex_);
        const Table* known = nullptr;
        for (const Table& old : tables_) {
            if (old == table) known = &old;
        }
        current_.store(known ? known : &tables_.emplace_back(std::move(table)), std::memory_order_release);
    }

private:
    std::atomic<const Table*> current_ = nullptr;
    std::mutex mutex_;
    std::deque<Table> tables_;
};

}  // namespace game
