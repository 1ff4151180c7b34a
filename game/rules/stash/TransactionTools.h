#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;
struct TxCp;
enum class Tx_TxType : int32_t;

/// The log of everything the player won and spent. The backend's latest checkpoint confirms all that came before it,
/// and whatever he owns follows from that checkpoint and the entries after it: nothing is counted elsewhere.
namespace TransactionTools {

/// Writes an entry, an entity with `Tx`. The new items know that they come from it, and it knows them; `tell` adds what
/// it says besides. `Tx` comes last: who listens for entries sees whole ones.
void AddEntry(GameMetaStateContext& meta, Tx_TxType type, std::span<GameMetaStateEntity* const> newItems,
              const std::function<void(GameMetaStateEntity& entry)>& tell);

/// None without any.
GameMetaStateEntity* GetLatestCheckpoint(GameMetaStateContext& meta);
/// Up to which entry it confirms; -1 without one.
int GetLastConfirmedTxId(GameMetaStateContext& meta);
// From 1 on; never one that was used before.
int GetNextTxId(GameMetaStateContext& meta);
int GetNextItemId(GameMetaStateContext& meta);
/// 0 without any.
int GetLastTxId(GameMetaStateContext& meta);

/// In no particular order; none before the first checkpoint.
std::vector<GameMetaStateEntity*> GetTransactionsAfterLastCheckpoint(GameMetaStateContext& meta);
/// The last entry of the type that is for the product, or that made an item of it; none when there is none.
GameMetaStateEntity* GetLastTxWith(GameMetaStateContext& meta, Tx_TxType type, std::string_view productId);
/// The last entry of the log that says with which content the game was played; none when no entry does.
GameMetaStateEntity* GetLastTxWithContentVersionInContext(GameMetaStateContext& meta);

/// The gems that the player has.
int GetGemTotal(GameMetaStateContext& meta);

/// Every log begins with a checkpoint.
void EnsureInitialCheckpoint(GameMetaStateContext& meta);
/// The backend has confirmed the log: what the checkpoint says of it replaces the entries, and used items go. The gems
/// stay what they are. Changes nothing when there are newer entries, or when the checkpoint cannot belong to this log.
void ApplyCheckpoint(GameMetaStateContext& meta, const TxCp& checkpoint);

/// Ids grow from 1 on, and never come near the largest number.
inline constexpr int kHighestId = 2'000'000'000;
/// For a log that was just loaded: strange ids are told, and become new ones.
void RepairLog(GameMetaStateContext& meta);

/// Acts on the running game: at once, or as soon as the save under way has its text. For what comes by itself; a button
/// asks `ContextsExt::AreTransactionsPossible` and does nothing.
void WhenPossible(std::function<void()> act);

/// The seeds that do not come from the backend stay below this. It reckons them in the same way.
inline constexpr int64_t kSeeds = 131071;
/// When the save was begun, as seeds take it: 100 ns since the year 1, cut to 32 bits. 0 for a game never saved.
int32_t GetSaveStartSeed(GameMetaStateContext& meta);

}  // namespace TransactionTools
}  // namespace game
