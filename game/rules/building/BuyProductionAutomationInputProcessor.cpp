#include "game/content/Automation.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/InputCommandProcessor.h"

namespace game {

/// Lets a building start its production by itself, and carts fetch its output, for good. It is paid like a
/// construction.
class BuyProductionAutomationInputProcessor : public InputCommandProcessor {
public:
    explicit BuyProductionAutomationInputProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::BuyProductionAutomationInputCommand) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            const HexCoord place = command->buyProductionAutomationInputCommand().Pos;
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (cell && CanBeAutomated(*cell)) Buy(*cell);
        }
    }

    static bool CanBeAutomated(const GameEntity& cell) {
        const bool isProducer = cell.hasResourceProducer() && cell.hasBuilding() && cell.hasLevel();
        if (!isProducer || cell.isResourceProducerAutoStart()) return false;
        if (cell.hasConstruction()) {
            const Construction& work = cell.construction();
            if (work.TurnOnAutomation || work.Type != cell.building().Data) return false;
        }
        return BalanceTools::BuildingProductionAutomationVisible(cell.level().Data);
    }

    void Buy(GameEntity& cell) {
        const BuildingType type = cell.building().Data;
        const ResourceList price = BalanceTools::BuildingProductionAutomationPrice(type);
        if (!EconomyUtils::CanPayFromGlobal(*contexts_.game, price)) return;
        EconomyUtils::AddOrExtendConstruction(cell, price, type, cell.level().Data, true, true);
    }
};
SYSTEM(BuyProductionAutomationInputProcessor)

}  // namespace game
