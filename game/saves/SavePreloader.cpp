#include "game/saves/SavePreloader.h"

#include "engine/base/Workers.h"

namespace game {

ReadSave ReadStoredSave(const SaveGameTools::StoredSaves& stored) {
    try {
        return {SaveText::Unpack(stored.newest), {}};
    } catch (const ClientTooOldForSaveGameException&) {
        throw std::runtime_error("Can't load savegame.");  // there is nothing wrong with it
    } catch (const std::exception& error) {
        try {
            if (!stored.before.empty()) return {SaveText::Unpack(stored.before), error.what()};
        } catch (const std::exception&) {
            // What it says of the older one helps nobody.
        }
        throw DamagedSaveException(error.what());
    }
}

void SavePreloader::Start() {
    if (!SaveGameTools::HasSaveGame()) return;
    reading_ = engine::Workers::Start(
        "save", [stored = SaveGameTools::GetStoredSaves()](const std::stop_token&) { return ReadStoredSave(stored); });
}

ReadSave SavePreloader::Take() {
    isAllDamaged_ = false;
    try {
        return reading_.valid() ? reading_.get() : ReadStoredSave(SaveGameTools::GetStoredSaves());
    } catch (const DamagedSaveException&) {
        isAllDamaged_ = true;
        throw;
    }
}

}  // namespace game
