#include "game/rules/governors/GovernorTime.h"

#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {

int64_t GovernorTime::GetGovernorGameTimeAnchor(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const checkpoint = TransactionTools::GetLatestCheckpoint(meta);
    const int64_t own = meta.hasGovernorQuestState() ? meta.governorQuestState().GovernorTimeAnchorSecUTC : 0;
    return std::max(own, checkpoint ? checkpoint->txCp().GovernorTimeAnchorSecUTC : 0);
}

int64_t GovernorTime::GetGovernorGameTimeSeconds(Contexts& contexts) {
    return GetGovernorGameTimeAnchor(*contexts.gameMetaState) +
           static_cast<int64_t>(GameContextExt::GetGameTime(*contexts.game));
}

void GovernorTime::SafeAdvanceGovernorTimer(Contexts& contexts, float seconds) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const auto whole = static_cast<int64_t>(seconds);
    if (whole <= 0 || !meta.hasGovernorQuestState() || !TimeTools::TimeSystemAvailable(contexts)) return;
    const int64_t old = GetGovernorGameTimeAnchor(meta);
    const int64_t latest = TimeTools::CurrentTimeClampedIncludingDebugSkip(contexts).ToUnixSeconds();
    meta.governorQuestState().GovernorTimeAnchorSecUTC = std::max(old, std::min(old + whole, latest));
}

}  // namespace game
