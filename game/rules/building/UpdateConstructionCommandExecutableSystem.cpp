#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/DestroyBuilding.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"

namespace game {

/// Knows for the selected cell which buildings could be placed or upgraded now. Many changes in a frame are answered by
/// one look in the next; another selection is answered at once, for its panel.
class UpdateConstructionCommandExecutableSystem : public IExecuteSystem,
                                                  public IInitializeSystem,
                                                  public ITearDownSystem {
public:
    explicit UpdateConstructionCommandExecutableSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        OrderedMap<BuildingType, State> states;
        for (const BuildingType type : BuildingTypeIter::Types()) states[type] = State::NotAllowed;
        contexts_.input->ReplaceIsBuildCommandExecutable(std::move(states), 1);
        contexts_.input->ReplaceSelectedUpgradeAmount(1);
        Listen();
    }
    void TearDown() override { listening_.clear(); }

    void Execute() override {
        if (dirty_ < 0 || (dirty_ > 0 && --dirty_ > 0)) return;
        dirty_ = -1;
        Update();
    }

private:
    using State = IsBuildCommandExecutable_State;
    using Mode = GameUiMode_Mode;
    static constexpr int kThisFrame = 1, kNextFrame = 2;

    void MarkDirty(int when) { dirty_ = dirty_ > 0 ? std::min(dirty_, when) : when; }

    void Listen() {
        listening_.clear();
        const auto onCellChange = [this](GameEntity& cell, auto&&...) {
            if (&cell == GridEntityExt::GetSelectedCellEntity(contexts_)) MarkDirty(kNextFrame);
        };
        for (const auto& component : {GameMatcher::Construction, GameMatcher::Building, GameMatcher::Level}) {
            listening_.push_back(contexts_.game->GetGroup(component)->Listen(GroupEvent::AddedOrRemoved, onCellChange));
        }
        const auto soon = [this](auto&&...) { MarkDirty(kNextFrame); };
        InputContext& input = *contexts_.input;
        listening_.push_back(input.GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, [this] {
            MarkDirty(kThisFrame);
        }));
        listening_.push_back(input.GetGroup(InputMatcher::SelectedUpgradeAmount)->OnEntityUpdated.Subscribe(soon));
        ViewModelContext& viewModel = *contexts_.viewModel;
        listening_.push_back(
            viewModel.GetGroup(ViewModelMatcher::TotalAvailableResources)->Listen(GroupEvent::Added, soon));
        listening_.push_back(viewModel.GetGroup(ViewModelMatcher::ActionableCellInfo)
                                 ->Listen(GroupEvent::Added, [this, &input](ViewModelEntity& info, auto&&...) {
                                     const bool isSelected =
                                         input.hasSelectedGridCell() &&
                                         info.actionableCellInfo().CellPos == input.selectedGridCell().CellPos;
                                     if (isSelected) MarkDirty(kNextFrame);
                                 }));
        // What a screen asks for is known only once it is shown.
        for (const auto& component : {ViewModelMatcher::GlobalBuildInfoRequired, ViewModelMatcher::GameUiMode}) {
            listening_.push_back(
                viewModel.GetGroup(component)->Listen(GroupEvent::Added, [this] { MarkDirty(kThisFrame); }));
        }
    }

    void Update() {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        IsBuildCommandExecutable& answers = contexts_.input->isBuildCommandExecutable();
        const int amount = cell ? contexts_.input->selectedUpgradeAmount().Amount : 1;
        bool changed = !cell;
        for (const BuildingType type : BuildingTypeIter::Types()) {
            State& held = answers.IsExecutable[type];
            const bool isAsked = cell && IsAsked(*cell, type);
            const State now = isAsked ? Ask(*cell, type, amount) : State::NotAllowed;
            if (isAsked ? held == now && answers.Amount == amount : held == State{}) continue;
            held = now;
            changed = true;
        }
        answers.Amount = amount;
        if (changed) contexts_.input->ReplaceIsBuildCommandExecutable(answers);
    }

    /// Each screen asks only for what it offers.
    bool IsAsked(const GameEntity& cell, BuildingType type) const {
        const BuildingType present = GridEntityExt::GetBuildingType(&cell);
        switch (ViewModelContextExt::GetUiMode(*contexts_.viewModel)) {
            case Mode::Upgrade:
                return present == BuildingType::Settlement || present == type;
            case Mode::Claim:
                return type == BuildingType::Settlement;
            case Mode::BuildLocationHighlight:
                return true;
            default:
                return false;
        }
    }

    State Ask(const GameEntity& cell, BuildingType type, int amount) {
        constexpr int kAsManyAsPossible = std::numeric_limits<int>::max();
        const State permission = GameRules::IsBuildingAllowed(contexts_, cell, type);
        State state = HasAll(permission, State::Executable) ? State{} : permission;
        const int nextLevel = EconomyUtils::DetermineNextLevel(cell, type);
        const int levels =
            BalanceTools::GetPurchasableLevels(type, nextLevel, amount == kAsManyAsPossible ? 1 : amount, contexts_);
        const ResourceList cost = EconomyUtils::BuildCost(cell, type, nextLevel, levels, contexts_);
        const ResourceList available = contexts_.viewModel->hasTotalAvailableResources()
                                           ? contexts_.viewModel->totalAvailableResources().NormalizedAmount
                                           : ResourceList{};
        if (!EconomyUtils::CanPayCostWithRes(cost, available)) state |= State::NotEnoughResources;
        if (state == State{} || state == State::Upgradable) state |= State::Executable;
        return state;
    }

    Contexts& contexts_;
    std::vector<engine::Subscription> listening_;
    int dirty_ = 0;  // frames until the next look, -1 for none
};
SYSTEM(UpdateConstructionCommandExecutableSystem)

/// Whether the selected cell's building can be torn down.
class UpdateDestroyCommandExecutableSystem : public ReactiveSystem<InputEntity>, public IInitializeSystem {
public:
    explicit UpdateDestroyCommandExecutableSystem(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::SelectedGridCell, GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        contexts_.input->isIsDestroyCommandExecutable(false);
        changed_ = observer_.OnChanged.Subscribe([this](auto&&...) { Update(); });
    }

private:
    bool Filter(InputEntity&) override { return true; }
    void React(std::span<InputEntity* const>) override { Update(); }

    void Update() {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        observer_.SetObservationTarget(cell);
        const bool can = cell && CanDestroyBuilding(contexts_, *cell);
        if (can != contexts_.input->isIsDestroyCommandExecutable()) contexts_.input->isIsDestroyCommandExecutable(can);
    }

    Contexts& contexts_;
    EntityChangeObserver<GameEntity> observer_;
    engine::Subscription changed_;
};
SYSTEM(UpdateDestroyCommandExecutableSystem)

}  // namespace game
