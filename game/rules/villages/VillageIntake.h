#pragma once
#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;

/// How much each village has taken in a second at best, for each class of governor. Boosters do not count.
namespace VillageIntakeStatsExtensions {

void RecordVillageStats(Contexts& contexts, const GameEntity& center);
/// 0 for what nobody has seen, or only long ago.
double GetMaxVillageIntakeForSlotAndClass(GameMetaStateContext& meta, int mapId, int slotId,
                                          GovernorClass governorClass);

}  // namespace VillageIntakeStatsExtensions
}  // namespace game
