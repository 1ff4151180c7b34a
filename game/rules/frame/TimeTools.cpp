#include "game/rules/frame/TimeTools.h"

#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/IdleTimeCalculator.h"

namespace game {

using engine::DateTimeOffset;
using engine::TimeSpan;

namespace {
IdleTimeCalculator* CalculatorOf(Contexts& contexts) {
    return contexts.appState->hasNtpTimeHandler() ? contexts.appState->ntpTimeHandler().TimeCalculator : nullptr;
}
}  // namespace

std::optional<DateTimeOffset> ContextsExt::GetCheckedTime(Contexts& contexts) {
    const IdleTimeCalculator* calculator = CalculatorOf(contexts);
    return calculator ? std::optional(calculator->GetCurrentTime()) : std::nullopt;
}

std::optional<DateTimeOffset> ContextsExt::GetCheckedTimeClamped(Contexts& contexts) {
    const IdleTimeCalculator* calculator = CalculatorOf(contexts);
    return calculator ? std::optional(calculator->GetCurrentTimeClamped()) : std::nullopt;
}

TimeSpan ContextsExt::GetTotalTimeSinceSavegameStart(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasSaveGameInfo()) return {};
    const DateTimeOffset now = GetCheckedTime(contexts).value_or(engine::Clock::Main().Now());
    return now - meta.saveGameInfo().SaveStart + TimeTools::GetSkipTimeSinceGameStart(meta);
}

bool TimeTools::TimeSystemAvailable(Contexts& contexts) { return contexts.appState->hasNtpTimeHandler(); }

DateTimeOffset TimeTools::CurrentTimeClampedIncludingDebugSkip(Contexts& contexts) {
    return CalculatorOf(contexts)->GetCurrentTimeClamped() + GetSkipTimeSinceGameStart(*contexts.gameMetaState);
}

TimeSpan TimeTools::GetSkipTimeSinceReset(GameMetaStateContext& meta) {
    return meta.hasTimeOfLastReset() ? meta.timeOfLastReset().DebugSkipAmount.value_or(TimeSpan{}) : TimeSpan{};
}

TimeSpan TimeTools::GetSkipTimeSinceGameStart(GameMetaStateContext& meta) {
    return meta.hasSaveGameInfo() ? meta.saveGameInfo().DebugSkipAmount.value_or(TimeSpan{}) : TimeSpan{};
}

}  // namespace game
