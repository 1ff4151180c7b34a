#include "game/app/System.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/features/map/CancelConstruction.h"

namespace game {

bool CanCancelConstruction(const GameEntity& cell) {
    if (!cell.hasConstruction()) return false;
    const Construction& work = cell.construction();
    const bool standsAlready = work.Level == 1 && cell.isPlayerOwned() &&
                               GridEntityExt::GetBuildingType(&cell) == work.Type && cell.hasLevel() &&
                               cell.level().Data == work.Level;
    return work.Level <= 1 && !standsAlready;
}

class CancelConstructionInputCommandProcessor : public ReactiveSystem<InputEntity>, public ICleanupSystem {
public:
    explicit CancelConstructionInputCommandProcessor(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::CancelConstructionInputCommand)),
          contexts_(contexts),
          commands_(contexts.input->GetGroup(InputMatcher::CancelConstructionInputCommand)) {}

    void Cleanup() override {
        if (commands_->count() == 0) return;
        for (InputEntity* command : commands_->GetEntities()) contexts_.input->DestroyEntity(command);
    }

private:
    bool Filter(InputEntity& entity) override {
        return entity.isEnabled() && entity.hasCancelConstructionInputCommand();
    }

    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            const HexCoord place = command->cancelConstructionInputCommand().CellPos;
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (cell && CanCancelConstruction(*cell)) cell->RemoveConstruction();
        }
    }

    Contexts& contexts_;
    Group<InputEntity>* commands_;
};
SYSTEM(CancelConstructionInputCommandProcessor)

}  // namespace game
