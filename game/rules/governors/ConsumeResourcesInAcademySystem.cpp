#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "game/entities/Contexts.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTools.h"

namespace game {

/// What arrives at an academy of the player trains its governor at once. What came while the player was away counts
/// with the next delivery.
class ConsumeResourcesInAcademySystem : public ReactiveSystem<GameEntity>, public ITearDownSystem {
public:
    explicit ConsumeResourcesInAcademySystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building))),
          contexts_(contexts) {}

    void TearDown() override { academies_.clear(); }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            if (GridEntityExt::GetBuildingType(cell) != BuildingType::Academy) {
                academies_.erase(cell->creationIndex());
                continue;
            }
            const auto [academy, isNew] = academies_.try_emplace(cell->creationIndex());
            if (isNew) Watch(*cell, academy->second);
        }
    }

    struct Watched {
        EntityChangeObserver<GameEntity> observer;
        engine::Subscription changes;
    };

    void Watch(GameEntity& cell, Watched& academy) {
        academy.observer.SetObservationTarget(&cell);
        academy.changes = academy.observer.OnChanged.Subscribe(
            [this](GameEntity& changed, int index, void* component) { AcademyChanged(changed, index, component); });
    }

    void AcademyChanged(GameEntity& academy, int index, void* component) {
        const bool hasNewStock = index == GameComponentsLookup::ResourceTable && academy.isEnabled() &&
                                 academy.HoldsComponent(index, component);
        if (!hasNewStock || isPaying_ || !GovernorTools::IsTrainingActive(&academy)) return;
        if (contexts_.gameEvents->GetGroup(GameEventsMatcher::TimeLeapEvent)->count() > 0) return;
        GameMetaStateEntity* const governor = GovernorTools::GetGovernorInTraining(contexts_, academy);
        if (!governor) return GovernorTools::PauseTraining(contexts_, academy);

        ResourceTools::SummarizeVirtualInPlace(academy.resourceTable().Amount);
        while (PayLevel(academy, *governor)) {
        }
    }

    /// Answers whether the stock may pay for another level.
    bool PayLevel(GameEntity& academy, GameMetaStateEntity& governor) {
        if (academy.resourceTable().Amount.IsEmpty()) return false;
        // One that is beyond the highest learned it from content with more levels.
        if (governor.level().Data >= BalanceTools::GovernorMaxLevel()) {
            GovernorTools::PauseTraining(contexts_, academy);
            return false;
        }
        const ResourceType type = GovernorTools::GetGovernorResourceType(governor);
        const double cost = BalanceTools::GovernorLevelupCost(governor)[type];
        Pay(academy, governor, type, cost);
        if (governor.resourceTable().Amount[type] < cost) return false;
        governor.ReplaceResourceTable(ResourceTools::CreateResourceList());
        governor.ReplaceLevel(governor.level().Data + 1);
        return true;
    }

    void Pay(GameEntity& academy, GameMetaStateEntity& governor, ResourceType type, double cost) {
        ResourceList &stock = academy.resourceTable().Amount, &paid = governor.resourceTable().Amount;
        const double amount = std::min(stock[type], cost - paid[type]);
        if (!std::isfinite(amount) || !(amount > 0)) return;
        stock.AddResource(type, -amount);
        paid.AddResource(type, amount);
        const Paying paying(isPaying_);
        academy.ReplaceResourceTable(academy.resourceTable());
        governor.ReplaceResourceTable(governor.resourceTable());
    }

    /// The own change of a stock is no delivery, whatever those who hear of it do.
    struct Paying {
        bool& flag;
        explicit Paying(bool& isPaying) : flag(isPaying) { flag = true; }
        ~Paying() { flag = false; }
    };

    Contexts& contexts_;
    std::unordered_map<int, Watched> academies_;  // by creation index: the place of a destroyed cell is taken again
    bool isPaying_ = false;
};
SYSTEM(ConsumeResourcesInAcademySystem)

}  // namespace game
