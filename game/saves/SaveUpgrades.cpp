#include "game/saves/SaveUpgrades.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveGameTools.h"

namespace game {
namespace {

using Change = void (*)(GameEntity& entity);

void ForEach(Contexts& contexts, const Matcher<GameEntity>& matcher, Change change) {
    for (GameEntity* entity : contexts.game->GetGroup(matcher)->GetEntities()) change(*entity);
}

void TakeCycleTimesFromTheContent(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::ResourceProducer, [](GameEntity& entity) {
        if (!entity.hasBuilding()) return;
        entity.resourceProducer().CycleTime =
            BalanceTools::BuildingProductionTime(entity.building().Data, entity.hasLevel() ? entity.level().Data : 1);
        entity.ReplaceResourceProducer(entity.resourceProducer());
    });
}

void CoverTheLandWithFog(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::Terrain, [](GameEntity& entity) { entity.isHidden(true); });
}

void AutomateAllProducers(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::ResourceProducer, [](GameEntity& entity) {
        entity.isResourceProducerAutoStart(true);
        entity.isResourceCollectorTarget(true);
    });
}

void DistrustTheClock(Contexts&, SaveGame& save) {
    save.HasNetTime = false;
    save.NetTime = save.WallTime;
}

void LetCartsCollectFromAutomatedProducers(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::ResourceProducer, [](GameEntity& entity) {
        if (entity.isResourceProducerAutoStart()) entity.isResourceCollectorTarget(true);
    });
}

/// Players who had only begun begin anew: what they know of the game is no longer so.
void RestartUnfinishedTutorials(Contexts& contexts, SaveGame&) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasTotalResourcesCollectedInRun()) meta.SetTotalResourcesCollectedInRun(ResourceList{}.Copy());
    const bool hasPlayed = CreateNewQuestsSystem::IsTutorialComplete(contexts) ||
                           GameMetaStateContextsExt::GetTotalAmountOfResets(meta) > 0 ||
                           PrestigeExtension::GetCurrentPrestige(meta) > 0;
    // The frame until then is played with this game.
    if (!hasPlayed) SaveGameTools::WipeSaveAndRestartNextFrame(contexts);
}

void ReplaceVillageWithCastle(Contexts& contexts, SaveGame&) {
    using enum BuildingType;
    ForEach(contexts, GameMatcher::Building, [](GameEntity& entity) {
        if (entity.building().Data == Village) entity.ReplaceBuilding(Castle);
    });
    ForEach(contexts, GameMatcher::Construction, [](GameEntity& entity) {
        if (entity.construction().Type != Village) return;
        entity.construction().Type = Castle;
        entity.ReplaceConstruction(entity.construction());
    });
    ForEach(contexts, GameMatcher::CartCapacityBoost, [](GameEntity& entity) {
        std::ranges::replace(entity.cartCapacityBoost().BuildingType, Village, Castle);
        entity.ReplaceCartCapacityBoost(entity.cartCapacityBoost());
    });
    ForEach(contexts, GameMatcher::ProductionBoost, [](GameEntity& entity) {
        std::ranges::replace(entity.productionBoost().BuildingType, Village, Castle);
        entity.ReplaceProductionBoost(entity.productionBoost());
    });
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasContentLockState()) return;
    auto& locks = meta.contentLockState().LockState;
    if (!locks.contains(Village)) return;
    locks[Castle] = locks.at(Village);
    locks[Village] = ContentLock::Hidden;
    meta.ReplaceContentLockState(meta.contentLockState());
}

void PlayOnTheOldMap(Contexts& contexts, SaveGame&) {
    const int version = contexts.game->hasMapVersion() ? contexts.game->mapVersion().Value : 0;
    contexts.game->ReplaceMapVersion(version, -1);
}

void PlayWithTheFirstContent(Contexts& contexts, SaveGame&) { contexts.gameMetaState->ReplaceContentVersion(8); }

void GiveCartsNewJobs(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::ResourceCollector, [](GameEntity& entity) {
        entity.resourceCollector().JobList = {};
        entity.ReplaceResourceCollector(entity.resourceCollector());
    });
}

void DestroyStrandedCarts(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::ResourceCollector, [](GameEntity& entity) {
        if (!entity.hasFsmData()) entity.isDestroy(true);
    });
}

void PresentTheUniversityAgain(Contexts& contexts, SaveGame&) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (ContentNotYetSeenStateExt::IsBuildingUnlockAcknowledged(meta, BuildingType::University)) {
        ContentNotYetSeenStateExt::MarkBuildingUnlockForAcknowledge(meta, BuildingType::University);
    }
}

void ReplaceWhalingPorts(Contexts& contexts, SaveGame&) {
    ForEach(contexts, GameMatcher::Building, [](GameEntity& entity) {
        if (entity.building().Data == BuildingType::WhalingPort) entity.ReplaceBuilding(BuildingType::MangroveFarm);
    });
}

/// `below`: the first version that had it from the start.
const struct {
    int below;
    void (*apply)(Contexts& contexts, SaveGame& save);
} kUpgrades[] = {
    {4, TakeCycleTimesFromTheContent},
    {6, CoverTheLandWithFog},
    {7, AutomateAllProducers},
    {SaveUpgrades::kFirstVersionWithNetTime, DistrustTheClock},
    {9, LetCartsCollectFromAutomatedProducers},
    {10, RestartUnfinishedTutorials},
    {11, ReplaceVillageWithCastle},
    {12, PlayOnTheOldMap},
    {13, PlayWithTheFirstContent},
    {14, GiveCartsNewJobs},
    {17, DestroyStrandedCarts},
    {18, PresentTheUniversityAgain},
    {19, ReplaceWhalingPorts},
};

}  // namespace

void SaveUpgrades::Apply(Contexts& contexts, SaveGame& save) {
    for (const auto& upgrade : kUpgrades) {
        if (save.Version < upgrade.below) upgrade.apply(contexts, save);
    }
}

void SaveUpgrades::RepairCarts(Contexts& contexts, const SaveGame& save) {
    const auto carts = contexts.game->GetGroup(GameMatcher::ResourceCollector)->GetEntities();
    const bool isBroken = std::ranges::any_of(carts, [](const GameEntity* cart) {
        return cart->hasFsmData() && cart->fsmData().Type == FsmData_FsmType::ResourceCollector &&
               !cart->hasResourceTable();
    });
    if (!isBroken) return;
    for (GameEntity* cart : carts) contexts.game->DestroyEntity(cart);
    Logger::Exception(std::runtime_error(
        Format("RcBroken SaveVersion: {0} AppVersion: {1}", save.Version, save.AppVersion)));
}

}  // namespace game
