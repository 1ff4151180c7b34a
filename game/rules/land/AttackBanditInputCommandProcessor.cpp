#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Random.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/InputCommandProcessor.h"
#include "game/rules/land/Bandits.h"
#include "game/rules/prestige/GameStatsExt.h"

namespace game {

/// Fights camps beside the player's land. The price is paid like that of a building, and what stands there afterwards
/// is known from the beginning: the same fight of the same game always ends the same way.
class AttackBanditInputCommandProcessor : public InputCommandProcessor {
public:
    explicit AttackBanditInputCommandProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::AttackBanditInputCommand) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* entity : commands) {
            const AttackBanditInputCommand& command = entity->attackBanditInputCommand();
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, command.Pos);
            if (!cell || !CanAttackBandits(contexts_, *cell, command.Mode)) continue;
            const BuildingType camp = cell->building().Data;
            const ResourceList cost = *BalanceTools::BanditBattleCost(contexts_, camp, command.Mode);
            EconomyUtils::AddOrExtendConstruction(*cell, cost, Wins(command.Mode) ? BuildingType::Count : camp, 0, false,
                                                  false);
        }
    }

    bool Wins(BanditAttackMode mode) {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        const int64_t begin = meta.hasSaveGameInfo() ? meta.saveGameInfo().SaveStart.ToUnixSeconds() : 0;
        const auto seed = static_cast<uint32_t>(begin) + static_cast<uint32_t>(GameStatsExt::GetBanditFights(meta));
        MersenneTwister random(static_cast<int32_t>(seed));
        GameStatsExt::IncreaseBanditFightsStat(meta);
        const float loses = 1 - BalanceTools::BanditSuccessChance(mode);
        return random.NextDouble() >= static_cast<double>(loses);
    }
};
SYSTEM(AttackBanditInputCommandProcessor)

bool CanAttackBandits(Contexts& contexts, const GameEntity& cell, BanditAttackMode mode) {
    const bool isNear = GridEntityExt::IsBandit(cell) && cell.hasLockState() && !cell.hasConstruction() &&
                        cell.lockState().Value == LockStates::Unlockable;
    if (!isNear) return false;
    const auto cost = BalanceTools::BanditBattleCost(contexts, cell.building().Data, mode);
    return cost && EconomyUtils::CanPayFromGlobal(*contexts.game, *cost);
}

}  // namespace game
