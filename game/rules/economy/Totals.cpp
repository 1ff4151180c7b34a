// What the player has, can hold and makes altogether. Most of the interface reads it here and does not sum the map.
#include <algorithm>

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/UpdatingSystem.h"

namespace game {
namespace {

// Either flag alone halts a converter; the uses below ask for one of them, not for both.
constexpr CellStates kHalted = CellStates::OutputStorageFull | CellStates::IngressStalled;

// Compares entry by entry without tolerance, so the smallest difference counts as a change.
bool HasSameEntries(const ResourceList& a, const ResourceList& b) { return std::ranges::equal(a, b); }

}  // namespace

/// What running constructions still need is not available. It goes down within the change that they make, so that
/// nothing is promised twice in one frame.
class UpdateTotalAvailableResourcesSystem : public UpdatingSystem {
public:
    explicit UpdateTotalAvailableResourcesSystem(Contexts& contexts)
        : game_(*contexts.game), viewModel_(*contexts.viewModel) {}

    void Initialize() override {
        // Update reads this component and writes into its lists, so they must exist before the
        // base class starts.
        viewModel_.SetTotalAvailableResources(ResourceTools::CreateResourceList(), ResourceTools::CreateResourceList());
        UpdatingSystem::Initialize();
    }

private:
    void Watch() override {
        const auto stores = GameMatcher::AllOf(GameMatcher::ResourceTable, GameMatcher::GlobalResourceProvider,
                                               GameMatcher::PlayerOwned);
        Keep(game_.GetGroup(stores)->Listen(GroupEvent::Added, Marking()));
        Group<GameEntity>* constructions = game_.GetGroup(GameMatcher::Construction);
        // The end of a construction is only marked, since freed goods can appear a little later
        // without harm; a start may not wait.
        Keep(constructions->Listen(GroupEvent::Removed, Marking()));
        Keep(constructions->Listen(GroupEvent::Added, [this](auto&&...) { Update(); }));
    }

    void Update() override {
        TotalAvailableResources& total = viewModel_.totalAvailableResources();
        // The count below writes into the component itself, so the old amounts must be set aside
        // for the comparison.
        before_.CopyFrom(total.Amount);
        EconomyUtils::GetTotalAvailableResources(game_, total.Amount);
        // Without a replacement, nobody who watches the component is told. The normalized amounts
        // still fit, as they come from the same entries.
        if (HasSameEntries(total.Amount, before_)) return;
        ResourceTools::SummarizeVirtual(total.Amount, total.NormalizedAmount);
        viewModel_.ReplaceTotalAvailableResources(total);
    }

    GameContext& game_;
    ViewModelContext& viewModel_;
    // Holds the last amounts from the start of a count to its comparison; it means nothing outside
    // Update.
    ResourceList before_;
};
SYSTEM(UpdateTotalAvailableResourcesSystem)

/// Tells of each count, also when nothing has changed.
class UpdateTotalAvailableStorageSystem : public UpdatingSystem {
public:
    explicit UpdateTotalAvailableStorageSystem(Contexts& contexts)
        : game_(*contexts.game), viewModel_(*contexts.viewModel) {}

    void Initialize() override {
        viewModel_.SetTotalAvailableStorage(ResourceTools::CreateResourceList());
        UpdatingSystem::Initialize();
    }

private:
    void Watch() override {
        Keep(game_.GetGroup(GameMatcher::ResourceLimitTable)->Listen(GroupEvent::Added, Marking()));
    }
    void Update() override {
        TotalAvailableStorage& total = viewModel_.totalAvailableStorage();
        // The list still holds the last count, which must not get into the new one.
        total.Amount.Clear();
        EconomyUtils::AggregateAvailableStorageFromGlobal(game_, total.Amount);
        viewModel_.ReplaceTotalAvailableStorage(total);
    }

    GameContext& game_;
    ViewModelContext& viewModel_;
};
SYSTEM(UpdateTotalAvailableStorageSystem)

/// Counts what starts by itself. A converter that stands still uses nothing.
class UpdateTotalProductionSystem : public UpdatingSystem {
public:
    explicit UpdateTotalProductionSystem(Contexts& contexts)
        : game_(*contexts.game),
          viewModel_(*contexts.viewModel),
          producers_(game_.GetGroup(
              GameMatcher::AllOf(GameMatcher::ResourceProducer, GameMatcher::ResourceProducerAutoStart))) {}

    void Initialize() override {
        viewModel_.SetTotalProduction(ResourceTools::CreateResourceList(), ResourceTools::CreateResourceList());
        UpdatingSystem::Initialize();
    }

private:
    void Watch() override {
        // The group that is watched here is also the one that Update sums, so what is counted and
        // what starts a count agree.
        Keep(producers_->Listen(GroupEvent::AddedOrRemoved, Marking()));
        Keep(game_.GetGroup(GameMatcher::AllOf(GameMatcher::ResourceLimitTable, GameMatcher::Building))
                 ->Listen(GroupEvent::Added, Marking()));
        // Removal is heard too, so that a state with a halting flag is also seen when it goes
        // away, which is when a converter starts again.
        Keep(game_.GetGroup(GameMatcher::AllOf(GameMatcher::CellState, GameMatcher::ResourceProducer))
                 ->Listen(GroupEvent::AddedOrRemoved, [this](GameEntity&, int index, void* component) {
                     // The group also reports its producer components, and the cast below holds
                     // only for a cell state.
                     if (index != GameComponentsLookup::CellState) return;
                     const CellStates states = static_cast<const CellState*>(component)->States;
                     if (HasAny(states, kHalted)) MarkDirty();
                 }));
    }

    void Update() override {
        TotalProduction& total = viewModel_.totalProduction();
        before_.CopyFrom(total.Amount);
        total.Amount.Clear();
        for (const GameEntity* producer : producers_->GetEntities()) {
            // Output counts whatever the cell state, input only while neither flag is set. A
            // producer of 5 a second and a converter that uses 4 of the same leave 1; with the
            // converter halted they leave 5. A total goes below zero where more is used than made.
            total.Amount.AddResources(producer->resourceProducer().AmountPerSecond);
            if (producer->hasResourceConverter() && !CellStateTools::HasOneOfCellStateFlags(*producer, kHalted))
                total.Amount.SubtractResources(producer->resourceConverter().ConsumptionPerSecond);
        }
        if (HasSameEntries(total.Amount, before_)) return;
        ResourceTools::SummarizeVirtual(total.Amount, total.Normalized);
        viewModel_.ReplaceTotalProduction(total);
    }

    GameContext& game_;
    ViewModelContext& viewModel_;
    Group<GameEntity>* producers_;
    ResourceList before_;
};
SYSTEM(UpdateTotalProductionSystem)

}  // namespace game
