#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// The share of each producer's output that no cart fetches.
class UpdateResourceTransportUncommittedPercentSystem : public ReactiveSystem<ResourceCollectorsEntity> {
public:
    explicit UpdateResourceTransportUncommittedPercentSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.resourceCollectors->CreateCollector(ResourceCollectorsMatcher::ResourceTransportUncommitted)),
          contexts_(contexts) {}

private:
    bool Filter(ResourceCollectorsEntity& entity) override {
        return entity.isEnabled() && entity.hasResourceTransportUncommitted();
    }

    void React(std::span<ResourceCollectorsEntity* const> entities) override {
        OrderedMap<HexCoord, float> shares;
        for (const auto& [place, amount] :
             entities.front()->resourceTransportUncommitted().AmountPerSecondPerProducer) {
            const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (!cell || !cell->hasResourceProducer()) continue;
            shares[place] = static_cast<float>(amount / cell->resourceProducer().AmountPerSecond.Sum());
        }
        contexts_.viewModel->ReplaceResourceTransportUncommittedPercent(std::move(shares));
    }

    Contexts& contexts_;
};
SYSTEM(UpdateResourceTransportUncommittedPercentSystem)

}  // namespace game
