#include "backend/service/Upload.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/saves/GameLoadSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveText.h"

namespace backend {
namespace {

using Lookup = game::GameMetaStateComponentsLookup;
using game::TransactionTools::kHighestId;

constexpr size_t kLongestSave = size_t{8} << 20;  // four times as much as a kingdom of 3000 tiles needs
constexpr size_t kLongestProduct = 64;

/// Where a log holds numbers of its own making, no game could go on with it.
class LogCheck {
public:
    bool Passes(const game::SaveGame& save) {
        for (const game::SavedEntity& entity : save.GameMetaState) {
            std::set<const game::ComponentInfo*> own;
            for (const auto& [info, values] : entity.components) {
                const bool isNew = own.insert(info).second && (!info->isUnique || unique_.insert(info).second);
                if (!isNew || !Passes(info, values.get())) return false;
            }
        }
        return std::abs(gems_) <= kHighestId;
    }

private:
    static bool Is(const game::ComponentInfo* info, int component) {
        return info == &game::GameMetaStateEntity::Info().components[component];
    }
    static bool IsId(int id) { return id >= 0 && id <= kHighestId; }
    static bool IsTime(int64_t seconds) { return std::abs(static_cast<double>(seconds)) < 1e12; }
    static bool IsNew(std::set<int>& ids, int id) { return IsId(id) && ids.insert(id).second; }

    bool Passes(const game::ComponentInfo* info, const void* values) {
        if (Is(info, Lookup::Tx)) return IsNew(transactions_, game::As<game::Tx>(values).Id);
        if (Is(info, Lookup::ItemId)) return IsNew(items_, game::As<game::ItemId>(values).Value);
        if (Is(info, Lookup::TxProductId)) return game::As<game::TxProductId>(values).Data.size() <= kLongestProduct;
        if (Is(info, Lookup::GemDelta)) gems_ += std::abs(int64_t{game::As<game::GemDelta>(values).Value});
        if (Is(info, Lookup::CurrentTime)) return std::abs(game::As<game::CurrentTime>(values).Time) < 1e9f;
        if (Is(info, Lookup::TxTimestamp)) return IsTime(game::As<game::TxTimestamp>(values).T);
        if (Is(info, Lookup::GovernorQuestState))
            return IsTime(game::As<game::GovernorQuestState>(values).GovernorTimeAnchorSecUTC);
        return !Is(info, Lookup::TxCp) || Passes(game::As<game::TxCp>(values));
    }

    bool Passes(const game::TxCp& checkpoint) {
        const int64_t times[] = {
            checkpoint.GovernorTimeAnchorSecUTC, checkpoint.GovernorPendingUserTimeOffsetStartSecUTC,
            checkpoint.GovernorPendingUserTimeOffsetSec, checkpoint.GovernorTotalUserTimeOffsetSec};
        const int ids[] = {checkpoint.TxEndId, checkpoint.NextTx, checkpoint.NextItem, checkpoint.DailyRewardsReceived};
        return IsNew(checkpoints_, checkpoint.CpId) && std::ranges::all_of(ids, IsId) &&
               std::ranges::all_of(checkpoint.PuL, IsId) && std::ranges::all_of(times, IsTime);
    }

    std::set<const game::ComponentInfo*> unique_;
    std::set<int> transactions_, items_, checkpoints_;
    int64_t gems_ = 0;  // all that were ever won or spent
};

std::shared_ptr<const game::BalanceData> ContentOf(game::GameMetaStateContext& log) {
    const int latest = game::ContentVersionManager::LATEST_CONTENT_VERSION;
    auto content = game::GameData::Read(log.hasContentVersion() ? log.contentVersion().BdValue : latest);
    if (!content) content = game::GameData::Read(latest);  // as the game does
    if (!content) throw std::runtime_error("There is no content");
    return content;
}

}  // namespace

Upload::Upload(const std::string& save) {
    const std::shared_ptr<game::SaveGame> game = game::SaveText::UnpackAnyVersion(save, kLongestSave).game;
    appVersion_ = game->AppPackageVersion;
    creditedUpTo_ = game->WallTime;
    isLogSound_ = LogCheck().Passes(*game);
    if (!isLogSound_) return;
    // They say nothing, and each would take a hundred times its length.
    std::erase_if(game->GameMetaState, [](const game::SavedEntity& entity) { return entity.components.empty(); });
    game::GameLoadSystem::LoadMetaStateToContext(log_, *game);
    content_.emplace(ContentOf(log_));
}

void Upload::Describe(Slot& slot) {
    slot.AppVersion = appVersion_;
    slot.Gems = game::TransactionTools::GetGemTotal(log_);
    slot.Resets = log_.hasResets() ? log_.resets().Value : 0;
    slot.SaveStart.reset();
    if (log_.hasSaveGameInfo()) slot.SaveStart = log_.saveGameInfo().SaveStart;
    const double playedSince = log_.hasCurrentTime() ? log_.currentTime().Time : 0;
    slot.Reached = creditedUpTo_ + engine::TimeSpan::FromSeconds(playedSince);
}

}  // namespace backend
