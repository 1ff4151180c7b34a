#pragma once
#include <optional>
#include <string_view>

#include "engine/time/DateTime.h"

namespace game {

struct SaveGameInfo;

/// When and as what the backend has taken the game.
namespace SaveGameInfoExt {

bool HasSuccessfulCloudSave(const SaveGameInfo& info);
void AddToSaveHistory(SaveGameInfo& info, engine::DateTimeOffset time);
/// Whether there were 12 uploads within a day, or no history yet. Forgets the older ones.
bool CheckAndPurgeCloudSaveFreqTooHigh(SaveGameInfo& info, engine::DateTimeOffset now);

/// The backend names saves by their time: "yyyyMMddTHHmmssff". None for another text.
std::optional<engine::DateTimeOffset> ConvertSavegameTimestamp(std::string_view versionId);
bool IsServerTimestampNewer(const SaveGameInfo& info, std::string_view serverVersionId);

}  // namespace SaveGameInfoExt
}  // namespace game
