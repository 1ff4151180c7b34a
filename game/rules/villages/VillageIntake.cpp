#include "game/rules/villages/VillageIntake.h"

#include <algorithm>

#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/analytics/VillageEvents.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {

using namespace NeutralVillageQuestTools;

namespace {

bool IsBoosterRunning(GameContext& game) {
    const auto boosts =
        game.GetGroup(GameMatcher::AllOf(GameMatcher::BoostId, GameMatcher::BoostActive))->GetEntities();
    return std::any_of(boosts.begin(), boosts.end(),
                       [](const GameEntity* boost) { return BoostIds::IsTimedBoost(boost->boostId().Data); });
}

}  // namespace

void VillageIntakeStatsExtensions::RecordVillageStats(Contexts& contexts, const GameEntity& center) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const double prestige = PrestigeExtension::GetCurrentPrestige(meta);
    if (!IsQuestActive(center) || prestige > BalanceTools::CurrentMapEndPrestige(contexts)) return;
    if (!contexts.resourceCollectors->hasResourceTransportEconomyResult() || IsBoosterRunning(*contexts.game)) return;
    const GameMetaStateEntity* const governor = GetEphemeralGovernor(contexts, center);
    if (!governor) return;
    const double intake =
        EconomyUtils::GetResourceSurplusPerSecond(center, contexts, GovernorTools::GetGovernorResourceType(*governor));
    if (!(intake > 0)) return;

    if (!meta.hasVillageIntakeStats()) meta.SetVillageIntakeStats({});
    const VillageIntakeStats::Key key{GameContextExt::GetCurrentMapId(*contexts.game), *FindSlot(contexts, center),
                                      TxProductIdExt::GetGovernorClass(governor->txProductId().Data)};
    VillageIntakeStats::Stats& best = meta.villageIntakeStats().Data[key];
    const double before = best.IntakePerSec;
    if (intake <= before) return;
    best = {prestige, intake};
    constexpr double kWorthTelling = 1.05;
    if (before > 0 && intake > kWorthTelling * before)
        VillageEvents::LogVillageIntakeStat(contexts, key, best, *governor);
}

double VillageIntakeStatsExtensions::GetMaxVillageIntakeForSlotAndClass(GameMetaStateContext& meta, int mapId,
                                                                        int slotId, GovernorClass governorClass) {
    constexpr double kOutgrown = 10;
    if (!meta.hasVillageIntakeStats()) return 0;
    const VillageIntakeStats::Stats* const best = meta.villageIntakeStats().Data.Find({mapId, slotId, governorClass});
    if (!best || PrestigeExtension::GetCurrentPrestige(meta) / (best->Prestige + 1) > kOutgrown) return 0;
    return best->IntakePerSec;
}

}  // namespace game
