#include "game/rules/governors/GovernorTime.h"

#include <algorithm>

#include "engine/time/DateText.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/analytics/AnalyticsParameters.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"

namespace game {

using engine::DateTimeOffset;
using engine::TimeSpan;

namespace {

constexpr int64_t kHour = 3600;

const TxCp* LatestCheckpoint(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const checkpoint = TransactionTools::GetLatestCheckpoint(meta);
    return checkpoint ? &checkpoint->txCp() : nullptr;
}

}  // namespace

// The clock

int64_t GovernorTime::GetGovernorGameTimeAnchor(GameMetaStateContext& meta) {
    const TxCp* const checkpoint = LatestCheckpoint(meta);
    const int64_t own = meta.hasGovernorQuestState() ? meta.governorQuestState().GovernorTimeAnchorSecUTC : 0;
    return std::max(own, checkpoint ? checkpoint->GovernorTimeAnchorSecUTC : 0);
}

bool GovernorTime::IsGovernorTimeInitialized(GameMetaStateContext& meta) {
    return GetGovernorGameTimeAnchor(meta) != 0;
}

int64_t GovernorTime::GetGovernorGameTimeSeconds(GameMetaStateContext& meta, float inGameSeconds) {
    return GetGovernorGameTimeAnchor(meta) + static_cast<int64_t>(inGameSeconds);
}

int64_t GovernorTime::GetGovernorGameTimeSeconds(Contexts& contexts) {
    return GetGovernorGameTimeSeconds(*contexts.gameMetaState, GameContextExt::GetGameTime(*contexts.game));
}

DateTimeOffset GovernorTime::GetGovernorGameTimeDto(Contexts& contexts) {
    return DateTimeOffset::FromUnixSeconds(GetGovernorGameTimeSeconds(contexts));
}

void GovernorTime::SetGovernorGameTimeAnchor(GameMetaStateContext& meta, int64_t anchor) {
    if (!meta.hasGovernorQuestState()) meta.SetGovernorQuestState({}, anchor);
    meta.governorQuestState().GovernorTimeAnchorSecUTC = anchor;
}

void GovernorTime::IncreaseGovernorGameTimeAnchorIfQuestStateAvailable(GameMetaStateContext& meta, int64_t seconds,
                                                                       int64_t maxGovernorTime,
                                                                       std::string_view source) {
    if (seconds <= 0 || !meta.hasGovernorQuestState()) return;
    const int64_t old = GetGovernorGameTimeAnchor(meta), wanted = old + seconds;
    Analytics::Parameters parameters{{"OldAnchor", old},
                                     {"NewAnchor", wanted},
                                     {"MaxTime", maxGovernorTime},
                                     {"Delta", seconds},
                                     {"SaveId", AnalyticsParameters::SaveId()},
                                     {"Source", source}};
    if (maxGovernorTime < wanted) {
        const int64_t over = wanted - maxGovernorTime;
        const auto span = [](int64_t length) { return engine::ToText(TimeSpan{length * TimeSpan::kTicksPerSecond}); };
        const auto time = [](int64_t at) { return engine::ToText(DateTimeOffset::FromUnixSeconds(at)); };
        Logger::Debug(Format("Gov timer ahead by {0} NewTime {1} MaxTime {2} Delta {3}", span(over), time(wanted),
                             time(maxGovernorTime), span(seconds)));
        parameters["Over"] = over;
        Analytics::LogEvent("Gov_Anchor_Limit", parameters);
    }
    Analytics::LogEvent("Gov_Anchor_Update", parameters);
    SetGovernorGameTimeAnchor(meta, std::max(old, std::min(wanted, maxGovernorTime)));
}

void GovernorTime::SafeAdvanceGovernorTimer(Contexts& contexts, float seconds, std::string_view source) {
    if (!TimeTools::TimeSystemAvailable(contexts)) return;
    IncreaseGovernorGameTimeAnchorIfQuestStateAvailable(
        *contexts.gameMetaState, static_cast<int64_t>(seconds),
        TimeTools::CurrentTimeClampedIncludingDebugSkip(contexts).ToUnixSeconds(), source);
}

void GovernorTime::MaybeInitializeGovernorTimeAnchorToServerTime(Contexts& contexts) {
    constexpr int64_t kBehind = 10;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (const int64_t anchor = GetGovernorGameTimeAnchor(meta); anchor != 0) {
        // Only the backend's so far: quests need a place of their own, and time away is added to it.
        if (!meta.hasGovernorQuestState()) SetGovernorGameTimeAnchor(meta, anchor);
        return;
    }
    if (!TimeTools::TimeSystemAvailable(contexts)) return;
    const IdleTimeCalculator& clock = *contexts.appState->ntpTimeHandler().TimeCalculator;
    if (!clock.GetNtpTime().IsTrusted || clock.IsCurrentTimeClamped()) return;
    const auto played = static_cast<int64_t>(GameContextExt::GetGameTime(*contexts.game));
    SetGovernorGameTimeAnchor(meta, clock.GetCurrentTimeClamped().ToUnixSeconds() - (played + kBehind));
}

void GovernorTime::AdjustGovernorAnchorBasedOnServerShiftInfo(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const TxCp* const checkpoint = LatestCheckpoint(meta);
    if (!checkpoint || checkpoint->GovernorTimeAnchorSecShiftNextReset <= 0) return;
    const auto later = TransactionTools::GetTransactionsAfterLastCheckpoint(meta);
    if (std::ranges::any_of(later, [](const GameMetaStateEntity* entry) { return entry->hasTxReset(); })) return;
    SafeAdvanceGovernorTimer(contexts, static_cast<float>(checkpoint->GovernorTimeAnchorSecShiftNextReset),
                             "ShiftAdjust");
}

// The player's shift

void GovernorTime::CreateGovernorUserOffsetShift(Contexts& contexts, int shiftHours) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!IsGovernorTimeInitialized(meta) || shiftHours < 1 || shiftHours > 23) return;
    if (!LatestCheckpoint(meta) || GetActiveGovernorUserOffsetShiftInfo(meta).start != 0) return;
    const float now = GameContextExt::GetGameTime(*contexts.game);
    const int64_t start =
        GetGovernorGameTimeSeconds(meta, now) + NeutralVillageQuestTools::GetSlotTimeLeft(meta, 1, 0, now);
    TransactionTools::CreateGovernorUserTimeOffsetTx(meta, start, static_cast<int>(shiftHours * kHour));
}

