#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/building/CollectionAutomation.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/InputCommandProcessor.h"

namespace game {

/// The player pays once, and from then on carts fetch what the building makes.
class BuyCollectionAutomationInputProcessor : public InputCommandProcessor {
public:
    explicit BuyCollectionAutomationInputProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::BuyCollectionAutomationInputCommand) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            const HexCoord place = command->buyCollectionAutomationInputCommand().Pos;
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (cell && CanHaveIt(*cell)) Buy(*cell);
        }
    }

    static bool CanHaveIt(const GameEntity& cell) {
        if (!cell.hasResourceProducer() || !cell.hasBuilding() || !cell.hasLevel()) return false;
        if (cell.isResourceCollectorTarget()) return false;
        if (cell.hasConstruction()) {
            const Construction& work = cell.construction();
            if (work.TurnOnCollection || work.Type != cell.building().Data) return false;
        }
        return BalanceTools::BuildingCollectionAutomationVisible(cell.level().Data);
    }

    void Buy(GameEntity& cell) {
        const BuildingType type = cell.building().Data;
        const ResourceList cost = BalanceTools::BuildingCollectionAutomationCost(contexts_, type);
        if (!EconomyUtils::CanPayFromGlobal(*contexts_.game, cost)) return;
        EconomyUtils::AddOrExtendConstruction(cell, cost, type, cell.level().Data, false, true);
    }
};
SYSTEM(BuyCollectionAutomationInputProcessor)

}  // namespace game
