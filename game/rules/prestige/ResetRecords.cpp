/*
 * Writes, finds and prunes the log entries that resets leave in the game meta state. Recording
 * runs from RecordResetStats, which stamps the time of the last reset, through the RecordReset
 * that picks time and map, to the one that adds the entry. Entries rank by their number, not their
 * time, and a separate counter keeps the numbering going when no entry is left.
 */
#include "game/rules/prestige/ResetRecords.h"

#include "engine/time/Clock.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

/// The one with the highest number among those that pass.
template <class Passes>
GameMetaStateEntity* FindLast(GameMetaStateContext& meta, Passes passes) {
    GameMetaStateEntity* last = nullptr;
    for (GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::TxReset)->GetEntities()) {
        if (passes(*entry) && (!last || entry->txReset().N > last->txReset().N)) last = entry;
    }
    return last;
}

// An entry without a map id belongs to no map, so ClearOldResets leaves it alone.
bool IsForMap(const GameMetaStateEntity& entry, int mapId) { return entry.hasTxMapId() && entry.txMapId().Id == mapId; }

}  // namespace

GameMetaStateEntity* TransactionTools::GetLastReset(GameMetaStateContext& meta) {
    return FindLast(meta, [](const GameMetaStateEntity&) { return true; });
}

GameMetaStateEntity* TransactionTools::GetLastResetForMap(GameMetaStateContext& meta, int mapId) {
    return FindLast(meta, [mapId](const GameMetaStateEntity& entry) { return IsForMap(entry, mapId); });
}

// With entries 3 and 5 the result is 5. With no entry the stored counter answers, and without that
// 0, so that the first reset gets number 1.
int TransactionTools::GetLastResetNum(GameMetaStateContext& meta) {
    if (const GameMetaStateEntity* last = GetLastReset(meta)) return last->txReset().N;
    return meta.hasResets() ? meta.resets().Value : 0;
}

void TransactionTools::RecordResetStats(Contexts& contexts) {
    const engine::DateTimeOffset now = ContextsExt::GetCheckedTime(contexts).value_or(engine::Clock::Main().Now());
    contexts.gameMetaState->ReplaceTimeOfLastReset(now, std::nullopt);
    RecordReset(contexts);
}

void TransactionTools::RecordReset(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int currentMap = contexts.game->hasMapVersion() ? contexts.game->mapVersion().MapId : 0;
    // Without a chosen next map the entry names the current one.
    const int nextMap = meta.hasMapCampaignNext() ? meta.mapCampaignNext().Data : currentMap;
    const auto now = ContextsExt::GetCheckedTimeClamped(contexts);
    RecordReset(meta, now ? now->ToUnixSeconds() : 0, nextMap);
}

void TransactionTools::RecordReset(GameMetaStateContext& meta, int64_t unixSeconds, int nextMapId) {
    const int number = GetLastResetNum(meta) + 1;
    AddEntry(meta, Tx_TxType::Reset, {}, [&](GameMetaStateEntity& entry) {
        entry.AddTxTimestamp(unixSeconds);
        entry.AddTxReset(number);
        entry.AddTxMapId(nextMapId);
    });
    meta.ReplaceResets(number);
}

void TransactionTools::ClearOldResets(GameMetaStateContext& meta) {
    constexpr int kMaps = 6;
    constexpr int64_t kDay = 86400;
    // This entry stays whatever its age.
    const GameMetaStateEntity* kept = GetLastTxWithContentVersionInContext(meta);
    for (int mapId = 0; mapId < kMaps; ++mapId) {
        const GameMetaStateEntity* last = GetLastResetForMap(meta, mapId);
        if (!last) continue;
        // The cut-off hangs on the map's own last reset, not on the present time. With that at
        // 200000 it is 113600: an entry at 113600 stays, one at 113599 goes.
        const int64_t oldest = last->txTimestamp().T - kDay;
        for (GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::TxReset)->GetEntities()) {
            if (entry != kept && IsForMap(*entry, mapId) && entry->txTimestamp().T < oldest) meta.DestroyEntity(entry);
        }
    }
}

}  // namespace game
