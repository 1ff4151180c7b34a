#include "game/rules/devtools/Kingdom.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/devtools/KingdomGovernors.h"
#include "game/rules/devtools/KingdomLevels.h"
#include "game/rules/devtools/KingdomPlan.h"
#include "game/rules/quests/PassedQuests.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

void Research(Contexts& contexts, int level) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    OrderedMap<BuildingType, bool> seen;  // else every building would be announced as new
    for (const auto& [type, name] : EnumNames<BuildingType>::entries) seen[type] = false;
    meta.ReplaceContentNotYetSeenState(std::move(seen));

    for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data) {
        if (TechStateTools::IsNotImplementedYet(contexts, id)) continue;
        const int reached = std::min(level, TechStateTools::GetMaxLevel(id));
        TechStateTools::UnlockTechImmediate(contexts, id);
        GameMetaStateEntity& state = *meta.GetEntityWithTechStateInfo(id);
        if (reached <= state.level().Data) continue;
        state.ReplaceLevel(reached);
        TechStateTools::ProcessUnlock(contexts, id);
    }
}

/// Enough for ten more tiles and one more building of each kind.
ResourceList Stocks(const KingdomPlan& plan) {
    OrderedMap<BuildingType, int> existing;
    for (const auto& [place, kind] : plan.Buildings()) ++existing[kind];
    ResourceList stocks = BalanceTools::CoreBuildCost(BuildingType::Settlement, existing[BuildingType::Settlement]);
    stocks.Multiply(10);
    for (const auto& [kind, count] : existing) {
        if (BalanceTools::Data().BuildCostBaseTable.contains(kind))
            stocks.AddResources(BalanceTools::CoreBuildCost(kind, count));
    }
    return stocks;
}

}  // namespace

void Kingdom::Found(Contexts& contexts, int tiles) {
    GameContext& game = *contexts.game;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int mapId = GameContextExt::GetCurrentMapId(game);
    const MapCampaign::Entry* map = BalanceTools::Data().GetMap(mapId);
    meta.ReplacePrestige(std::max(100.0, map ? 1.5 * map->PrestigeGate : 0));
    meta.ReplaceResets(std::max(mapId, 0) + 1);
    Research(contexts, std::clamp(tiles / 3, 1, 100));

    const KingdomPlan plan(game, tiles);
    const KingdomLevels levels(contexts, plan.Buildings());
    for (const auto& [place, kind] : plan.Buildings()) {
        const int level = levels.Of(place);
        const bool isLand = level == 0 || kind == BuildingType::Settlement || GameRules::IsPermanentMapBuilding(kind);
        const BuildingType built = isLand && kind != BuildingType::Castle ? BuildingType::Settlement : kind;
        contexts.gameEvents->CreateEntity()->AddBuildEvent(built, place, std::max(1, level), !isLand);
    }

    GameEntity& home = *GridEntityExt::GetCastleCell(game);
    home.resourceTable().Amount.AddResources(Stocks(plan));
    home.ReplaceResourceTable(home.resourceTable());
    WinGovernors(contexts, plan.Buildings());
}

bool Kingdom::Select(BuildingType kind) {
    Contexts& contexts = Contexts::sharedInstance();
    if (contexts.appState->isLoading()) return false;
    for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(*contexts.game)->GetEntities()) {
        if (BuildingTypeTools::RemapBuildingVariants(cell->building().Data) != kind) continue;
        contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
        return true;
    }
    return false;
}

Kingdom::Wish& Kingdom::Wanted() {
    static Wish wish;
    return wish;
}

void Kingdom::Prepare(Contexts& contexts) {
    if (Wanted().tiles >= 0 || Wanted().mapId >= 0) PassedQuests::CompleteAllButGoals(contexts);
    if (Wanted().mapId >= 0) contexts.gameMetaState->SetMapCampaignNext(Wanted().mapId);
}

}  // namespace game
