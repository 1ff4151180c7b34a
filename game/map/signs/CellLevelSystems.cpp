// The badges with the levels of the player's buildings.
#include "engine/tween/Tween.h"
#include "engine/ui/Template.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/map/signs/SignsOfCell.h"
#include "game/rules/frame/System.h"

namespace game {

/// All land of the player's has a badge but trading posts, which have no levels.
class RenderCellLevelSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem, public ITearDownSystem {
public:
    explicit RenderCellLevelSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::Level, GameMatcher::Building, GameMatcher::PlayerOwned),
              GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        root_ = engine::SceneObject::Create("CellLevelRoot");
        academyRoot_ = engine::SceneObject::Create("CellLevelRootAcademy");
        gone_ = contexts_.viewModel->GetGroup(ViewModelMatcher::CellLevelViewLink)
                    ->Listen(GroupEvent::Removed, [](ViewModelEntity&, int, void* component) {
                        if (CellLevelView* badge = static_cast<CellLevelViewLink*>(component)->View.Get())
                            badge->Object().Destroy();
                    });
        changed_ = villages_.OnChanged.Subscribe([this](GameEntity& cell, const CellState*) {
            if (cell.hasLevel()) MarkDirty(cell);
        });
        villages_.UpdateGroupObservation(contexts_.game->GetGroup(
            GameMatcher::AllOf(GameMatcher::Level, GameMatcher::CellState, GameMatcher::PlayerOwned)));
    }
    void TearDown() override {
        villages_.UpdateGroupObservation(nullptr);
        changed_ = {};
        gone_ = {};
        for (auto& root : {root_, academyRoot_})
            if (root) root->Destroy();
    }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        if (!root_ || !contexts_.render->hasTerrainMap()) return;
        for (GameEntity* cell : cells) {
            const bool hasBadge = cell->isPlayerOwned() && cell->hasBuilding() && !GridEntityExt::IsTradingPost(*cell);
            if (hasBadge) {
                Show(*cell);
            } else if (ViewModelEntity* model = ViewModelTools::GetViewModel(*contexts_.viewModel, *cell);
                       model && model->hasCellLevelViewLink()) {
                model->RemoveCellLevelViewLink();
            }
        }
    }

    void Show(GameEntity& cell) {
        const BuildingType building = cell.building().Data;
        engine::SceneObject* root = building == BuildingType::Academy ? academyRoot_.Get() : root_.Get();
        ViewModelEntity& model = ViewModelTools::EnsureViewModel(*contexts_.viewModel, cell);
        const bool isNew = !model.hasCellLevelViewLink();
        if (isNew) model.ReplaceCellLevelViewLink(CreateBadge(cell, model, root));
        CellLevelView* badge = model.cellLevelViewLink().View.Get();
        if (!badge) return;
        if (badge->Object().Parent() != root)
            badge->Object().SetParent(root, engine::SceneObject::Keep::LocalPlacement);
        badge->SetKind(building == BuildingType::Settlement ? CellLevelView::Kind::EmptyLand
                       : building == BuildingType::Castle   ? CellLevelView::Kind::Castle
                                                            : CellLevelView::Kind::Building);
        badge->SetAffectedByVillage(CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage));

        const std::string level = cell.hasLevel() ? std::to_string(cell.level().Data) : "";
        if (!badge->SetLevel(level) || isNew) return;
        engine::Tween::Kill(&badge->Object(), engine::Tween::Leave::AtItsEnd);
        const engine::Vector3 scale = badge->Object().LocalScale();
        engine::Tween::PunchScale(&badge->Object(), {0.5f * scale.x, 0.5f * scale.y, 0}, 0.7f);
    }

    CellLevelView* CreateBadge(const GameEntity& cell, const ViewModelEntity& model, engine::SceneObject* root) {
        auto* badge = engine::Template::Instantiate<CellLevelView>("CellLevelPrefab", root);
        badge->Object().SetPosition(MapSign::PlaceAt(GridEntityExt::GetCellPosition(cell), contexts_));
        badge->SetInfo(model.hasActionableCellInfo() ? &model.actionableCellInfo() : nullptr);
        badge->Object().SetActive(model.isVisible());
        return badge;
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_, academyRoot_;
    CellStateChangeGroupObserver villages_{CellStates::AffectedByVillage};
    engine::Subscription gone_, changed_;
};
SYSTEM(RenderCellLevelSystem)

