#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/villages/VillageTools.h"

namespace game {
namespace {

using Cells = std::vector<EntityRef<GameEntity>>;

void RemoveInfo(Contexts& contexts, const GameEntity& cell) {
    ViewModelEntity* model = ViewModelTools::GetViewModel(*contexts.viewModel, cell);
    if (model && model->hasActionableCellInfo()) model->RemoveActionableCellInfo();
}

bool BelongsToVillage(const GameEntity& cell) {
    return CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage);
}

void SetInfo(ViewModelEntity& model, const ActionableCellInfo& info) {
    ActionableCellInfo& held = model.CreateActionableCellInfo();
    held = info;
    model.ReplaceActionableCellInfo(held);
}

/// All but the cost.
bool IsSame(const ActionableCellInfo& a, const ActionableCellInfo& b) {
    const auto members = [](const ActionableCellInfo& info) {
        return std::tie(info.CellPos, info.AllowedToSettle, info.CanSettle, info.RequiresConnector, info.CanUpgrade,
                        info.CanReachNextTier, info.CanBuild, info.CanClearBandit, info.CanClaimForFreeVillage,
                        info.CanClaimForFreeTech, info.BelongsToRemoteVillage, info.BelongsToVillage,
                        info.PercentPayable);
    };
    return members(a) == members(b);
}

/// Marks the player's buildings that can be upgraded or belong to a village, two cells a frame.
class UpgradePass {
public:
    explicit UpgradePass(Contexts& contexts)
        : contexts_(contexts),
          buildings_(contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned))) {}

    void Restart() { isDirty_ = true; }

    void Step() {
        while (next_ < cells_.size() || Begin()) {
            GameEntity* cell = cells_[next_++].Get();
            if (!cell || !cell->hasBuilding() || !cell->isPlayerOwned()) continue;
            Look(*cell);
            if (done_++ % 2 == 0) return;
        }
    }

private:
    bool Begin() {
        if (!isDirty_) return false;
        isDirty_ = false;
        done_ = 0;
        next_ = 0;
        const auto buildings = buildings_->GetEntities();
        cells_.assign(buildings.begin(), buildings.end());
        return !cells_.empty();
    }

    void Look(GameEntity& cell) {
        ActionableCellInfo info{};
        info.CellPos = GridEntityExt::GetCellPosition(cell);
        const BuildingType type = cell.building().Data;
        if (GameRules::IsBuildingAllowed(contexts_, cell, type) == IsBuildCommandExecutable_State::Upgradable) {
            const EconomyUtils::Payment payment = EconomyUtils::CanPayUpgradeFromGlobalPlusSelf(contexts_, cell);
            info.CanUpgrade = payment.isPossible;
            info.PercentPayable = payment.percent;
            info.CanReachNextTier = payment.isPossible && EconomyUtils::CanPayUpgradeTillNextBoostTier(contexts_, cell);
        }
        info.BelongsToVillage = BelongsToVillage(cell);
        info.BelongsToRemoteVillage =
            !info.BelongsToVillage && GridEntityExt::GetRemoteVillageBoostSourcePosition(cell) != HexCoord::Invalid;
        info.CanClaimForFreeVillage = VillageTools::IsFreelyClaimableVillageTile(contexts_, &cell, false);

        const bool isMarked =
            info.CanUpgrade || info.BelongsToVillage || info.BelongsToRemoteVillage || info.CanClaimForFreeVillage;
        ViewModelEntity* model = ViewModelTools::GetViewModel(*contexts_.viewModel, cell);
        if (!isMarked && (!model || info.PercentPayable == 0)) return RemoveInfo(contexts_, cell);
        if (!model) model = &ViewModelTools::EnsureViewModel(*contexts_.viewModel, cell);
        const bool isBeingClaimed = model->hasActionableCellInfo() && model->actionableCellInfo().AllowedToSettle;
        if (!isBeingClaimed) SetInfo(*model, info);
    }

    Contexts& contexts_;
    Group<GameEntity>* buildings_;
    Cells cells_;
    size_t next_ = 0;
    int done_ = 0;
    bool isDirty_ = false;
};

/// Marks the land that can be claimed, two cells a frame. Cells that have just come within reach are all looked at in
/// the frame in which a pass begins.
class ClaimPass {
public:
    explicit ClaimPass(Contexts& contexts) : contexts_(contexts) {}

    void Restart() { isDirty_ = true; }

    void LookFirstAt(GameEntity& cell) {
        if (std::ranges::find(urgent_, EntityRef(&cell)) == urgent_.end()) urgent_.emplace_back(&cell);
    }

    void Step() {
        while (!cells_.empty() || Begin()) {
            const EntityRef<GameEntity> next = cells_.back();
            cells_.pop_back();
            GameEntity* cell = next.Get();
            if (!cell || !Look(*cell)) continue;
            if (!urgent_.empty() && done_ >= urgentCount_) {
                cells_.clear();
                continue;
            }
            if (done_++ % 2 == 1 && done_ >= urgentCount_) return;
        }
    }

private:
    /// The pass goes from the last cell to the first.
    bool Begin() {
        if (!isDirty_) return false;
        isDirty_ = false;
        done_ = 0;
        canPayNextTile_ =
            EconomyUtils::CanPayCostWithRes(contexts_.viewModel->nextSettlementCost().BuildCost, Available());
        for (const LockStates state :
             {LockStates::Unlockable, LockStates::UnlockableWithBridge, LockStates::UnlockableWithTunnel}) {
            for (GameEntity* cell : contexts_.game->GetEntitiesWithLockState(state)) {
                if (std::ranges::find(urgent_, EntityRef(cell)) == urgent_.end()) cells_.emplace_back(cell);
            }
        }
        cells_.insert(cells_.end(), urgent_.begin(), urgent_.end());
        urgentCount_ = static_cast<int>(urgent_.size());
        urgent_.clear();
        return !cells_.empty();
    }

