#include <algorithm>
#include <cmath>

#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/ConstructionExtension.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

constexpr double kEpsilon = std::numeric_limits<float>::denorm_min();

}  // namespace

/// Draws the cost of running constructions from the castle and the stores: one resource at a time, the lowest first,
/// and a part of the need from each store.
class ConstructionResourcePullSystem : public IExecuteSystem, public IInitializeSystem {
public:
    explicit ConstructionResourcePullSystem(Contexts& contexts)
        : contexts_(contexts),
          constructions_(contexts.game->GetGroup(GameMatcher::Construction)),
          stockpiles_(contexts.game->GetGroup(GameMatcher::AllOf(
              GameMatcher::ResourceTable, GameMatcher::GlobalResourceProvider, GameMatcher::PlayerOwned))),
          commands_(contexts.input->GetGroup(InputMatcher::BuildInputCommand)) {}

    void Initialize() override { lastPull_ = 0; }

    void Execute() override {
        const float now = GameContextExt::GetGameTime(*contexts_.game);
        const bool isUrgent = contexts_.appState->isForceImmediateSystemExecution() || commands_->count() > 0 ||
                              ViewModelContextExt::IsMultiClaimActive(*contexts_.viewModel);
        if (!isUrgent && now - lastPull_ < kInterval && now >= lastPull_) return;
        lastPull_ = now;
        if (constructions_->count() > 0) PayAll();
    }

private:
    static constexpr float kInterval = 0.2f;

    void PayAll() {
        const auto stockpiles = stockpiles_->GetEntities();
        bool payAtOnce = contexts_.appState->isForceImmediateSystemExecution();  // once raised, for all that follow
        for (GameEntity* cell : constructions_->GetEntities()) {
            if (!cell->hasConstruction()) continue;
            const double part = ChoosePart(*cell, payAtOnce);
            Pay(*cell, stockpiles, payAtOnce ? 1 : part);
        }
    }

    /// A construction takes its n-th part of the whole need from each store.
    double ChoosePart(const GameEntity& cell, bool& payAtOnce) {
        const BuildingType type = cell.construction().Type;
        if (BuildingTypeTools::IsLandConnector(type) && commands_->count() > 0) payAtOnce = true;
        if (type == BuildingType::Settlement && !cell.isPlayerOwned()) {
            if (ViewModelContextExt::IsMultiClaimActive(*contexts_.viewModel)) payAtOnce = true;
            const bool isCheap = GameContextExt::GetTotalLandAmount(*contexts_.game) > 20 ||
                                 EconomyUtils::CanBuyLandAmount(contexts_) > 10;
            if (isCheap) return 3;
        }
        return GridEntityExt::IsBandit(cell) ? 15 : 10;
    }

    void Pay(GameEntity& cell, const EntityRange<GameEntity>& stockpiles, double part) {
        const ResourceList& left = cell.construction().ResourcesLeft;
        const auto unpaid =
            std::find_if(left.begin(), left.end(), [](const ResourceList::Rse& entry) { return entry.V > 0; });
        if (unpaid == left.end()) return;
        const ResourceType type = unpaid->T;
        const double before = unpaid->V, needed = cell.construction().ResourcesNeeded[type];

        double open = before;
        for (GameEntity* stockpile : stockpiles) {
            open -= EconomyUtils::TrySpendFromCellAndSendEvents(contexts_, std::min(open, needed / part), type,
                                                                *stockpile, GridEntityExt::GetCellPosition(cell));
            if (std::abs(open) < kEpsilon) break;
        }
        Construction& work = cell.construction();
        const bool isNewResource = work.CurrentResource != type;
        work.CurrentResource = type;
        const bool hasPaid = std::abs(open - before) > kEpsilon;
        if (hasPaid) work.ResourcesLeft.SetResource(type, std::max(open, 0.0));
        if (hasPaid || isNewResource) cell.ReplaceConstruction(work);
    }

    Contexts& contexts_;
    Group<GameEntity>* constructions_;
    Group<GameEntity>* stockpiles_;
    Group<InputEntity>* commands_;
    float lastPull_ = 0;
};
SYSTEM(ConstructionResourcePullSystem)

/// Ends what is paid. A new building stands in the next frame; an upgrade has its level already.
class ConstructionFinishedCheckerSystem : public ReactiveSystem<GameEntity> {
public:
    explicit ConstructionFinishedCheckerSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::Construction)), contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override { return cell.hasConstruction(); }

    void React(std::span<GameEntity* const> cells) override {
        for (GameEntity* cell : cells) {
            if (ConstructionExtension::IsPaid(cell->construction())) Finish(*cell);
        }
    }

    void Finish(GameEntity& cell) {
        const Construction work = cell.construction();
        if (work.Level == 1) {
            contexts_.gameEvents->CreateEntity()->AddBuildEvent(work.Type, GridEntityExt::GetCellPosition(cell), 1,
                                                                false);
        } else if (work.Level == 0) {
            if (work.Type != BuildingType::Count) {
                cell.ReplaceBuilding(work.Type);
            } else if (cell.hasBuilding()) {
                cell.RemoveBuilding();
            }
            if (cell.hasLevel()) cell.RemoveLevel();
        }
        if (work.TurnOnAutomation) cell.isResourceProducerAutoStart(true);
        if (work.TurnOnCollection) cell.isResourceCollectorTarget(true);
        if (work.Level != 1) cell.RemoveConstruction();  // that of a new building stays until it stands, for saves
    }

    Contexts& contexts_;
};
SYSTEM(ConstructionFinishedCheckerSystem)

}  // namespace game
