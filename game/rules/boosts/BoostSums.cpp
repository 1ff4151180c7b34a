// What the active boosts of the whole realm come to. Production, carts and the solver read these sums, not the boosts:
// the game and the solver's copy of it each keep their own.

#include <algorithm>
#include <array>
#include <span>

#include "engine/base/Log.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/System.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"

namespace game {
namespace {

// The collectors and the groups are built from the same matcher, so a system wakes for the boosts
// that it reads. Boosts that lie on one cell and lack the GlobalBoost flag never get in here.
Matcher<GameEntity> ActiveBoosts(const Matcher<GameEntity>& effect) {
    return GameMatcher::AllOf(effect, GameMatcher::GlobalBoost, GameMatcher::BoostActive);
}

struct Effect {
    double Multiplier;
    // Refers to the list inside the boost's component, so an Effect may be used only while that
    // component stays as it is. Compute uses each one up within a single statement.
    const std::vector<BuildingType>& Buildings;
    ResourceType Resource;

    /// Whether it is for some buildings only. `Count` names none.
    bool IsForBuildings() const {
        return std::ranges::any_of(Buildings, [](BuildingType type) { return type != BuildingType::Count; });
    }
};

/// Booster items of one resource add up; everything else multiplies, also what they came to.
class Sums {
public:
    using EffectOf = Effect (*)(const GameEntity& boost);

    // Items have to come first: ofResource serves as their adding machine, starting from 0, and
    // only then becomes a product. Items of 2 and 1.5 for one resource make 3.5, and a further
    // boost of 1.2 for it makes 3.5 * 1.2 = 4.2. The result does not depend on the order of the
    // boosts, apart from rounding.
    void Compute(std::span<GameEntity* const> boosts, EffectOf effectOf) {
        ofResource.fill(0);
        ofBuilding.clear();
        ofAll = 1;
        for (const GameEntity* boost : boosts) {
            if (IsItem(*boost)) AddItem(effectOf(*boost));
        }
        // Copied before the zeros are replaced, so that a resource without items can still be told
        // from one whose items come to 1.
        ofItems = ofResource;
        // A slot left at 0 would swallow every multiplier of the second pass.
        std::ranges::replace(ofResource, 0.0, 1.0);
        for (const GameEntity* boost : boosts) {
            if (!IsItem(*boost)) MultiplyBy(effectOf(*boost));
        }
    }

    std::array<double, ResourceTools::NUMRES> ofItems, ofResource;  // no item: 0; no boost: 1
    OrderedMap<BuildingType, double> ofBuilding;                    // no entry: 1
    double ofAll;

private:
    // Told by the id alone, so a boost without an id, such as that of prestige, goes to the
    // multiplying pass.
    static bool IsItem(const GameEntity& boost) {
        return boost.hasBoostId() && BoostIds::IsTimedBoost(boost.boostId().Data);
    }

    void AddItem(const Effect& effect) {
        // Such an item is logged and left out of the sums altogether, as in BoostFactors.
        if (effect.IsForBuildings()) return engine::Log::Error("Booster cant have building filter");
        for (size_t i = 0; i < ofResource.size(); ++i) {
            const auto type = static_cast<ResourceType>(i);
            // An item for everything is added to the slots of the categories only; the slots of
            // single resources do not get it.
            const bool isForAll = effect.Resource == ResourceType::Count && ResourceTools::IsCategory(type);
            if (isForAll || effect.Resource == type) ofResource[i] += effect.Multiplier;
        }
    }

