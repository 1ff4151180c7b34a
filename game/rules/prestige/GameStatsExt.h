#pragma once

namespace game {

class GameMetaStateContext;

/// What is counted over all runs.
namespace GameStatsExt {

int GetBanditFights(GameMetaStateContext& meta);
void IncreaseBanditFightsStat(GameMetaStateContext& meta);

}  // namespace GameStatsExt
}  // namespace game
