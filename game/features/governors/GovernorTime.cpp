#include "game/features/governors/GovernorTime.h"

#include <algorithm>

#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/features/meta/TransactionTools.h"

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

}  // namespace game
