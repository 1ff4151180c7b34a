#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "game/uplink/Backend.h"

namespace game {

/// Key-value records that follow the player to all his machines. This machine's copy lies among its secrets. Used by
/// the main thread alone.
class SyncedDataset {
public:
    /// The player changed a record here, and the backend has another value for it.
    struct Conflict {
        DatasetRecord local, remote;
    };

    explicit SyncedDataset(std::string name);

    const std::string& Name() const { return name_; }
    engine::DateTimeOffset Created() const { return created_; }
    /// Empty without one.
    std::string Get(std::string_view key) const;
    void Put(std::string_view key, std::string value);
    /// The backend knows nothing of this copy: all of it is to be told.
    void ForgetSyncs();
    void Wipe();

    /// What the backend is to be told.
    DatasetRequest Changes() const;
    /// Takes over what the backend has, but for the conflicts, which are answered.
    std::vector<Conflict> Apply(const DatasetResponse& response);
    void Resolve(const Conflict& conflict, bool keepLocal);
    bool HasChanges() const;

private:
    struct Entry {
        DatasetRecord record;
        bool changed = false;  // here, since the last sync

        void Describe(Schema& d);
    };
    struct Stored {
        std::vector<Entry> entries;
        engine::DateTimeOffset created;

        void Describe(Schema& d);
    };

    void Store() const;

    std::string name_;
    engine::DateTimeOffset created_;
    std::map<std::string, Entry, std::less<>> entries_;
};

}  // namespace game