GovernorTime::Shift GovernorTime::GetActiveGovernorUserOffsetShiftInfo(GameMetaStateContext& meta) {
    const TxCp* const checkpoint = LatestCheckpoint(meta);
    Shift known;
    if (checkpoint && checkpoint->GovernorPendingUserTimeOffsetStartSecUTC > 0)
        known = {checkpoint->GovernorPendingUserTimeOffsetStartSecUTC, checkpoint->GovernorPendingUserTimeOffsetSec};

    const GameMetaStateEntity* last = nullptr;
    for (const GameMetaStateEntity* entry : TransactionTools::GetTransactionsAfterLastCheckpoint(meta)) {
        const bool isShift = entry->tx().Type == Tx_TxType::GovAdjustUserTimeOffset;
        if (isShift && (!last || entry->tx().Id > last->tx().Id)) last = entry;
    }
    if (!last || last->txTimestamp().T < known.start) return known;
    return {last->txTimestamp().T, last->txValue().V};
}

bool GovernorTime::IsDuringGovernorUserOffsetShiftState(GameMetaStateContext& meta, float inGameSeconds) {
    const Shift shift = GetActiveGovernorUserOffsetShiftInfo(meta);
    const int64_t now = GetGovernorGameTimeSeconds(meta, inGameSeconds);
    return now >= shift.start && now < shift.End();
}

DateTimeOffset GovernorTime::GetGovernorTermEndIncludingPendingShifts(Contexts& contexts) {
    const auto now = ContextsExt::GetCheckedTime(contexts);
    if (!now) return {};
    GameMetaStateContext& meta = *contexts.gameMetaState;
    int64_t left = NeutralVillageQuestTools::GetSlotTimeLeft(meta, 1, 1, GameContextExt::GetGameTime(*contexts.game));
    const Shift shift = GetActiveGovernorUserOffsetShiftInfo(meta);
    if (shift.start > 0 && GetGovernorGameTimeSeconds(contexts) < shift.End()) left += shift.seconds;
    return *now + TimeSpan{left * TimeSpan::kTicksPerSecond};
}

int64_t GovernorTime::GetSlotTimeOffset(GameMetaStateContext& meta, int mapId, int slotId, int64_t governorTime) {
    const TxCp* const checkpoint = LatestCheckpoint(meta);
    int64_t slots = 0, total = 0;
    if (checkpoint) {
        const auto& offsets = checkpoint->GovernorSlotOffset;
        const auto own = std::ranges::find_if(
            offsets, [&](const auto& offset) { return offset.MapId == mapId && offset.VillageCenterId == slotId; });
        if (own != offsets.end()) slots = own->TimeOffsetUnixUtcSeconds;
        total = checkpoint->GovernorTotalUserTimeOffsetSec;
    }
    const Shift shift = GetActiveGovernorUserOffsetShiftInfo(meta);
    if (shift.start >= 1 && governorTime >= shift.End()) total += shift.seconds;
    const int64_t start = meta.hasSaveGameInfo() ? meta.saveGameInfo().SaveStart.utcTicks : 0;
    const int64_t hourOfStart = start / TimeSpan::kTicksPerSecond / kHour % 24;
    return slots - (total + hourOfStart * kHour);
}

}  // namespace game
