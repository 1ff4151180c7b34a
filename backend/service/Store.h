#pragma once
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "backend/service/Database.h"

namespace backend {

/// All that the backend keeps, in one file, which is opened at the first use. A damaged one is put aside, and another
/// begun: the games hold what was in it. Any thread.
class Store {
public:
    /// The tables, and the backend's own key.
    class Tables : public Database {
    public:
        Tables(const std::filesystem::path& file, const std::string& newKey, Readers readers);
        /// A digest that nobody else can make: what follows from it cannot be told beforehand.
        std::string Sign(std::string_view text) const;
        /// Whether the player has left anything here.
        bool Knows(const std::string& identity);

    private:
        int64_t Format();
        std::string Key();

        std::string key_;
    };

    /// `newKey` becomes the key of a new file; without one it gets a key that nobody can guess.
    Store(std::filesystem::path file, std::string newKey, Database::Readers readers)
        : path_(std::move(file)), newKey_(std::move(newKey)), readers_(readers) {}

    /// Runs `act(Tables&)` alone, as one transaction; when it throws, nothing has changed. It may be run once more.
    template <class Act>
    auto Do(Act act) {
        const std::lock_guard lock(mutex_);
        try {
            return DoOnce(act);
        } catch (const DamagedDatabase& damage) {
            PutAside(damage.what());
            return DoOnce(act);
        }
    }

private:
    template <class Act>
    auto DoOnce(Act& act) {
        if (!tables_) tables_.emplace(path_, newKey_, readers_);
        Database::Transaction transaction(*tables_);
        auto answer = act(*tables_);
        transaction.Commit();
        return answer;
    }
    void PutAside(std::string_view damage);

    const std::filesystem::path path_;
    const std::string newKey_;
    const Database::Readers readers_;
    std::mutex mutex_;
    std::optional<Tables> tables_;  // guarded by the mutex
};

}  // namespace backend
