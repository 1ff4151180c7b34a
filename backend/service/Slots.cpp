#include "backend/service/Slots.h"

#include <algorithm>
#include <cstdio>

#include "backend/service/Texts.h"
#include "game/lib/StringSerializationApi.h"
#include "game/saves/SaveGameInfoExt.h"

namespace backend {

using game::StringSerializationApi::Deserialize;
using game::StringSerializationApi::Serialize;

namespace {

/// Of a row with "about, maker".
Slot SlotIn(const Database::Rows& found) {
    Slot slot = Slot::From(found.Text(0));
    slot.Maker = found.Text(1);
    return slot;
}

}  // namespace

void Slot::Describe(game::Schema& d) {
    d("SaveId", SaveId);
    d("Pw", Pw);
    d("Version", Version);
    d("Time", Time);
    d("Upload", Upload);
    d("IsEditable", IsEditable);
    d("SaveStart", SaveStart);
    d("AppVersion", AppVersion);
    d("Gems", Gems);
    d("Resets", Resets);
    d("Reached", Reached);
    d("Checkpoint", Checkpoint);
    d("HighestCheckpointId", HighestCheckpointId);
}

Slot Slot::From(const std::string& about) { return Deserialize<Slot>(Restored(about)); }

bool Slot::IsWithin(const Slot& later) const {
    return !Upload.RequestId.empty() && Upload.RequestId == later.Upload.RequestId && IsOfRun(later) &&
           Reached <= later.Reached && Worth() <= later.Worth();
}

std::string Slots::SealOf(const std::string& saveId, const std::string& password) const {
    return tables_.Sign("slot/" + std::to_string(saveId.size()) + '/' + saveId + password);
}

std::optional<Slot> Slots::Find(const std::string& saveId, const std::string& password, const std::string& maker) {
    auto found = tables_.Run("SELECT about, maker FROM slot WHERE seal = ? AND ? IN ('', maker)",
                             SealOf(saveId, password), maker);
    return found.Next() ? std::optional(SlotIn(found)) : std::nullopt;
}

std::string Slots::SaveOf(const Slot& slot) {
    auto found = tables_.Run("SELECT save FROM slot WHERE seal = ?", SealOf(slot.SaveId, slot.Pw));
    return found.Next() ? found.Text(0) : "";
}

std::vector<std::string> Slots::List(const std::string& saveId, const std::string& maker) {
    std::vector<std::string> slots;
    auto found = tables_.Run(
        "SELECT about FROM slot WHERE save_id = ? AND maker = ? ORDER BY version DESC, rowid DESC LIMIT 100", saveId,
        maker);
    while (found.Next()) slots.push_back(found.Text(0));
    return slots;
}

bool Slots::HasSaves(const std::string& saveId) {
    return tables_.Run("SELECT 1 FROM slot WHERE save_id = ? AND maker = ? LIMIT 1", saveId, saveId).Next();
}

void Slots::Join(const std::string& saveId, const std::string& identity) {
    tables_.Run("INSERT OR IGNORE INTO access VALUES (?, ?)", saveId, identity);
    tables_.Run("UPDATE slot SET maker = save_id WHERE save_id = ? AND maker = ?", saveId, identity);
}

bool Slots::HasJoined(const std::string& saveId, const std::string& identity) {
    return tables_.Run("SELECT 1 FROM access WHERE save_id = ? AND identity = ?", saveId, identity).Next();
}

void Slots::Put(const Slot& slot, const std::string& save) {
    const std::string seal = SealOf(slot.SaveId, slot.Pw);
    tables_.Run("INSERT OR REPLACE INTO slot VALUES (?, ?, ?, ?, ?, ?, ?)", seal, slot.SaveId, slot.Maker, slot.Version,
                slot.IsEditable, Stored(Serialize(slot, true)), save);
    tables_.Run("DELETE FROM deleted_slot WHERE seal = ?", seal);
}

void Slots::Describe(const Slot& slot) {
    tables_.Run("UPDATE slot SET about = ? WHERE seal = ?", Stored(Serialize(slot, true)),
                SealOf(slot.SaveId, slot.Pw));
}

void Slots::Drop(const Slot& slot) { tables_.Run("DELETE FROM slot WHERE seal = ?", SealOf(slot.SaveId, slot.Pw)); }

void Slots::Delete(const Slot& slot) {
    Drop(slot);
    tables_.Run("INSERT OR REPLACE INTO deleted_slot VALUES (?)", SealOf(slot.SaveId, slot.Pw));
}

bool Slots::WasDeleted(const std::string& saveId, const std::string& password) {
    return tables_.Run("SELECT 1 FROM deleted_slot WHERE seal = ?", SealOf(saveId, password)).Next();
}

void Slots::Keep(Slot slot, const std::string& save) {
    constexpr size_t kMostKept = 10;
    slot.Pw = NewPassword(slot.SaveId);
    slot.IsEditable = false;
    Put(slot, save);

    std::vector<Slot> kept;
    auto found = tables_.Run(
        "SELECT about, maker FROM slot WHERE save_id = ? AND maker = ? AND editable = 0 ORDER BY rowid DESC",
        slot.SaveId, slot.Maker);
    while (found.Next()) kept.push_back(SlotIn(found));
    // A game that is refused again and again takes one place.
    const auto isOver = [&](const Slot& other) { return other.Pw != slot.Pw && other.IsWithin(slot); };
    const auto over = std::stable_partition(kept.begin(), kept.end(), std::not_fn(isOver));
    std::ranges::for_each(over, kept.end(), [this](const Slot& other) { Drop(other); });
    kept.erase(over, kept.end());
    const auto best = std::ranges::max_element(kept, {}, &Slot::Worth);
    std::rotate(kept.begin(), best, best + 1);
    for (size_t i = kMostKept; i < kept.size(); ++i) Drop(kept[i]);
}

/// Follows from the key and what was given before, so that a run can be repeated.
std::string Slots::NewPassword(const std::string& saveId) {
    auto last = tables_.Run("SELECT max(rowid) FROM slot");
    int64_t number = last.Next() ? last.Number(0) : 0;
    for (;;) {
        std::string password = tables_.Sign("password/" + saveId + std::to_string(++number)).substr(0, 8);
        if (!Find(saveId, password) && !WasDeleted(saveId, password)) return password;
    }
}

std::string NextVersion(engine::DateTimeOffset now, std::initializer_list<std::string_view> before) {
    constexpr int64_t kStep = engine::TimeSpan::kTicksPerSecond / 100;
    engine::DateTimeOffset next = now;
    for (const std::string_view version : before) {
        const auto time = game::SaveGameInfoExt::ConvertSavegameTimestamp(version);
        if (time) next = std::max(next, *time + engine::TimeSpan{kStep});
    }
    next.offsetMinutes = 0;
    const auto [year, month, day, hour, minute, second, ticks, weekDay] = next.Local();
    char text[32];
    snprintf(text, sizeof text, "%04d%02d%02dT%02d%02d%02d%02d", year, month, day, hour, minute, second,
             static_cast<int>(ticks / kStep));
    return text;
}

}  // namespace backend
