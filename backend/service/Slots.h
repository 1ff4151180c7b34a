#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "backend/service/Store.h"
#include "game/uplink/Messages.h"

namespace backend {

/// A save that the backend keeps, without the save's own text.
struct Slot {
    std::string SaveId, Pw;
    std::string Maker;    // whose it is: the SaveId itself, or a stranger who has begun it under that name
    std::string Version;  // "yyyyMMddTHHmmssff" (UTC), rises with every save
    engine::DateTimeOffset Time;
    game::SaveGameRequestData Upload;  // as it came, but for the save
    bool IsEditable = true;            // else it is kept in case that the player wants it back

    // Read from the save.
    std::optional<engine::DateTimeOffset> SaveStart;
    int AppVersion = 0, Gems = 0, Resets = 0;
    engine::DateTimeOffset Reached;  // up to when the game has been played: it rises with every save of a run

    std::optional<game::TxCp> Checkpoint;  // issued for this version
    int HighestCheckpointId = 0;

    void Describe(game::Schema& d);
    static Slot From(const std::string& about);

    bool IsOfRun(const Slot& other) const { return Resets == other.Resets && SaveStart == other.SaveStart; }
    /// Whether the other one has come later from the same running game, which has lost nothing since.
    bool IsWithin(const Slot& later) const;
    auto Worth() const { return std::pair(Upload.Prestige, Upload.Land); }
};

/// The saves among the backend's tables.
class Slots {
public:
    explicit Slots(Store::Tables& tables) : tables_(tables) {}

    /// Whoever's it is, unless a maker is named. One of somebody else is not read: whoever guesses would learn of it
    /// from the time that this takes.
    std::optional<Slot> Find(const std::string& saveId, const std::string& password, const std::string& maker = "");
    /// As it is `Stored`.
    std::string SaveOf(const Slot& slot);
    /// What is told of each, for `Slot::From`, newest first. Reading it takes a while: others need the tables.
    std::vector<std::string> List(const std::string& saveId, const std::string& maker);
    /// Whether the player of that name has saves.
    bool HasSaves(const std::string& saveId);
    /// Somebody else uses the saves of that player as his own, and the player uses what he has begun under the name.
    void Join(const std::string& saveId, const std::string& identity);
    bool HasJoined(const std::string& saveId, const std::string& identity);

    void Put(const Slot& slot, const std::string& save);
    void Describe(const Slot& slot);  // anew; the save stays
    void Delete(const Slot& slot);
    bool WasDeleted(const std::string& saveId, const std::string& password);
    /// Puts it aside under a password of its own, where it cannot be changed. Of each player the newest ones are kept,
    /// and always the one that is worth most.
    void Keep(Slot slot, const std::string& save);
    std::string NewPassword(const std::string& saveId);

private:
    void Drop(const Slot& slot);
    std::string SealOf(const std::string& saveId, const std::string& password) const;

    Store::Tables& tables_;
};

/// The next name for a save: the time, but later than all of these names.
std::string NextVersion(engine::DateTimeOffset now, std::initializer_list<std::string_view> before);

}  // namespace backend
