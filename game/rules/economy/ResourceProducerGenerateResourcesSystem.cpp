#include <algorithm>
#include <cmath>

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"

namespace game {

/// Makes a batch in each building whose wait has ended, and lets it wait for the next one. Very short cycles are made
/// together; cycles that were missed while the game stood still are made up for.
class ResourceProducerGenerateResourcesSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ResourceProducerGenerateResourcesSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::Waiting, GroupEvent::Removed)),
          contexts_(contexts) {}

private:
    static constexpr float kShortestWait = 0.35f;

    bool Filter(GameEntity& cell) override { return cell.hasResourceProducer() && !cell.isWaiting(); }

    void React(std::span<GameEntity* const> cells) override {
        constexpr CellStates kStandstill = CellStates::OutputStorageFull | CellStates::IngressStalled;
        for (GameEntity* cell : cells) {
            if (!CellStateTools::HasOneOfCellStateFlags(*cell, kStandstill)) MakeBatch(*cell);
        }
    }

    void MakeBatch(GameEntity& cell) {
        const float wait = std::max(cell.resourceProducer().CycleTime, kShortestWait);
        double seconds = wait + MissedSeconds(cell);
        if (cell.hasResourceConverter() && cell.hasResourceTable()) seconds = TakeInputs(cell, seconds);

        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        // Storing tells others, who may change the producer.
        const ResourceList rates = cell.resourceProducer().AmountPerSecond;
        for (int i = 0; i < rates.Count(); ++i) {
            const ResourceList::Rse rate = rates.begin()[i];
            if (rate.V > 0) EconomyUtils::TryStoreInCell(contexts_, cell, rate.T, place, place, rate.V * seconds);
        }
        const bool isStalled = CellStateTools::HasAllCellStateFlags(cell, CellStates::IngressStalled);
        if (!isStalled && cell.isResourceProducerAutoStart()) {
            GridEntityExt::AddWaitWithTimestampHandleOvershoot(cell, *contexts_.game, wait);
        }
    }

    /// The whole cycles by which the wait ended late. The rest shortens the next wait.
    static float MissedSeconds(GameEntity& cell) {
        const float cycle = cell.resourceProducer().CycleTime;
        if (!cell.hasWaitTimeOvershoot()) return 0;
        float& late = cell.waitTimeOvershoot().Amount;
        if (!(cycle > 0)) return late = 0;
        if (!(late > cycle)) return 0;
        const float cycles = std::floor(late / cycle);
        late = std::fmod(late, cycle);
        return cycles * cycle;
    }

    /// Answers for how many seconds the first short input lasts; the building stands still afterwards.
    static double TakeInputs(GameEntity& cell, double seconds) {
        ResourceList& stock = cell.resourceTable().Amount;
        const ResourceList& consumption = cell.resourceConverter().ConsumptionPerSecond;
        for (const auto& [type, rate] : consumption) {
            if (!(rate > 0) || stock[type] >= seconds * rate) continue;
            const auto part = static_cast<float>(std::min(1.0, stock[type] / (seconds * rate)));
            if (part < 1) {
                CellStateTools::AddCellStateFlags(cell, CellStates::IngressStalled);
                seconds *= part;
            }
            break;
        }
        for (const auto& [type, rate] : consumption) {
            if (rate > 0) stock.SetResource(type, std::max(0.0, stock[type] - rate * seconds));
        }
        return seconds;
    }

    Contexts& contexts_;
};
SYSTEM(ResourceProducerGenerateResourcesSystem)

}  // namespace game
