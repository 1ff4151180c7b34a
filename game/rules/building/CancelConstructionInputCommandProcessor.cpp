#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/building/CancelConstruction.h"
#include "game/rules/frame/InputCommandProcessor.h"

namespace game {

bool CanCancelConstruction(const GameEntity& cell) {
    if (!cell.hasConstruction()) return false;
    const Construction& work = cell.construction();
    const bool standsAlready = work.Level == 1 && cell.isPlayerOwned() &&
                               GridEntityExt::GetBuildingType(&cell) == work.Type && cell.hasLevel() &&
                               cell.level().Data == work.Level;
    return work.Level <= 1 && !standsAlready;
}

class CancelConstructionInputCommandProcessor : public InputCommandProcessor {
public:
    explicit CancelConstructionInputCommandProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::CancelConstructionInputCommand) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            const HexCoord place = command->cancelConstructionInputCommand().CellPos;
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (cell && CanCancelConstruction(*cell)) cell->RemoveConstruction();
        }
    }
};
SYSTEM(CancelConstructionInputCommandProcessor)

}  // namespace game
