#pragma once
#include <cstdint>

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;

/// Each reset leaves an entry in the log of transactions: its number, when it was, and the map that came next.
namespace TransactionTools {

/// A run begins now: for the clock and in the log.
void RecordResetStats(Contexts& contexts);
/// A reset now, onto the map that was chosen.
void RecordReset(Contexts& contexts);
void RecordReset(GameMetaStateContext& meta, int64_t unixSeconds, int nextMapId);

/// None without any.
GameMetaStateEntity* GetLastReset(GameMetaStateContext& meta);
GameMetaStateEntity* GetLastResetForMap(GameMetaStateContext& meta, int mapId);
/// Counts also those whose entries have gone.
int GetLastResetNum(GameMetaStateContext& meta);

/// Keeps of each map the last day of its entries.
void ClearOldResets(GameMetaStateContext& meta);

}  // namespace TransactionTools
}  // namespace game
