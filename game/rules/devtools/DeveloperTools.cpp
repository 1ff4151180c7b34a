#include "game/rules/devtools/DeveloperTools.h"

#include "game/entities/AppStateContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Spiral.h"
#include "game/rules/frame/IdleTimeCalculator.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/prestige/MapCampaignStateExt.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/prestige/RunPrestige.h"

namespace game {
namespace {

void GiveBack(GameEntity& cell) {
    cell.isPlayerOwned(false);
    if (!cell.hasLockState()) cell.AddLockState(LockStates::Unlockable, {});
}

}  // namespace

void DeveloperTools::ClearFog(Contexts& contexts) {
    for (GameEntity* cell : contexts.game->GetGroup(GameMatcher::Hidden)->GetEntities()) cell->isHidden(false);
}

void DeveloperTools::ClearResources(Contexts& contexts) {
    for (GameEntity* store : contexts.game->GetGroup(GameMatcher::ResourceTable)->GetEntities())
        store->ReplaceResourceTable(ResourceList());
}

void DeveloperTools::CompleteMaps(Contexts& contexts) {
    static constexpr int kTiles[] = {210, 195, 185, 155};
    int mapId = 0;
    for (const int tiles : kTiles) MapCampaignStateExt::SetMapCampaignState(contexts, mapId++, tiles);
}

void DeveloperTools::ResetShrines(Contexts& contexts) {
    for (GameEntity* cell : contexts.game->GetGroup(GameMatcher::Building)->GetEntities())
        if (cell->building().Data == BuildingType::UnlockShrine) GiveBack(*cell);
}

void DeveloperTools::ResetVillages(Contexts& contexts) {
    constexpr int kRings = 3;
    const MapCampaign::Entry* const map = BalanceTools::CurrentMapData(contexts);
    if (!map) return;
    GameContext& game = *contexts.game;
    for (const auto& [center, village] : map->VillageId) {
        GameEntity* const middle = GridEntityExt::GetGridEntitySafe(game, center);
        if (!middle) continue;
        CellStateTools::AddCellStateFlags(*middle, CellStates::AffectedByVillage);
        GiveBack(*middle);
        for (const HexCoord step : GridExt::Spiral(kRings).subspan(1)) {
            GameEntity* const cell = GridEntityExt::GetGridEntitySafe(game, center + step);
            if (cell && cell->isPlayerOwned() &&
                CellStateTools::HasAllCellStateFlags(*cell, CellStates::AffectedByVillage))
                GiveBack(*cell);
        }
    }
}

void DeveloperTools::GrantPrestigeOfNextReset(Contexts& contexts) {
    TransactionTools::RecordResetStats(contexts);
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const double gain = BalanceTools::ComputePrestigeGainedOnReset(contexts).Total;
    meta.ReplacePrestige(PrestigeExtension::GetCurrentPrestige(meta) + gain);
}

void DeveloperTools::ClampWalltime(Contexts& contexts) {
    constexpr double kDay = 24 * 3600;
    AppStateContext& appState = *contexts.appState;
    if (!appState.hasNtpTimeHandler()) return;
    IdleTimeCalculator& calculator = *appState.ntpTimeHandler().TimeCalculator;
    calculator.SetNewTimeFromTrustedSource(calculator.GetCurrentTimeClamped() - engine::TimeSpan::FromSeconds(kDay));
}

void DeveloperTools::SkipTime(Contexts& contexts, double seconds) {
    GameEventsContext& events = *contexts.gameEvents;
    events.isManualSaveRequestEvent(true);
    events.isManualSaveRequestEvent(false);

    const engine::TimeSpan skipped = engine::TimeSpan::FromSeconds(seconds);
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (meta.hasSaveGameInfo())
        meta.saveGameInfo().DebugSkipAmount = TimeTools::GetSkipTimeSinceGameStart(meta) + skipped;
    if (meta.hasTimeOfLastReset())
        meta.timeOfLastReset().DebugSkipAmount = TimeTools::GetSkipTimeSinceReset(meta) + skipped;

    GameEventsEntity& leap = *events.CreateEntity();
    leap.AddTimestamp(GameContextExt::GetGameTime(*contexts.game), 0, 0);
    leap.AddTimeLeapEvent(seconds, false, {});
}

}  // namespace game
