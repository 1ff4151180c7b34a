#include "game/rules/stash/DailyReward.h"

#include <bit>
#include <chrono>
#include <stdexcept>

#include "engine/time/Clock.h"
#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Random.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {

using engine::DateTimeOffset;
using engine::TimeSpan;

namespace {

constexpr int64_t kDaySeconds = 24 * 3600;

int DayOfYear(DateTimeOffset time, int16_t offsetMinutes) {
    const DateTimeOffset::Fields fields = DateTimeOffset{time.utcTicks, offsetMinutes}.Local();
    const std::chrono::year year(fields.year);
    const auto day = year / std::chrono::month(static_cast<unsigned>(fields.month)) /
                     std::chrono::day(static_cast<unsigned>(fields.day));
    return static_cast<int>((std::chrono::sys_days(day) - std::chrono::sys_days(year / 1 / 1)).count());
}

/// The trusted time with the device's offset.
std::optional<DateTimeOffset> Now(Contexts& contexts) {
    const auto now = ContextsExt::GetCheckedTimeClamped(contexts);
    if (!now) return now;
    return DateTimeOffset{now->utcTicks, engine::Clock::Main().Now().offsetMinutes};
}

int SeedOf(GameMetaStateContext& meta, int transaction, int index) {
    using namespace ContentVersionManager;
    const int version = BalanceTools::Data().DataVersion;
    if (version >= CONTENT_VERSION_DAILY_REWARD_SEED_BASED_ON_DAILY_REWARD_AMOUNT)
        return TransactionTools::GetTotalAmountsOfDailyRewardsReceived(meta) + index;
    const GameMetaStateEntity* const checkpoint = TransactionTools::GetLatestCheckpoint(meta);
    return (checkpoint ? checkpoint->txCp().Seed : 0) +
           (version >= FIRST_CONTENT_VERSION_WITH_TAGGED_CHESTS ? index : transaction);
}

}  // namespace

bool TransactionTools::IsEligibleForDailyReward(Contexts& contexts) {
    if (!CreateNewQuestsSystem::IsTutorialComplete(contexts)) return false;
    const std::optional<DateTimeOffset> now = Now(contexts);
    if (!now) {
        Logger::Error("No idle time handler present to detect daily reward eligiblity");
        return false;
    }
    GameMetaStateContext& meta = *contexts.gameMetaState;
    std::optional<DateTimeOffset> last = GetLastDailyReward(meta);
    if (!last && meta.hasSaveGameInfo()) last = meta.saveGameInfo().SaveStart;
    if (!last || *now <= *last) return false;

    const auto isSameDay = [&](int16_t offset) { return DayOfYear(*now, offset) == DayOfYear(*last, offset); };
    const bool isStrict =
        BalanceTools::Data().DataVersion >= ContentVersionManager::FIRST_CONTENT_VERSION_STRICTER_DAILY_REWARD_CHECK;
    return !isSameDay(now->offsetMinutes) && !(isStrict && isSameDay(last->offsetMinutes));
}

std::optional<DailyRewardEntry> TransactionTools::ProcessDailyReward(Contexts& contexts) {
    if (!IsEligibleForDailyReward(contexts)) return {};
    return CreateDailyRewardTxAndItems(*contexts.gameMetaState, *Now(contexts));
}

DailyRewardEntry TransactionTools::CreateDailyRewardTxAndItems(GameMetaStateContext& meta, DateTimeOffset now) {
    constexpr int kFirstTagged = ContentVersionManager::FIRST_CONTENT_VERSION_WITH_TAGGED_DAILY_CHESTS;
    const uint32_t bitmap = GetDailyRewardBitmap(meta);
    const int index = GetNextDailyRewardIndex(bitmap);
    const DailyRewardEntry reward = BalanceTools::Data().DailyRewardData.at(static_cast<size_t>(index));

    MersenneTwister random(SeedOf(meta, GetNextTxId(meta), index));
    std::vector<GameMetaStateEntity*> items;
    const auto giveChests = [&](const char* product, int count) {
        for (int i = 0; i < count; ++i) {
            GameMetaStateEntity& chest = CreateChest(meta, product, random.Next());
            if (chest.hasTxBVer() && chest.txBVer().Data < kFirstTagged) chest.RemoveTxBVer();
            items.push_back(&chest);
        }
    };
    for (int i = 0; i < reward.Boosts; ++i)
        items.push_back(&CreateItem(meta, random.NextDouble() > 0.5 ? "Tb.Prd.All.1" : "Tb.Trn.All.1"));
    giveChests("Lc.Green.1", reward.GreenChests);
    giveChests("Lc.Blue.2", reward.BlueChests);

    AddEntry(meta, Tx_TxType::DailyReward, items, [&](GameMetaStateEntity& entry) {
        entry.AddTxDailyReward(AddDayToDailyRewardBitmap(bitmap), now);
        if (reward.Gems > 0) entry.AddGemDelta(reward.Gems);
    });
    return reward;
}

int TransactionTools::GetNextDailyRewardIndex(uint32_t bitmap) { return std::bit_width(bitmap); }

uint32_t TransactionTools::GetDailyRewardBitmap(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const latest = GetLatestDailyReward(meta);
    return latest ? latest->txDailyReward().Bitmap : 0;
}

uint32_t TransactionTools::AddDayToDailyRewardBitmap(uint32_t bitmap) {
    const int days = GetNextDailyRewardIndex(bitmap) + 1;
    const bool isRoundComplete = days >= static_cast<int>(BalanceTools::Data().DailyRewardData.size());
    return isRoundComplete ? 0 : bitmap | 1u << (days - 1);
}

GameMetaStateEntity* TransactionTools::GetLatestDailyReward(GameMetaStateContext& meta) {
    const auto idOf = [](const GameMetaStateEntity& entity) {
        return entity.hasTxCp() ? entity.txCp().TxEndId : entity.hasTx() ? entity.tx().Id : -1;
    };
    GameMetaStateEntity* latest = nullptr;
    for (GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxDailyReward)->GetEntities()) {
        if (!latest || idOf(*entity) > idOf(*latest)) latest = entity;
    }
    return latest;
}

std::optional<DateTimeOffset> TransactionTools::GetLastDailyReward(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const latest = GetLatestDailyReward(meta);
    return latest ? std::optional(latest->txDailyReward().Time) : std::nullopt;
}

int TransactionTools::GetTotalAmountsOfDailyRewardsReceived(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const checkpoint = GetLatestCheckpoint(meta);
    int count = checkpoint ? checkpoint->txCp().DailyRewardsReceived : 0;
    for (const GameMetaStateEntity* entry : GetTransactionsAfterLastCheckpoint(meta)) {
        count += entry->tx().Type == Tx_TxType::DailyReward;
    }
    return count;
}

void TransactionTools::MakeDailyRewardEligible(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (GameMetaStateEntity* const latest = GetLatestDailyReward(meta)) {
        const TxDailyReward reward = latest->txDailyReward();
        return latest->ReplaceTxDailyReward(reward.Bitmap,
                                            reward.Time - TimeSpan{kDaySeconds * TimeSpan::kTicksPerSecond});
    }
    EnsureInitialCheckpoint(meta);
    const DateTimeOffset start = meta.hasSaveGameInfo() ? meta.saveGameInfo().SaveStart : engine::Clock::Main().Now();
    GetLatestCheckpoint(meta)->AddTxDailyReward(0, start - TimeSpan{2 * kDaySeconds * TimeSpan::kTicksPerSecond});
}

}  // namespace game
