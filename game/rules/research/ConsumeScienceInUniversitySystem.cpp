#include <algorithm>
#include <unordered_map>

#include "game/content/Advancement.h"
#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/frame/System.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

/// Science that arrives at a university of the player pays for the active research at once. What came while nothing was
/// researched, or while the player was away, is paid with the next delivery.
class ConsumeScienceInUniversitySystem : public ReactiveSystem<GameEntity>, public ITearDownSystem {
public:
    explicit ConsumeScienceInUniversitySystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building))),
          contexts_(contexts) {}

    void TearDown() override { universities_.clear(); }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            if (GridEntityExt::GetBuildingType(cell) != BuildingType::University) {
                universities_.erase(cell->creationIndex());
                continue;
            }
            const auto [university, isNew] = universities_.try_emplace(cell->creationIndex());
            if (isNew) Watch(*cell, university->second);
        }
    }

    struct Watched {
        EntityChangeObserver<GameEntity> observer;
        engine::Subscription changes;
    };

    void Watch(GameEntity& cell, Watched& university) {
        university.observer.SetObservationTarget(&cell);
        university.changes = university.observer.OnChanged.Subscribe(
            [this](GameEntity& changed, int index, void* component) { UniversityChanged(changed, index, component); });
    }

    void UniversityChanged(GameEntity& university, int index, void* component) {
        const bool hasNewStock = index == GameComponentsLookup::ResourceTable && university.isEnabled() &&
                                 university.HoldsComponent(index, component);
        if (!hasNewStock || isPaying_) return;
        if (contexts_.gameEvents->GetGroup(GameEventsMatcher::TimeLeapEvent)->count() > 0) return;
        GameMetaStateEntity* const research = TechStateTools::GetActiveResearch(*contexts_.gameMetaState);
        if (!research || !research->hasLevel()) return;

        ResourceTools::SummarizeVirtualInPlace(university.resourceTable().Amount);
        while (PayLevel(university, *research)) {
        }
    }

    /// Answers whether the stock may pay for another level.
    bool PayLevel(GameEntity& university, GameMetaStateEntity& research) {
        const std::string id = research.techStateInfo().Id;
        if (TechStateTools::IsComplete(contexts_, id)) {
            TechStateTools::PauseResearch(contexts_);
            return false;
        }
        const int level = research.level().Data + 1;
        const ResourceList cost = BalanceTools::GetResearchCost(id, level);
        PayScience(university, research, cost);
        const bool isFinished = research.techStateInfo().Paid[ResourceType::Science] >= cost[ResourceType::Science];
        if (isFinished) {
            research.techStateInfo().Paid.Clear();
            research.ReplaceLevel(level);
            TechStateTools::ProcessUnlock(contexts_, id);
            TechStateTools::RecordResearchFinished(contexts_, id, level);
        }
        research.ReplaceTechStateInfo(research.techStateInfo());
        // Land opens one level at a time.
        const TechtreeEntry* const tech = TechStateTools::GetTech(id);
        const bool goesOn = tech && (tech->Type != TechType::TileUnlock || TechStateTools::IsComplete(contexts_, id));
        return isFinished && goesOn;
    }

    void PayScience(GameEntity& university, GameMetaStateEntity& research, const ResourceList& cost) {
        ResourceList missing = cost.Copy();
        ResourceTools::SummarizeVirtualInPlace(missing);
        missing.SubtractResources(research.techStateInfo().Paid);
        ResourceList& stock = university.resourceTable().Amount;
        const double paid = std::min(stock[ResourceType::Science], missing[ResourceType::Science]);
        if (!std::isfinite(paid) || !(paid > 0)) return;
        stock.AddResource(ResourceType::Science, -paid);
        research.techStateInfo().Paid.AddResource(ResourceType::Science, paid);

        const Paying paying(isPaying_);
        university.ReplaceResourceTable(university.resourceTable());
    }

    /// The own change of a stock is no delivery, whatever those who hear of it do.
    struct Paying {
        bool& flag;
        explicit Paying(bool& isPaying) : flag(isPaying) { flag = true; }
        ~Paying() { flag = false; }
    };

    Contexts& contexts_;
    std::unordered_map<int, Watched> universities_;  // by creation index: the place of a destroyed cell is taken again
    bool isPaying_ = false;
};
SYSTEM(ConsumeScienceInUniversitySystem)

}  // namespace game