    const ResourceList& Available() const { return contexts_.viewModel->totalAvailableResources().NormalizedAmount; }

    /// Answers whether the cell counts as work.
    bool Look(GameEntity& cell) {
        if (!GridEntityExt::IsUnlockable(cell) || cell.hasConstruction()) {
            RemoveInfo(contexts_, cell);
            return false;
        }
        ViewModelEntity& model = ViewModelTools::EnsureViewModel(*contexts_.viewModel, cell);
        if (!model.isVisible()) return false;

        using State = IsBuildCommandExecutable_State;
        const State allowed = GameRules::IsBuildingAllowed(contexts_, cell, BuildingType::Settlement);
        const bool isConnected = allowed == State::Locked && GridEntityExt::IsUnlockableWithConnector(cell);
        const bool isFreeTile = VillageTools::IsFreelyClaimableVillageTile(contexts_, &cell, false);
        if (isFreeTile || isConnected || HasAll(allowed, State::Executable)) {
            Mark(cell, model, isFreeTile, isConnected);
        } else {
            RemoveInfo(contexts_, cell);
        }
        return true;
    }

    void Mark(GameEntity& cell, ViewModelEntity& model, bool isFreeTile, bool needsConnector) {
        cost_.CopyFrom(EconomyUtils::BuildCost(cell, BuildingType::Settlement, 1, 1, contexts_));
        const bool isFree = cost_.Sum() == 0;
        if (needsConnector) cost_.AddResources(EconomyUtils::ConnectorCost(cell.lockState().Value, contexts_).cost);
        const bool canPay = canPayNextTile_ && EconomyUtils::CanPayCostWithRes(cost_, Available());

        ActionableCellInfo info{};
        info.CellPos = GridEntityExt::GetCellPosition(cell);
        info.AllowedToSettle = true;
        info.RequiresConnector = needsConnector;
        info.CanClearBandit = GridEntityExt::IsBandit(cell);
        info.CanSettle = !info.CanClearBandit && (isFreeTile || isFree || canPay);
        info.CanClaimForFreeVillage = isFreeTile;
        info.CanClaimForFreeTech = isFree;
        info.BelongsToVillage = BelongsToVillage(cell);

        if (model.hasActionableCellInfo()) {
            const ActionableCellInfo& held = model.actionableCellInfo();
            if (IsSame(held, info) && !EconomyUtils::IsDifferent(held.Cost, cost_)) return;
            info.Cost = held.Cost;
        }
        info.Cost.CopyFrom(cost_);
        SetInfo(model, info);
    }

    Contexts& contexts_;
    Cells cells_, urgent_;
    ResourceList cost_;
    int done_ = 0, urgentCount_ = 0;
    bool canPayNextTile_ = false, isDirty_ = false;
};

}  // namespace

/// Keeps for each cell on the map what the player could do with it: claim it or upgrade its building, now or once it
/// can be paid. Any change of land, buildings or stocks starts a new round over the map; a round takes many frames.
class UpdateActionableCellInfo : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit UpdateActionableCellInfo(Contexts& contexts)
        : contexts_(contexts), upgrades_(contexts), claims_(contexts) {}

    void Initialize() override {
        Listen();
        Restart();
    }
    void Execute() override {
        upgrades_.Step();
        claims_.Step();
    }
    void TearDown() override { listening_.clear(); }

private:
    void Restart() {
        upgrades_.Restart();
        claims_.Restart();
    }

    void Listen() {
        listening_.clear();
        const auto keep = [this](engine::Subscription subscription) { listening_.push_back(std::move(subscription)); };
        const auto restart = [this](auto&&...) { Restart(); };
        const auto forget = [this](GameEntity& cell, auto&&...) {
            RemoveInfo(contexts_, cell);
            Restart();
        };
        GameContext& game = *contexts_.game;
        Group<GameEntity>* locks = game.GetGroup(GameMatcher::LockState);
        keep(locks->Listen(GroupEvent::Removed, forget));
        keep(locks->Listen(GroupEvent::Added, [this](GameEntity& cell, auto&&...) {
            if (GridEntityExt::IsUnlockable(cell)) {
                claims_.LookFirstAt(cell);
            } else {
                RemoveInfo(contexts_, cell);
            }
            Restart();
        }));
        Group<GameEntity>* owned = game.GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned));
        keep(owned->Listen(GroupEvent::Removed, forget));
        keep(owned->Listen(GroupEvent::Added, restart));
        keep(game.GetGroup(GameMatcher::AllOf(GameMatcher::ResourceTable, GameMatcher::GlobalResourceProvider))
                 ->Listen(GroupEvent::Added, restart));
        keep(game.GetGroup(GameMatcher::AnyOf(GameMatcher::Building, GameMatcher::Construction, GameMatcher::Level,
                                              GameMatcher::GridPosition))
                 ->Listen(GroupEvent::AddedOrRemoved, restart));

        ViewModelContext& models = *contexts_.viewModel;
        for (const auto& matcher :
             {ViewModelMatcher::NextSettlementCost, ViewModelMatcher::TotalAvailableResources,
              ViewModelMatcher::AllOf(ViewModelMatcher::Visible, ViewModelMatcher::GameEntityLink)}) {
            keep(models.GetGroup(matcher)->Listen(GroupEvent::Added, restart));
        }
        keep(contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::ContentLockState)
                 ->Listen(GroupEvent::Added, restart));
    }

    Contexts& contexts_;
    UpgradePass upgrades_;
    ClaimPass claims_;
    std::vector<engine::Subscription> listening_;
};
SYSTEM(UpdateActionableCellInfo)

}  // namespace game
