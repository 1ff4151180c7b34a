#include "game/saves/SaveGameInfoExt.h"

#include <algorithm>
#include <cmath>

#include "engine/time/DateText.h"
#include "game/entities/GameMetaStateComponents.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"

namespace game {

bool SaveGameInfoExt::HasSuccessfulCloudSave(const SaveGameInfo& info) {
    return !info.VersionId.empty() && info.CloudSaveTime != engine::DateTimeOffset();
}

void SaveGameInfoExt::AddToSaveHistory(SaveGameInfo& info, engine::DateTimeOffset time) {
    const int64_t moment = time.ToUnixSeconds();
    if (std::ranges::find(info.CloudSaveHistory, moment) == info.CloudSaveHistory.end()) {
        info.CloudSaveHistory.push_back(moment);
    }
}

bool SaveGameInfoExt::CheckAndPurgeCloudSaveFreqTooHigh(SaveGameInfo& info, engine::DateTimeOffset now) {
    constexpr double kWindow = 24 * 3600;
    constexpr size_t kMostInWindow = 12;
    if (info.CloudSaveHistory.empty()) return true;
    const auto isLongAgo = [now = static_cast<double>(now.ToUnixSeconds())](int64_t moment) {
        return std::abs(now - static_cast<double>(moment)) >= kWindow;
    };
    std::erase_if(info.CloudSaveHistory, isLongAgo);
    return info.CloudSaveHistory.size() >= kMostInWindow;
}

std::optional<engine::DateTimeOffset> SaveGameInfoExt::ConvertSavegameTimestamp(std::string_view id) {
    if (id.size() != 17 || id[8] != 'T') return {};
    if (id.find_first_not_of("0123456789T") != std::string_view::npos) return {};
    const auto part = [&](size_t begin, size_t count) { return std::string(id.substr(begin, count)); };
    return engine::ParseDateTime(part(0, 4) + '-' + part(4, 2) + '-' + part(6, 5) + ':' + part(11, 2) + ':' +
                                 part(13, 2) + '.' + part(15, 2) + 'Z');
}

bool SaveGameInfoExt::IsServerTimestampNewer(const SaveGameInfo& info, std::string_view serverVersionId) {
    const auto own = ConvertSavegameTimestamp(info.VersionId), server = ConvertSavegameTimestamp(serverVersionId);
    if (!own || !server) {
        Logger::Error(Format("Couldn't parse either {0} or {1}", info.VersionId, serverVersionId));
        return false;
    }
    Logger::Debug("Server savegame time delta (srv-cli) " + ToText(*server - *own));
    return *server > *own;
}

}  // namespace game
