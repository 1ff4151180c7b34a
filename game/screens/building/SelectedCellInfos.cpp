// What the panels of the selected cell show: prices, gains and waiting times, worked out before they ask.
#include "game/content/LevelTierBoosts.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/EnumNames.h"
#include "game/lib/Logger.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/LevelTierBoostText.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/UpdatingSystem.h"
#include "game/rules/villages/VillageTools.h"

namespace game {
namespace {

/// Of a building that can carry; bridges and tunnels have a measure of their own.
double TransportCapacity(Contexts& contexts, const GameEntity& cell, BuildingType type, int level) {
    return GridEntityExt::IsLandConnector(cell)
               ? BalanceTools::LandConnectorCapacity(&cell, type, level, &contexts)
               : BalanceTools::ResourceCollectorCapacity(&cell, type, level, &contexts);
}

}  // namespace

/// One view model for each building that the selected cell could have or that its own could become, numbered in the
/// order of the offer. They are used again from one update to the next.
class UpdateSelectedGridCellBuildInfoSystem : public UpdatingSystem {
public:
    explicit UpdateSelectedGridCellBuildInfoSystem(Contexts& contexts)
        : contexts_(contexts), infos_(contexts.viewModel->GetGroup(ViewModelMatcher::SelectedGridCellBuildInfo)) {}

private:
    using State = IsBuildCommandExecutable_State;

    void Watch() override {
        Keep(contexts_.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, Marking()));
        Keep(contexts_.input->GetGroup(InputMatcher::IsBuildCommandExecutable)->OnEntityUpdated.Subscribe(Marking()));
        Keep(contexts_.gameEvents->GetGroup(GameEventsMatcher::TickEvent)->Listen(GroupEvent::Added, Marking()));
        Keep(contexts_.viewModel->GetGroup(ViewModelMatcher::SelectedGridCellBuildInfoRequired)
                 ->Listen(GroupEvent::Added, Marking()));
        // A running construction takes its payments many times a second.
        Keep(observer_.OnChanged.Subscribe([this](GameEntity&, int index, void*) {
            if (index != GameComponentsLookup::Construction) MarkDirty();
        }));
    }
    bool IsWanted() const override { return contexts_.viewModel->isSelectedGridCellBuildInfoRequired(); }

    void Update() override {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        observer_.SetObservationTarget(cell);
        int count = 0;
        if (cell) {
            constexpr State kNotOffered = State::NotAllowed | State::OccupiedWithOtherBuilding | State::InvalidTerrain;
            const auto states = contexts_.input->isBuildCommandExecutable().IsExecutable;
            for (const auto& [type, state] : states) {
                if (!HasAny(state, kNotOffered)) Offer(*cell, type, state, count++);
            }
        }
        for (ViewModelEntity* info : infos_->GetEntities()) {
            if (info->selectedGridCellBuildInfo().Index >= count) contexts_.viewModel->DestroyEntity(info);
        }
    }

    ViewModelEntity* Find(int index) const {
        for (ViewModelEntity* info : infos_->GetEntities()) {
            if (info->selectedGridCellBuildInfo().Index == index) return info;
        }
        return nullptr;
    }

    void Offer(const GameEntity& cell, BuildingType type, State state, int index) {
        ViewModelEntity* entity = Find(index);
        SelectedGridCellBuildInfo info = entity ? entity->selectedGridCellBuildInfo() : SelectedGridCellBuildInfo{};
        info.Index = index;
        info.Pos = GridEntityExt::GetCellPosition(cell);
        info.Type = type;
        info.ExistingType = GridEntityExt::GetBuildingType(&cell);
        info.State = state;
        info.Level = cell.hasLevel() ? cell.level().Data : 0;
        const int nextLevel = EconomyUtils::DetermineNextLevel(cell, type);
        info.IsUpgrade = nextLevel > 1 && HasAll(state, State::Upgradable);
        ChooseLevels(info, nextLevel);

        info.BuildCost.CopyFrom(EconomyUtils::BuildCost(cell, type, nextLevel, info.Amount, contexts_));
        info.ResourcesAvailable.CopyFrom(contexts_.viewModel->totalAvailableResources().NormalizedAmount);
        const EconomyUtils::Estimate estimate = EconomyUtils::ProductionTimeEstimate(contexts_, info.BuildCost);
        info.Eta = estimate.seconds;
        info.EtaReason = estimate.slowest;

        info.ProductionBoostOld.CopyFrom(Production(cell, type, nextLevel - 1));
        info.ProductionBoostNew.CopyFrom(Production(cell, type, info.NextLevel));
        info.TransportCapacityOld = TransportCapacity(contexts_, cell, type, nextLevel - 1);
        info.TransportCapacityNew = TransportCapacity(contexts_, cell, type, info.NextLevel);
        info.NextBoostLevel = LevelTierBoosts::GetNextLevelTierBoostLevel(type, info.Level);
        info.LastBoostLevel = LevelTierBoosts::GetLastLevelTierBoostLevel(type, info.Level);
        info.NextBoostText = LevelTierBoosts::GetLevelTierBoostText(type, info.NextBoostLevel);

        if (!entity) entity = contexts_.viewModel->CreateEntity();
        SelectedGridCellBuildInfo& held = entity->CreateSelectedGridCellBuildInfo();
        held = info;
        entity->ReplaceSelectedGridCellBuildInfo(held);
    }

