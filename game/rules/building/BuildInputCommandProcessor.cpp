#include <algorithm>

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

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
        ContextsExt::NotePlayersAct(contexts_);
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