    void MultiplyBy(const Effect& effect) {
        // Without this a multiplier of 0 would bring the whole product down to 0.
        if (effect.Multiplier == 0) return;
        if (effect.IsForBuildings()) {
            for (const BuildingType type : effect.Buildings) {
                // The entry starts from 1 when the type is new. A type that stands twice in the
                // list is multiplied twice: 1.5 becomes 2.25.
                if (type != BuildingType::Count) ofBuilding[type] = ofBuilding.ValueOr(type, 1) * effect.Multiplier;
            }
        } else if (effect.Resource == ResourceType::Count) {
            ofAll *= effect.Multiplier;
        } else if (const auto place = static_cast<size_t>(effect.Resource); place < ofResource.size()) {
            // The bound in the condition above keeps a resource value beyond the array from being
            // written to.
            ofResource[place] *= effect.Multiplier;
        }
    }
};

/// The product of the multipliers; 0 counts as 1.
float Product(std::span<GameEntity* const> boosts, float (*multiplierOf)(const GameEntity& boost)) {
    // Without any boosts this stays 1, which changes nothing for whoever multiplies by it.
    float product = 1;
    for (const GameEntity* boost : boosts) {
        const float multiplier = multiplierOf(*boost);
        if (multiplier != 0) product *= multiplier;
    }
    return product;
}

/// Computes all of its sums again when one of its boosts changes. The village quests want to know of the greatest.
class AggregatedGlobalBoostsSystem : public ReactiveSystem<GameEntity>,
                                     public IInitializeSystem,
                                     public ITearDownSystem {
public:
    // A new governor quest has to learn the present sums although no boost has changed, and Store
    // is where the quests are told. React looks at the whole group and not at what woke it, so
    // marking any one boost is enough. With no boost in the group there is nothing to mark.
    void Initialize() override {
        questsChanged_ = contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::GovernorQuestState)
                             ->OnEntityAdded.Subscribe([this](auto&&...) {
                                 if (boosters_->count() > 0) MarkDirty(*boosters_->GetEntities()[0]);
                             });
    }
    // The handler holds `this`, so it must not outlive the system.
    void TearDown() override { questsChanged_.End(); }

protected:
    // `effectOf` is a plain function pointer, so the lambdas that the derived systems pass cannot
    // capture anything and must take all they need from the boost.
    AggregatedGlobalBoostsSystem(Contexts& contexts, const Matcher<GameEntity>& effect, Sums::EffectOf effectOf)
        : ReactiveSystem(contexts.game->CreateCollector(ActiveBoosts(effect), GroupEvent::AddedOrRemoved)),
          contexts_(contexts),
          boosters_(contexts.game->GetGroup(ActiveBoosts(effect))),
          effectOf_(effectOf) {}

    // Called by React after each computation, with sums that are overwritten by the next one; what
    // is to last has to be copied.
    virtual void Store(const Sums& sums) = 0;

    Contexts& contexts_;

private:
    // A boost that has just ended must wake the system as well, and by now it may no longer carry
    // the effect. So nothing is asked of it here.
    bool Filter(GameEntity&) override { return true; }

    // The changed boosts are ignored and everything is summed from the group. Taking a single
    // boost out of a finished product would mean dividing, and items and multipliers are already
    // mixed there.
    void React(std::span<GameEntity* const>) override {
        const auto boosts = boosters_->GetEntities();
        sums_.Compute({boosts.begin(), boosts.end()}, effectOf_);
        Store(sums_);
    }

    Group<GameEntity>* boosters_;
    Sums::EffectOf effectOf_;
    Sums sums_;
    engine::Subscription questsChanged_;
};

}  // namespace

class AggregatedGlobalProductionBoostsSystem : public AggregatedGlobalBoostsSystem {
public:
    explicit AggregatedGlobalProductionBoostsSystem(Contexts& contexts)
        : AggregatedGlobalBoostsSystem(contexts, GameMatcher::ProductionBoost, [](const GameEntity& boost) {
              const ProductionBoost& effect = boost.productionBoost();
              return Effect{effect.Multiplier, effect.BuildingType, effect.ResourceType};
          }) {}

private:
    void Store(const Sums& sums) override {
        // The quests get the items' part alone, in which 0 stands for a resource without items.
        NeutralVillageQuestTools::RecordProdBoostInGovernorQuests(contexts_, sums.ofItems);
        CacheContext& cache = *contexts_.cache;
        // The reference taken next needs the component to be there, so the first run creates it
        // with neutral values.
        if (!cache.hasAggregatedGlobalProductionBoosts()) cache.SetAggregatedGlobalProductionBoosts({}, {}, 1);
        AggregatedGlobalProductionBoosts& stored = cache.aggregatedGlobalProductionBoosts();
        stored.BuildingMultipliers = sums.ofBuilding;
        // One entry for each resource, at the index of its ResourceType, with 1 where nothing
        // boosts it. The carts below keep a map instead.
        stored.ResourceMultipliers.assign(sums.ofResource.begin(), sums.ofResource.end());
        stored.GlobalMultipliers = sums.ofAll;
        // The values were written through the reference; this sets the component through the
        // context as well.
        cache.ReplaceAggregatedGlobalProductionBoosts(stored);
    }
};
SYSTEM(AggregatedGlobalProductionBoostsSystem)