    /// A new building has one level; an upgrade as many as the player chose, or as can be paid.
    void ChooseLevels(SelectedGridCellBuildInfo& info, int nextLevel) const {
        constexpr int kAsManyAsPossible = std::numeric_limits<int>::max();
        info.Amount = 1;
        if (nextLevel > 1) {
            info.MaxUpgrade = BalanceTools::DetermineMaxupgradePossible(info.Type, nextLevel - 1, contexts_);
            info.Amount = contexts_.input->isBuildCommandExecutable().Amount;
            if (info.Amount == kAsManyAsPossible) info.Amount = info.MaxUpgrade;
            // At the highest level the next one is shown all the same, with what it waits for.
            info.Amount = std::max(BalanceTools::GetPurchasableLevels(info.Type, nextLevel, info.Amount, contexts_), 1);
        }
        info.NextLevel = nextLevel - 1 + info.Amount;
    }

    /// Nothing for buildings that make nothing.
    ResourceList Production(const GameEntity& cell, BuildingType type, int level) const {
        if (BalanceTools::ProducedResource(type) == ResourceType::Count) return {};
        try {
            return BalanceTools::BuildingProductionWithAllBoosts(contexts_, type, level,
                                                                 GridEntityExt::GetCellPosition(cell));
        } catch (...) {
            Logger::Debug("Problem finding building production for " + ToString(type) + ".");
            Logger::Debug("Selected cell is " + cell.ToString());
            throw;
        }
    }

    Contexts& contexts_;
    Group<ViewModelEntity>* infos_;
    EntityChangeObserver<GameEntity> observer_;
};
SYSTEM(UpdateSelectedGridCellBuildInfoSystem)

/// Whoever shows the price reads it when it appears: a change raises no event.
class UpdateSelectedGridCellClaimCostSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit UpdateSelectedGridCellClaimCostSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        contexts_.viewModel->SetSelectedGridCellClaimCost(ResourceTools::CreateResourceList());
        const auto update = [this](auto&&...) { Update(); };
        listening_[0] =
            contexts_.viewModel->GetGroup(ViewModelMatcher::NextSettlementCost)->Listen(GroupEvent::Added, update);
        listening_[1] =
            contexts_.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, update);
    }
    void TearDown() override { listening_ = {}; }

private:
    void Update() {
        ResourceList& cost = contexts_.viewModel->selectedGridCellClaimCost().Cost;
        cost.Clear();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (!cell || VillageTools::IsFreelyClaimableVillageTile(contexts_, cell, false)) return;
        // Once it is being claimed, the next tile has a price of its own.
        cost.AddResources(cell->hasConstruction()
                              ? cell->construction().ResourcesNeeded
                              : EconomyUtils::BuildCost(*cell, BuildingType::Settlement, 1, 1, contexts_));
    }

    Contexts& contexts_;
    std::array<engine::Subscription, 2> listening_;
};
SYSTEM(UpdateSelectedGridCellClaimCostSystem)

/// What would be torn down, for whoever sets the flag that asks for it.
class UpdateSelectedGridCellDestroyInfoSystem : public UpdatingSystem {
public:
    explicit UpdateSelectedGridCellDestroyInfoSystem(Contexts& contexts) : contexts_(contexts) {}

private:
    void Watch() override {
        Keep(contexts_.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::Added, Marking()));
        Keep(contexts_.gameEvents->GetGroup(GameEventsMatcher::TickEvent)->Listen(GroupEvent::Added, Marking()));
        Keep(contexts_.viewModel->GetGroup(ViewModelMatcher::SelectedGridCellDestroyInfoRequired)
                 ->Listen(GroupEvent::Added, Marking()));
        Keep(observer_.OnChanged.Subscribe(Marking()));
    }
    bool IsWanted() const override { return contexts_.viewModel->isSelectedGridCellDestroyInfoRequired(); }

    void Update() override {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        observer_.SetObservationTarget(cell);
        if (!cell || !cell->hasBuilding() || !contexts_.input->isIsDestroyCommandExecutable()) return;
        contexts_.viewModel->ReplaceSelectedGridCellDestroyInfo(cell->building().Data, {}, {}, {});
    }

    Contexts& contexts_;
    EntityChangeObserver<GameEntity> observer_;
};
SYSTEM(UpdateSelectedGridCellDestroyInfoSystem)

}  // namespace game
