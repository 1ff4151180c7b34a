#include <algorithm>

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {
namespace {

using State = IsBuildCommandExecutable_State;

bool Has(State state, State flag) { return (state & flag) == flag; }

}  // namespace

bool BuildCommand::IsAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type, bool forceReplace) {
    if (contexts.input->hasRestrictBuildInput()) {
        const auto& forbidden = contexts.input->restrictBuildInput().Restrictions;
        if (std::ranges::find(forbidden, GridEntityExt::GetCellPosition(cell)) != forbidden.end()) return false;
    }
    if (GridEntityExt::IsBandit(cell)) return false;  // they must be fought
    const State permission = GameRules::IsBuildingAllowed(contexts, cell, type);
    const bool isOccupied = permission == State::OccupiedWithOtherBuilding;
    if (!isOccupied && !Has(permission, State::Executable) && !Has(permission, State::Upgradable)) return false;

    const BuildingType present = GridEntityExt::GetBuildingType(&cell);
    const bool isOther = type != present;
    // Land is claimed once, with what stands there.
    const bool isSettlement = type == BuildingType::Settlement;
    if (cell.isPlayerOwned() ? isSettlement : isOther && !isSettlement) return false;
    if (isOther && GridEntityExt::IsLandConnector(cell) && !TerrainTools::CheckConnectivity(*contexts.game, cell))
        return false;
    if (GameRules::HasNeutralVillageBuilding(&cell) &&
        !VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false)) {
        return false;
    }
    const bool replaces = isOccupied && cell.hasBuilding() && isOther;
    return !replaces || present == BuildingType::Settlement || forceReplace;
}

bool BuildCommand::CanBuild(Contexts& contexts, const GameEntity& cell, BuildingType type, bool forceReplace) {
    if (!IsAllowed(contexts, cell, type, forceReplace)) return false;
    const int nextLevel = EconomyUtils::DetermineNextLevel(cell, type);
    return BalanceTools::GetPurchasableLevels(type, nextLevel, 1, contexts) > 0 &&
           EconomyUtils::CanPayFromGlobal(*contexts.game, EconomyUtils::BuildCost(cell, type, nextLevel, 1, contexts));
}

/// Claims land, places buildings and upgrades them. No goods move yet: the construction draws them. A command that the
/// rules or the player's stocks forbid is dropped.
class BuildInputCommandProcessor : public ReactiveSystem<InputEntity>, public ICleanupSystem {
public:
    explicit BuildInputCommandProcessor(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::BuildInputCommand)),
          contexts_(contexts),
          commands_(contexts.input->GetGroup(InputMatcher::BuildInputCommand)) {}

    /// A command stays until the frame's end, since the payment and the views look for it.
    void Cleanup() override {
        if (commands_->count() == 0) return;
        for (InputEntity* entity : commands_->GetEntities()) {
            BuildInputCommand& command = entity->buildInputCommand();
            if (command.TickDelay == 0) {
                contexts_.input->DestroyEntity(entity);
            } else {
                --command.TickDelay;
                MarkDirty(*entity);
            }
        }
    }

private:
    bool Filter(InputEntity& entity) override { return entity.isEnabled() && entity.hasBuildInputCommand(); }

    void React(std::span<InputEntity* const> entities) override {
        for (const InputEntity* entity : entities) {
            const BuildInputCommand command = entity->buildInputCommand();
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, command.TargetPos);
            if (command.TickDelay != 0 || !cell) continue;
            if (BuildCommand::IsAllowed(contexts_, *cell, command.Type, command.ForceReplace)) Build(*cell, command);
        }
    }

    bool IsVillageTile(const GameEntity& cell) const {
        return VillageTools::IsFreelyClaimableVillageTile(contexts_, &cell, false);
    }

    void Build(GameEntity& cell, const BuildInputCommand& command) {
        const int nextLevel = EconomyUtils::DetermineNextLevel(cell, command.Type);
        const int amount = BalanceTools::GetPurchasableLevels(command.Type, nextLevel, command.Amount, contexts_);
        const bool isClaim = !cell.isPlayerOwned(), isVillageTile = IsVillageTile(cell);
        if (!isClaim && amount < 1) return;

        // All ordered levels are paid for, also those beyond the highest.
        const int paid = nextLevel < 2 ? 1 : std::min(command.Amount, BalanceTools::kMostLevelsAtOnce);
        const bool isFree = isClaim && isVillageTile;
        const ResourceList cost =
            isFree ? ResourceList{} : EconomyUtils::BuildCost(cell, command.Type, nextLevel, paid, contexts_);
        if (!EconomyUtils::CanPayFromGlobal(*contexts_.game, cost)) return;

        const int level = isClaim ? GetClaimedLevel(command.Type, nextLevel - 1) : nextLevel + amount - 1;
        if (isVillageTile) CellStateTools::AddCellStateFlags(cell, CellStates::AffectedByVillage);
        EconomyUtils::AddOrExtendConstruction(cell, cost, command.Type, level, false, false);
        // An upgrade takes effect while it is still being paid.
        if (level > 1)
            contexts_.gameEvents->CreateEntity()->AddBuildEvent(command.Type, command.TargetPos, level, false);
    }

    /// A village's building keeps its level, as far as the player's research goes.
    int GetClaimedLevel(BuildingType type, int standing) const {
        return std::max(std::min(standing, BalanceTools::GetMaxLevelForBuildingType(type, contexts_)), 1);
    }

    Contexts& contexts_;
    Group<InputEntity>* commands_;
};
SYSTEM(BuildInputCommandProcessor)

}  // namespace game