class RenderCellLevelPercentToNextUpgradeSystem : public ReactiveSystem<ViewModelEntity> {
public:
    explicit RenderCellLevelPercentToNextUpgradeSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.viewModel->CreateCollector(ViewModelMatcher::ActionableCellInfo, GroupEvent::AddedOrRemoved)) {}

private:
    bool Filter(ViewModelEntity& model) override { return model.isEnabled() && model.hasCellLevelViewLink(); }
    void React(std::span<ViewModelEntity* const> models) override {
        for (const ViewModelEntity* model : models) {
            if (CellLevelView* badge = model->cellLevelViewLink().View.Get())
                badge->SetInfo(model->hasActionableCellInfo() ? &model->actionableCellInfo() : nullptr);
        }
    }
};
SYSTEM(RenderCellLevelPercentToNextUpgradeSystem)

/// Only badges of cells on screen are there.
class CellLevelViewVisibilitySystem : public ReactiveSystem<ViewModelEntity> {
public:
    explicit CellLevelViewVisibilitySystem(Contexts& contexts)
        : ReactiveSystem(contexts.viewModel->CreateCollector(
              ViewModelMatcher::AllOf(ViewModelMatcher::CellLevelViewLink, ViewModelMatcher::Visible),
              GroupEvent::AddedOrRemoved)) {}

private:
    bool Filter(ViewModelEntity& model) override { return model.isEnabled() && model.hasCellLevelViewLink(); }
    void React(std::span<ViewModelEntity* const> models) override {
        for (const ViewModelEntity* model : models) {
            if (CellLevelView* badge = model->cellLevelViewLink().View.Get())
                badge->Object().SetActive(model->isVisible());
        }
    }
};
SYSTEM(CellLevelViewVisibilitySystem)

/// A bolt beside the level tells of an edict that could be started, or that runs.
class RenderWorldCanvasCellBoostStatusInCellLevelSystem : public IInitializeSystem,
                                                          public IExecuteSystem,
                                                          public ITearDownSystem {
public:
    explicit RenderWorldCanvasCellBoostStatusInCellLevelSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        const auto boosts = GameMatcher::AllOf(GameMatcher::GridPosition, GameMatcher::BoostId, GameMatcher::FsmData);
        listening_[0] = contexts_.game->GetGroup(boosts)->Listen(
            GroupEvent::AddedOrRemoved, [this](GameEntity& boost, int index, void* component) {
                // A boost that goes may have lost its place already.
                if (index == GameComponentsLookup::GridPosition) {
                    changed_.push_back(static_cast<const GridPosition*>(component)->Data);
                } else if (boost.hasGridPosition()) {
                    changed_.push_back(boost.gridPosition().Data);
                }
            });
        listening_[1] = contexts_.viewModel->GetGroup(ViewModelMatcher::CellLevelViewLink)
                            ->Listen(GroupEvent::Added, [this](ViewModelEntity& model, int, void*) {
                                if (const GameEntity* cell =
                                        model.hasGameEntityLink() ? model.gameEntityLink().Entity.Get() : nullptr)
                                    changed_.push_back(GridEntityExt::GetCellPosition(*cell));
                            });
    }
    void TearDown() override {
        listening_ = {};
        changed_.clear();
    }
    void Execute() override {
        for (const HexCoord place : changed_) Update(place);
        changed_.clear();
    }

private:
    using Boost = CellLevelView::Boost;

    void Update(HexCoord place) {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
        ViewModelEntity* model = cell ? ViewModelTools::GetViewModel(*contexts_.viewModel, *cell) : nullptr;
        CellLevelView* badge = model ? BadgeOf(*model) : nullptr;
        if (!badge) return;
        Boost status = Boost::None;
        for (const GameEntity* boost : contexts_.game->GetEntitiesWithGridPosition(place)) {
            if (!boost->hasBoostId() || !boost->hasFsmData()) continue;
            const FsmData_FsmState state = boost->fsmData().State;
            if (state == FsmData_FsmState::Active) status = Boost::Running;
            if (state == FsmData_FsmState::Ready && status == Boost::None) status = Boost::Ready;
        }
        badge->SetBoost(status);
    }

    Contexts& contexts_;
    std::vector<HexCoord> changed_;
    std::array<engine::Subscription, 2> listening_;
};
SYSTEM(RenderWorldCanvasCellBoostStatusInCellLevelSystem)

}  // namespace game
