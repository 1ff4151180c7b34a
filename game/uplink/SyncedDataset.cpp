#include "game/uplink/SyncedDataset.h"

#include <algorithm>

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"

namespace game {

void SyncedDataset::Entry::Describe(Schema& d) {
    d("Record", record);
    d("Changed", changed);
}

void SyncedDataset::Stored::Describe(Schema& d) {
    d("Entries", entries);
    d("Created", created);
}

SyncedDataset::SyncedDataset(std::string name) : name_(std::move(name)) {
    const std::string json = engine::Preferences::Secrets().GetString("Dataset." + name_);
    if (json.empty()) return;
    try {
        Stored stored = StringSerializationApi::Deserialize<Stored>(json);
        created_ = stored.created;
        for (Entry& entry : stored.entries) entries_[entry.record.Key] = std::move(entry);
    } catch (const std::exception&) {  // it holds secrets, and so may what is wrong with it
        Logger::Error("The copy of the dataset " + name_ + " cannot be read; it begins anew");
    }
}

/// Stays in memory until the secrets are saved: whoever changes several values saves them in one write.
void SyncedDataset::Store() const {
    Stored stored{.entries = {}, .created = created_};
    for (const auto& [key, entry] : entries_) stored.entries.push_back(entry);
    engine::Preferences::Secrets().SetString("Dataset." + name_, StringSerializationApi::Serialize(stored, true));
}

std::string SyncedDataset::Get(std::string_view key) const {
    const auto found = entries_.find(key);
    return found == entries_.end() ? "" : found->second.record.Value;
}

void SyncedDataset::Put(std::string_view key, std::string value) {
    Entry& entry = entries_[std::string(key)];
    entry.record.Key = key;
    entry.record.Value = std::move(value);
    entry.record.DeviceTime = engine::Clock::Main().Now();
    entry.changed = true;
    Store();
}

void SyncedDataset::ForgetSyncs() {
    for (auto& [key, entry] : entries_) {
        entry.record.SyncCount = 0;
        entry.changed = true;
    }
    Store();
}

void SyncedDataset::Wipe() {
    entries_.clear();
    created_ = {};
    Store();
}

bool SyncedDataset::HasChanges() const {
    return std::ranges::any_of(entries_, [](const auto& entry) { return entry.second.changed; });
}

DatasetRequest SyncedDataset::Changes() const {
    DatasetRequest request{.Name = name_, .Changed = {}};
    for (const auto& [key, entry] : entries_) {
        if (entry.changed) request.Changed.push_back(entry.record);
    }
    return request;
}

std::vector<SyncedDataset::Conflict> SyncedDataset::Apply(const DatasetResponse& response) {
    std::vector<Conflict> conflicts;
    created_ = response.Created;
    for (auto& [key, entry] : entries_) {
        if (std::ranges::find(response.Records, key, &DatasetRecord::Key) != response.Records.end()) continue;
        // The backend has lost it.
        entry.record.SyncCount = 0;
        entry.changed = true;
    }
    for (const DatasetRecord& remote : response.Records) {
        Entry& entry = entries_[remote.Key];
        if (entry.changed && entry.record.Value != remote.Value) {
            conflicts.push_back({entry.record, remote});
        } else {
            entry = {remote, false};
        }
    }
    Store();
    return conflicts;
}

void SyncedDataset::Resolve(const Conflict& conflict, bool keepLocal) {
    Entry& entry = entries_[conflict.remote.Key];
    entry = {keepLocal ? conflict.local : conflict.remote, keepLocal};
    entry.record.SyncCount = conflict.remote.SyncCount;
    Store();
}

}  // namespace game
