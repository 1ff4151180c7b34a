#pragma once
#include <cstdint>
#include <string_view>

#include "engine/time/DateTime.h"

namespace game {

class Contexts;
class GameMetaStateContext;

/// The clock of the village quests and of the governors on offer, in Unix seconds. It runs with the game clock and
/// never goes back.
namespace GovernorTime {

/// What the game clock is added to: the player's own or the backend's, whichever is later. 0 before the first.
int64_t GetGovernorGameTimeAnchor(GameMetaStateContext& meta);
bool IsGovernorTimeInitialized(GameMetaStateContext& meta);
int64_t GetGovernorGameTimeSeconds(GameMetaStateContext& meta, float inGameSeconds);
int64_t GetGovernorGameTimeSeconds(Contexts& contexts);
engine::DateTimeOffset GetGovernorGameTimeDto(Contexts& contexts);

/// Tells nobody.
void SetGovernorGameTimeAnchor(GameMetaStateContext& meta, int64_t anchor);
/// Whole seconds that the game clock does not count: it is about to begin anew, or they were time away. Never beyond
/// the trusted time. `source` tells the analysts who asked.
void SafeAdvanceGovernorTimer(Contexts& contexts, float seconds, std::string_view source);
void IncreaseGovernorGameTimeAnchorIfQuestStateAvailable(GameMetaStateContext& meta, int64_t seconds,
                                                         int64_t maxGovernorTime, std::string_view source);
/// The clock begins as soon as there is a trusted time to begin with.
void MaybeInitializeGovernorTimeAnchorToServerTime(Contexts& contexts);
/// A reset is when the backend may set the clock forward.
void AdjustGovernorAnchorBasedOnServerShiftInfo(Contexts& contexts);

// The player may have all governors come later, once at a time.

struct Shift {
    int64_t start = 0, seconds = 0;  // 0: there is none
    int64_t End() const { return start + seconds; }
};
/// From 1 to 23 hours. Nothing happens when it is not possible, or too dear.
void CreateGovernorUserOffsetShift(Contexts& contexts, int shiftHours);
Shift GetActiveGovernorUserOffsetShiftInfo(GameMetaStateContext& meta);
/// While it runs, no governor is on offer.
bool IsDuringGovernorUserOffsetShiftState(GameMetaStateContext& meta, float inGameSeconds);
/// When the governors on offer leave, or come after a shift; the smallest time without a trusted clock.
engine::DateTimeOffset GetGovernorTermEndIncludingPendingShifts(Contexts& contexts);

/// What a slot's clock is ahead of the governor clock. Its governors change at whole intervals.
int64_t GetSlotTimeOffset(GameMetaStateContext& meta, int mapId, int slotId, int64_t governorTime);

}  // namespace GovernorTime
}  // namespace game
