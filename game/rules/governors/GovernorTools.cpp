/*
 * Finds governors by the cell they stand on and moves them between cells. Moving one replaces his
 * grid position and making room removes it; no slot number is stored, so a slot is just his rank
 * among the governors on the cell. Deployment and training share that lookup and then mark the
 * collection schedule dirty, so that carts follow. An academy counts as training while it has a
 * resource collector home: starting puts the component there, pausing takes it off.
 */
#include "game/rules/governors/GovernorTools.h"

#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorRules.h"

namespace game {
namespace {

GameMetaStateEntity* FindAt(Contexts& contexts, const GameEntity& cell, int slot) {
    return GovernorTools::GetGovernorAt(contexts, GridEntityExt::GetCellPosition(cell), slot);
}

void RerouteCarts(Contexts& contexts) { contexts.resourceCollectors->isResourceCollectionScheduleDirty(true); }

}  // namespace

std::vector<GameMetaStateEntity*> GovernorTools::GetLivingGovernors(GameMetaStateContext& meta) {
    // Merges only flag their donors, so the consumed ones have to be left out here. A governor on
    // offer gets his item id when he becomes permanent, and asking for the id keeps offers out.
    static constexpr auto kGovernors =
        GameMetaStateMatcher::AllOf(GameMetaStateMatcher::GovernorTraits, GameMetaStateMatcher::ItemId,
                                    GameMetaStateMatcher::TxProductId)
            .NoneOf(GameMetaStateMatcher::ItemConsumed);
    const auto governors = meta.GetGroup(kGovernors)->GetEntities();
    return {governors.begin(), governors.end()};
}

ResourceType GovernorTools::GetGovernorResourceType(const GameMetaStateEntity& governor) {
    return GovernorClassExt::ClassToResource(TxProductIdExt::GetGovernorClass(governor.txProductId().Data));
}

float GovernorTools::GetTraitRoll(const GameMetaStateEntity& governor, const std::string& traitId) {
    return governor.hasGovernorTraits() ? governor.governorTraits().Roll.ValueOr(traitId, -1) : -1;
}

GameMetaStateEntity* GovernorTools::GetGovernorAt(Contexts& contexts, HexCoord place, int slot) {
    for (GameMetaStateEntity* item : contexts.gameMetaState->GetEntitiesWithGridPosition(place)) {
        // The slot counts down only for items that pass the test, as && stops before slot--. For
        // slot 1 the first governor lowers it to 0 and the second is returned. A negative slot
        // finds nobody.
        const bool isHere = item->hasGovernorTraits() && item->hasResourceTable() && !item->isItemConsumed() &&
                            !item->hasGovernorEphemeral();
        if (isHere && slot-- == 0) return item;
    }
    return nullptr;
}

GameMetaStateEntity* GovernorTools::GetGovernorInTraining(Contexts& contexts, const GameEntity& academy) {
    return GridEntityExt::GetBuildingType(&academy) == BuildingType::Academy ? FindAt(contexts, academy, 0) : nullptr;
}

GameMetaStateEntity* GovernorTools::GetDeployedGovernor(Contexts& contexts, const GameEntity& home, int slot) {
    const BuildingType type = GridEntityExt::GetBuildingType(&home);
    const bool isHome = type == BuildingType::Castle || type == BuildingType::VillageCenter;
    return isHome && slot >= 0 ? FindAt(contexts, home, slot) : nullptr;
}

GameEntity* GovernorTools::GetDeploymentCell(Contexts& contexts, const GameMetaStateEntity& governor) {
    // A merged donor may still have his old position, since the merge only sets the consumed flag.
    if (!governor.hasGridPosition() || governor.isItemConsumed()) return nullptr;
    GameEntity* const cell = GridEntityExt::GetGridEntitySafe(*contexts.game, governor.gridPosition().Data);
    const BuildingType type = GridEntityExt::GetBuildingType(cell);
    const bool isHome =
        type == BuildingType::Castle || type == BuildingType::VillageCenter || type == BuildingType::Academy;
    return isHome && cell->isPlayerOwned() ? cell : nullptr;
}

void GovernorTools::DeployGovernor(Contexts& contexts, GameMetaStateEntity& governor, GameEntity& home, int slot) {
    // The old holder must leave before the newcomer arrives, because slots are counted from who is
    // on the cell. If the governor has this very slot already, he loses his position here and gets
    // it back below. A negative slot displaces nobody.
    if (GameMetaStateEntity* const before = slot >= 0 ? FindAt(contexts, home, slot) : nullptr)
        before->RemoveGridPosition();
    governor.ReplaceGridPosition(GridEntityExt::GetCellPosition(home));
    ContextsExt::NotePlayersAct(contexts);
    RerouteCarts(contexts);
}

void GovernorTools::StartTraining(Contexts& contexts, GameMetaStateEntity& governor, GameEntity& academy) {
    const HexCoord place = GridEntityExt::GetCellPosition(academy);
    // Gathered first and moved afterwards, since taking a position away changes the index that the
    // loop walks.
    std::vector<GameMetaStateEntity*> before;
    for (GameMetaStateEntity* item : contexts.gameMetaState->GetEntitiesWithGridPosition(place)) {
        if (item->hasGovernorTraits()) before.push_back(item);
    }
    for (GameMetaStateEntity* item : before) item->RemoveGridPosition();
    governor.ReplaceGridPosition(place);
    ContextsExt::NotePlayersAct(contexts);
    academy.ReplaceResourceCollectorHome(0);
    // Set anew for each trainee, as the one before may have needed another resource.
    academy.ReplaceResourceConsumer(ResourceList{{GetGovernorResourceType(governor), 1}});
    RerouteCarts(contexts);
}

void GovernorTools::PauseTraining(Contexts& contexts, GameEntity& academy) {
    if (!academy.hasResourceCollectorHome()) return;
    academy.RemoveResourceCollectorHome();
    RerouteCarts(contexts);
}

bool GovernorTools::IsTrainingActive(const GameEntity* academy) {
    return academy && academy->hasResourceCollectorHome();
}

float GovernorTools::GetLevelupTrainingProgress(const GameMetaStateEntity* governor) {
    if (!governor || !governor->hasResourceTable() || !governor->hasLevel()) return 0;
    // Measured against his own resource table, so progress goes with him when he leaves the
    // academy.
    return EconomyUtils::CanPayPercent(BalanceTools::GovernorLevelupCost(*governor), governor->resourceTable().Amount);
}

}  // namespace game
