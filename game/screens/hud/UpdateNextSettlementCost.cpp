#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/Contexts.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/UpdatingSystem.h"

namespace game {

/// Knows what the next tile costs, how far the player is from it, and how many tiles could be had at once. The next
/// tile costs the same wherever it lies.
class UpdateNextSettlementCost : public UpdatingSystem {
public:
    explicit UpdateNextSettlementCost(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        contexts_.viewModel->SetNextSettlementCost(
            ResourceTools::CreateResourceList(), IsBuildCommandExecutable_State::NotAllowed,
            ResourceTools::CreateResourceList(), ResourceTools::CreateResourceList(), 0, 0);
        UpdatingSystem::Initialize();
    }

private:
    void Watch() override {
        GameContext& game = *contexts_.game;
        for (const auto& matcher : {GameMatcher::PlayerOwned, GameMatcher::Construction})
            Keep(game.GetGroup(matcher)->Listen(GroupEvent::AddedOrRemoved, Marking()));
        ViewModelContext& models = *contexts_.viewModel;
        for (const auto& matcher : {ViewModelMatcher::TotalAvailableResources, ViewModelMatcher::TotalAvailableStorage})
            Keep(models.GetGroup(matcher)->Listen(GroupEvent::Added, Marking()));
        // The waiting time follows the rates, also while no stock changes.
        Keep(contexts_.resourceCollectors->GetGroup(ResourceCollectorsMatcher::TotalTransportByType)
                 ->Listen(GroupEvent::Added, Marking()));
        villageLand_.UpdateGroupObservation(
            game.GetGroup(GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::PlayerOwned, GameMatcher::CellState)));
        Keep(villageLand_.OnChanged.Subscribe(Marking()));
    }

    void Update() override {
        ViewModelContext& models = *contexts_.viewModel;
        NextSettlementCost& next = models.nextSettlementCost();
        next.AvailableResources.CopyFrom(models.totalAvailableResources().NormalizedAmount);
        next.MaxResources.CopyFrom(models.totalAvailableStorage().Amount);
        next.BuildCost.CopyFrom(BalanceTools::NextSettlementCost(contexts_, TerrainType::Count));
        next.Eta = EconomyUtils::ProductionTimeEstimate(contexts_, next.BuildCost).seconds;
        next.BuyableLandAmount = next.Eta == 0 ? EconomyUtils::CanBuyLandAmount(contexts_) : 0;
        models.ReplaceNextSettlementCost(next);
    }

    Contexts& contexts_;
    CellStateChangeGroupObserver villageLand_{CellStates::AffectedByVillage};
};
SYSTEM(UpdateNextSettlementCost)

}  // namespace game