class AggregatedGlobalCartCapacityBoostsSystem : public AggregatedGlobalBoostsSystem {
public:
    explicit AggregatedGlobalCartCapacityBoostsSystem(Contexts& contexts)
        : AggregatedGlobalBoostsSystem(contexts, GameMatcher::CartCapacityBoost, [](const GameEntity& boost) {
              const CartCapacityBoost& effect = boost.cartCapacityBoost();
              return Effect{effect.Multiplier, effect.BuildingType, effect.ResourceType};
          }) {}

private:
    void Store(const Sums& sums) override {
        NeutralVillageQuestTools::RecordTransBoostInGovernorQuests(contexts_, sums.ofItems);
        CacheContext& cache = *contexts_.cache;
        if (!cache.hasAggregatedGlobalCartCapacityBoosts()) cache.SetAggregatedGlobalCartCapacityBoosts({}, {}, 1);
        AggregatedGlobalCartCapacityBoosts& stored = cache.aggregatedGlobalCartCapacityBoosts();
        stored.BuildingMultipliers = sums.ofBuilding;
        // Only resources whose factor is not 1 are entered below, so entries of boosts that have
        // ended must be cleared out first. A missing entry means 1.
        stored.ResourceMultipliers.clear();
        for (size_t i = 0; i < sums.ofResource.size(); ++i) {
            if (sums.ofResource[i] != 1) stored.ResourceMultipliers[static_cast<ResourceType>(i)] = sums.ofResource[i];
        }
        stored.GlobalMultipliers = sums.ofAll;
        cache.ReplaceAggregatedGlobalCartCapacityBoosts(stored);
    }
};
SYSTEM(AggregatedGlobalCartCapacityBoostsSystem)

class AggregatedGlobalPrestigeBoostsSystem : public ReactiveSystem<GameEntity> {
public:
    // Wakes for any global boost that becomes active or ceases to be, which is wider than the
    // group it reads. A change elsewhere merely gives the same product again.
    explicit AggregatedGlobalPrestigeBoostsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::BoostActive, GameMatcher::GlobalBoost), GroupEvent::AddedOrRemoved)),
          cache_(*contexts.cache),
          boosters_(contexts.game->GetGroup(ActiveBoosts(GameMatcher::PrestigeBoost))) {}

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override {
        // The group holds just the active global boosts with a prestige effect; once the last one
        // is gone, the product is back to 1.
        const auto boosts = boosters_->GetEntities();
        cache_.ReplaceAggregatedGlobalPrestigeBoosts(Product(
            {boosts.begin(), boosts.end()}, [](const GameEntity& boost) { return boost.prestigeBoost().Multiplier; }));
    }

    CacheContext& cache_;
    Group<GameEntity>* boosters_;
};
SYSTEM(AggregatedGlobalPrestigeBoostsSystem)

class AggregatedGlobalResourceCollectorSpeedSystem : public ReactiveSystem<GameEntity> {
public:
    // Here collector and group do share one matcher. The film boosts take part as soon as they are
    // active, since they are made global and get their cart speed by their id.
    explicit AggregatedGlobalResourceCollectorSpeedSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(ActiveBoosts(GameMatcher::ResourceCollectorSpeedBoost),
                                                        GroupEvent::AddedOrRemoved)),
          cache_(*contexts.cache),
          boosters_(contexts.game->GetGroup(ActiveBoosts(GameMatcher::ResourceCollectorSpeedBoost))) {}

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override {
        const auto boosts = boosters_->GetEntities();
        // All speeds multiply, also those of items: the adding of items belongs to Sums, which is
        // not used here.
        cache_.ReplaceAggregatedResourceCollectorSpeed(
            Product({boosts.begin(), boosts.end()},
                    [](const GameEntity& boost) { return boost.resourceCollectorSpeedBoost().Multiplier; }));
    }

    CacheContext& cache_;
    Group<GameEntity>* boosters_;
};
SYSTEM(AggregatedGlobalResourceCollectorSpeedSystem)

}  // namespace game
