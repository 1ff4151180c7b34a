#include "game/rules/prestige/GameStatsExt.h"

#include "game/entities/GameMetaStateContext.h"

namespace game {

int GameStatsExt::GetBanditFights(GameMetaStateContext& meta) {
    return meta.hasGameStats() ? meta.gameStats().BanditFights : 0;
}

void GameStatsExt::IncreaseBanditFightsStat(GameMetaStateContext& meta) {
    meta.ReplaceGameStats(GetBanditFights(meta) + 1);
}

}  // namespace game
