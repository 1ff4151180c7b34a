#include "game/app/System.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/features/economy/EconomyUtils.h"

namespace game {

/// Brings what a building has made to the castle.
class CollectInputCommandProcessor : public ReactiveSystem<InputEntity>, public ICleanupSystem {
public:
    explicit CollectInputCommandProcessor(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::CollectInputCommand)),
          contexts_(contexts),
          commands_(contexts.input->GetGroup(InputMatcher::CollectInputCommand)) {}

    void Cleanup() override {
        if (commands_->count() == 0) return;
        for (InputEntity* command : commands_->GetEntities()) contexts_.input->DestroyEntity(command);
    }

private:
    bool Filter(InputEntity& entity) override { return entity.hasCollectInputCommand(); }

    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            const HexCoord place = command->collectInputCommand().Pos;
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            const bool isProducer = cell && cell->hasResourceTable() && cell->hasResourceProducer() &&
                                    cell->hasResourceLimitTable() && cell->isPlayerOwned();
            const ResourceType product = isProducer ? EconomyUtils::GetProducedResource(*cell) : ResourceType::Count;
            if (product == ResourceType::Count) continue;
            ResourceList& stock = cell->resourceTable().Amount;
            if (!(stock[product] > 0)) return;  // the rest of this frame's commands go too
            stock.SetResource(product, EconomyUtils::TryStoreInCastle(contexts_, stock[product], product, place));
            cell->ReplaceResourceTable(cell->resourceTable());
        }
    }

    Contexts& contexts_;
    Group<InputEntity>* commands_;
};
SYSTEM(CollectInputCommandProcessor)

}  // namespace game
