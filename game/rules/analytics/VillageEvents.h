#pragma once
#include "game/entities/GameMetaStateComponents.h"
#include "game/lib/Analytics.h"

namespace game {

class Contexts;
class GameMetaStateEntity;

/// What the deliveries to neutral villages tell: whether their prices are fair.
namespace VillageEvents {

/// `price` is in worth of the governor's goods.
Analytics::Parameters CreateGovernorQuestParams(Contexts& contexts, const GameMetaStateEntity& governor,
                                                const GovernorQuestState::I& quest, double intakePerSecond,
                                                double price);
/// A village takes in clearly more than ever before.
void LogVillageIntakeStat(Contexts& contexts, const VillageIntakeStats::Key& key,
                          const VillageIntakeStats::Stats& stats, const GameMetaStateEntity& governor);

}  // namespace VillageEvents
}  // namespace game
