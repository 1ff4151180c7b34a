#pragma once
#include <cstdint>
#include <optional>

#include "engine/time/DateTime.h"

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;
struct DailyRewardEntry;

/// A gift for each day on which the player comes. They follow a list, and a day without him skips none; after the last
/// one the list begins again. A bitmap tells which ones of this round he has.
namespace TransactionTools {

/// Not before the tutorial's end, nor on the day of the last one.
bool IsEligibleForDailyReward(Contexts& contexts);
/// Answers what he got; none when it is not yet time.
std::optional<DailyRewardEntry> ProcessDailyReward(Contexts& contexts);
DailyRewardEntry CreateDailyRewardTxAndItems(GameMetaStateContext& meta, engine::DateTimeOffset now);

uint32_t GetDailyRewardBitmap(GameMetaStateContext& meta);
uint32_t AddDayToDailyRewardBitmap(uint32_t bitmap);
/// The place in the list of the next one.
int GetNextDailyRewardIndex(uint32_t bitmap);

/// The log's entry, or the checkpoint that stands for it; none before the first.
GameMetaStateEntity* GetLatestDailyReward(GameMetaStateContext& meta);
std::optional<engine::DateTimeOffset> GetLastDailyReward(GameMetaStateContext& meta);
int GetTotalAmountsOfDailyRewardsReceived(GameMetaStateContext& meta);

/// For developers.
void MakeDailyRewardEligible(Contexts& contexts);

}  // namespace TransactionTools
}  // namespace game
