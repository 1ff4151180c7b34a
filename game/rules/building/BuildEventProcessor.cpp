#include "game/rules/building/BuildEventProcessor.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/content/CastleUnlocks.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/ConstructionExtension.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"

namespace game {

void BuildEventProcessorTools::ValidateResourceTable(Contexts& contexts, GameEntity& cell, BuildingType newType) {
    if (!cell.hasResourceTable()) return;
    ResourceList& stock = cell.resourceTable().Amount;
    const ResourceList before = stock.Copy();
    const bool isStore = GridEntityExt::IsCollectorBuilding(cell);
    const bool keepsNothing = newType == BuildingType::University || newType == BuildingType::Academy;
    const std::vector<ResourceType>& collected = BalanceTools::CollectedResourceTypesForBuildingType(newType);
    const ResourceType product = BalanceTools::ProducedResource(newType);

    bool changed = false;
    for (const auto& [type, amount] : before) {
        const bool stays =
            isStore ? !keepsNothing && std::ranges::find(collected, type) != collected.end() : type == product;
        if (!(amount > 0) || stays) continue;
        double left = 0;
        if (isStore) {
            left = EconomyUtils::TryStoreInCastle(contexts, amount, type, GridEntityExt::GetCellPosition(cell),
                                                  {.forceOverLimit = true, .dontTrackForPrestige = true});
        }
        stock.SetResource(type, left);
        changed = true;
    }
    if (changed) cell.ReplaceResourceTable(cell.resourceTable());
}

/// Lets a building stand on a cell, which becomes the player's.
class BuildEventProcessor : public ReactiveSystem<GameEventsEntity> {
public:
    explicit BuildEventProcessor(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::BuildEvent)), contexts_(contexts) {}

private:
    bool Filter(GameEventsEntity& event) override { return event.isEnabled() && event.hasBuildEvent(); }

    void React(std::span<GameEventsEntity* const> events) override {
        for (const GameEventsEntity* event : events) Build(event->buildEvent());
    }

    void Build(const BuildEvent event) {
        GameEntity& cell = GridEntityExt::EnsureGridEntity(*contexts_.game, event.Position);
        const bool isDone = cell.hasConstruction() && cell.construction().Level == 1 &&
                            ConstructionExtension::IsPaid(cell.construction());
        if (isDone) cell.RemoveConstruction();
        if (cell.hasLockState()) cell.RemoveLockState();
        const bool isTaken = GameRules::IsPermanentMapBuilding(cell) && cell.building().Data != event.Type;
        if (!isTaken) SetBuilding(cell, event);
        if (event.DebugInstaPurchaseAutomation) SetAutomation(cell, true);
        if (cell.hasClaimLandEffect() && event.NewLevel == 1) ApplyClaimEffect(cell);
        if (event.Type == BuildingType::Castle) ApplyCastleLevel(cell, event.NewLevel);
        cell.isPlayerOwned(true);
    }

    void SetBuilding(GameEntity& cell, const BuildEvent& event) {
        if (!cell.hasBuilding() || GameRules::IsUpgradableBuilding(cell.building().Data))
            cell.ReplaceLevel(event.NewLevel);
        if (cell.hasBuilding() && cell.building().Data == event.Type) return;
        // A lost chest stays until it is collected.
        if (GridEntityExt::GetBuildingType(&cell) != BuildingType::Collectible) {
            BuildEventProcessorTools::ValidateResourceTable(contexts_, cell, event.Type);
            cell.ReplaceBuilding(event.Type);
        }
        SetAutomation(cell, false);
    }

    static void SetAutomation(GameEntity& cell, bool value) {
        cell.isResourceProducerAutoStart(value);
        cell.isResourceCollectorTarget(value);
    }

    void ApplyClaimEffect(GameEntity& cell) {
        const ClaimLandEffect effect = cell.claimLandEffect();
        for (const BuildingType type : effect.UnlocksBuilding) ContentUnlockTools::UnlockBuilding(contexts_, type);
        for (const TerrainType type : effect.UnlocksTerrain) ContentUnlockTools::UnlockTerrain(contexts_, type);
        contexts_.gameEvents->CreateEntity()->AddClaimLandEffectEvent(&cell);
    }

    void ApplyCastleLevel(GameEntity& castle, int level) {
        if (level > 1) return CastleUnlocks::ProcessCastleUnlocks(contexts_, level);
        ResourceList start = ResourceTools::CreateResourceList();
        BalanceTools::SetStartResources(start);
        castle.ReplaceResourceTable(std::move(start));
    }

    Contexts& contexts_;
};
SYSTEM(BuildEventProcessor)

}  // namespace game
