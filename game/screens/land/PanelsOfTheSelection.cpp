// The panel that fits the selected cell opens by itself, and closes with the selection.
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

/// Hears when another cell is selected, or none.
class SelectionSystem : public ReactiveSystem<InputEntity> {
protected:
    explicit SelectionSystem(Contexts& contexts, GroupEvent event = GroupEvent::AddedOrRemoved)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::SelectedGridCell, event)), contexts_(contexts) {}

    GameEntity* Selected() { return GridEntityExt::GetSelectedCellEntity(contexts_); }
    /// It has a panel of its own.
    static bool IsVillageInSight(const GameEntity* cell) {
        return GameRules::IsNeutralVillageCenter(cell) && !cell->isHidden();
    }
    bool IsEditingMap() { return ViewModelContextExt::GetUiMode(*contexts_.viewModel) == GameUiMode_Mode::MapEdit; }
    Contexts& contexts_;

private:
    bool Filter(InputEntity&) override { return true; }
};

/// Hears when a building appears on the selected cell, or one there becomes the player's. An upgrade is none: its
/// construction still runs.
class NewBuildingSystem : public ReactiveSystem<GameEntity> {
protected:
    explicit NewBuildingSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned))),
          contexts_(contexts) {}

    virtual void ShowNewBuilding(const GameEntity& cell) = 0;

private:
    bool Filter(GameEntity& cell) override { return cell.hasBuilding() && !cell.hasConstruction(); }
    void React(std::span<GameEntity* const> cells) override {
        if (ViewModelContextExt::IsMultiClaimActive(*contexts_.viewModel)) return;
        GameEntity* selected = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (selected && std::ranges::find(cells, selected) != cells.end()) ShowNewBuilding(*selected);
    }
    Contexts& contexts_;
};

}  // namespace

class OpenClaimLandMenuOnGridSelectionSystem : public SelectionSystem {
public:
    explicit OpenClaimLandMenuOnGridSelectionSystem(Contexts& contexts) : SelectionSystem(contexts) {}

private:
    void React(std::span<InputEntity* const>) override {
        UiController* ui = UiController::Instance();
        if (!ui || IsEditingMap()) return;
        GameEntity* cell = Selected();
        if (IsVillageInSight(cell)) return;
        if (cell && (cell->hasClaimLandEffect() || !cell->isPlayerOwned() ||
                     GridEntityExt::GetBuildingType(cell) == BuildingType::Collectible)) {
            ui->ShowReallyClaimLandView(*cell);
        } else if (ui->CurrentView() && ui->CurrentView() == ui->ReallyClaimLandView.Get()) {
            ui->ReallyClaimLandView->Hide();
        }
    }
};
SYSTEM(OpenClaimLandMenuOnGridSelectionSystem)

class OpenBuildMenuOnGridSelectionSystem : public SelectionSystem {
public:
    explicit OpenBuildMenuOnGridSelectionSystem(Contexts& contexts) : SelectionSystem(contexts, GroupEvent::Added) {}

private:
    void React(std::span<InputEntity* const>) override {
        const GameEntity* cell = IsEditingMap() ? nullptr : Selected();
        if (cell && cell->isPlayerOwned() && GridEntityExt::GetBuildingType(cell) == BuildingType::Settlement)
            UiController::Instance()->ShowEmptyLandView();
    }
};
SYSTEM(OpenBuildMenuOnGridSelectionSystem)

class CloseBuildMenuOnGridDeselectionSystem : public SelectionSystem {
public:
    explicit CloseBuildMenuOnGridDeselectionSystem(Contexts& contexts)
        : SelectionSystem(contexts, GroupEvent::Removed) {}

private:
    void React(std::span<InputEntity* const>) override {
        if (!Selected()) UiController::Instance()->HideGlobalBuildMenuIfActive();
    }
};
SYSTEM(CloseBuildMenuOnGridDeselectionSystem)

class OpenBuildMenuIfSettlementAppearedOnSelectedCellSystem : public NewBuildingSystem {
public:
    explicit OpenBuildMenuIfSettlementAppearedOnSelectedCellSystem(Contexts& contexts) : NewBuildingSystem(contexts) {}

private:
    void ShowNewBuilding(const GameEntity& cell) override {
        if (cell.building().Data == BuildingType::Settlement) UiController::Instance()->ShowEmptyLandView();
    }
};
SYSTEM(OpenBuildMenuIfSettlementAppearedOnSelectedCellSystem)

/// Not while a place is being chosen for a building.
class OpenUpgradeMenuOnGridSelectionSystem : public SelectionSystem {
public:
    explicit OpenUpgradeMenuOnGridSelectionSystem(Contexts& contexts) : SelectionSystem(contexts, GroupEvent::Added) {}

private:
    void React(std::span<InputEntity* const>) override {
        const GameEntity* cell = IsEditingMap() || IsPlacing() ? nullptr : Selected();
        if (!cell || !cell->hasBuilding() || !cell->isPlayerOwned()) return;
        const BuildingType type = cell->building().Data;
        const bool hasPanel = type != BuildingType::Settlement && type != BuildingType::Collectible &&
                              !GameRules::IsNeutralVillageCenter(cell) && GameRules::IsUpgradableBuilding(type);
        if (hasPanel) UiController::Instance()->ShowUpgradeView(0);
    }
    bool IsPlacing() { return ViewModelContextExt::GetBuildingToPlace(*contexts_.viewModel) != BuildingType::Count; }
};
SYSTEM(OpenUpgradeMenuOnGridSelectionSystem)

class OpenUpgradeMenuIfConstructionFinishedOnSelectedCellSystem : public NewBuildingSystem {
public:
    explicit OpenUpgradeMenuIfConstructionFinishedOnSelectedCellSystem(Contexts& contexts)
        : NewBuildingSystem(contexts) {}

private:
    void ShowNewBuilding(const GameEntity& cell) override {
        constexpr float kTimeToLook = 0.5f;
        const bool isNew = cell.hasLevel() && cell.level().Data == 1;
        if (isNew && cell.building().Data != BuildingType::Settlement)
            UiController::Instance()->ShowUpgradeView(kTimeToLook);
    }
};
SYSTEM(OpenUpgradeMenuIfConstructionFinishedOnSelectedCellSystem)

class CloseUpgradeAndEmptyLandMenuOnGridDeselectionSystem : public SelectionSystem {
public:
    explicit CloseUpgradeAndEmptyLandMenuOnGridDeselectionSystem(Contexts& contexts)
        : SelectionSystem(contexts, GroupEvent::Removed) {}

private:
    void React(std::span<InputEntity* const>) override {
        if (Selected()) return;
        UiController* ui = UiController::Instance();
        ui->StopDelayedView();  // the panel of a new building would show nothing
        ui->HideUpgradeViewIfActive();
        ui->HideEmptyLandViewIfActive();
        ui->HideNeutralVillageQuestViewIfActive();
    }
};
SYSTEM(CloseUpgradeAndEmptyLandMenuOnGridDeselectionSystem)

class NeutralVillageQuestOpenViewOnGridSelectionSystem : public SelectionSystem {
public:
    explicit NeutralVillageQuestOpenViewOnGridSelectionSystem(Contexts& contexts) : SelectionSystem(contexts) {}

private:
    void React(std::span<InputEntity* const>) override {
        if (!IsEditingMap() && IsVillageInSight(Selected())) UiController::Instance()->ShowNeutralVillageQuestView();
    }
};
SYSTEM(NeutralVillageQuestOpenViewOnGridSelectionSystem)

}  // namespace game
