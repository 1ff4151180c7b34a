// The badges with the levels of the player's buildings.
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/app/System.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/ui/ViewModelTools.h"
#include "game/view/CellLevelView.h"

namespace game {

bool CellLevelView::SetLevel(const std::string& level) {
    if (level == level_) return false;
    level_ = level;
    text_->SetText(level);
    return true;
}

void CellLevelView::SetInfo(const ActionableCellInfo* info) {
    const bool canUpgrade = info && info->CanUpgrade;
    arrow_->SetActive(canUpgrade && !info->CanReachNextTier);
    nextTier_->SetActive(canUpgrade && info->CanReachNextTier);
    village_->SetActive(info &&
                        (info->BelongsToVillage || info->BelongsToRemoteVillage || info->CanClaimForFreeVillage));
}

const engine::Registered<CellLevelView> kCellLevelView{"CellLevelView"};

/// Every building of the player's has a badge but trading posts, which have no levels.
class RenderCellLevelSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem, public ITearDownSystem {
public:
    explicit RenderCellLevelSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::Level, GameMatcher::Building, GameMatcher::PlayerOwned),
              GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        root_ = engine::SceneObject::Create("CellLevelRoot");
        gone_ = contexts_.viewModel->GetGroup(ViewModelMatcher::CellLevelViewLink)
                    ->Listen(GroupEvent::Removed, [](ViewModelEntity&, int, void* component) {
                        if (CellLevelView* badge = static_cast<CellLevelViewLink*>(component)->View.Get())
                            badge->Object().Destroy();
                    });
    }
    void TearDown() override {
        gone_.End();
        if (root_) root_->Destroy();
    }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const> cells) override {
        if (!root_ || !contexts_.render->hasTerrainMap()) return;
        for (GameEntity* cell : cells) {
            const bool hasBadge = cell->isPlayerOwned() && cell->hasBuilding() && cell->hasLevel() &&
                                  cell->building().Data != BuildingType::TradingPost &&
                                  cell->building().Data != BuildingType::Settlement;
            if (hasBadge) {
                Show(*cell);
            } else if (ViewModelEntity* model = ViewModelTools::GetViewModel(*cell);
                       model && model->hasCellLevelViewLink()) {
                model->RemoveCellLevelViewLink();
            }
        }
    }

    void Show(GameEntity& cell) {
        ViewModelEntity& model = ViewModelTools::EnsureViewModel(cell);
        const bool isNew = !model.hasCellLevelViewLink();
        if (isNew) {
            auto* badge = engine::Template::Instantiate<CellLevelView>("CellLevelPrefab", root_.Get());
            badge->Object().SetPosition(GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(cell), contexts_));
            badge->SetInfo(model.hasActionableCellInfo() ? &model.actionableCellInfo() : nullptr);
            badge->Object().SetActive(model.isVisible());
            model.ReplaceCellLevelViewLink(badge);
        }
        CellLevelView* badge = model.cellLevelViewLink().View.Get();
        if (!badge || !badge->SetLevel(std::to_string(cell.level().Data)) || isNew) return;
        engine::Tween::Kill(&badge->Object(), engine::Tween::Leave::AtItsEnd);
        engine::Tween::PunchScale(&badge->Object(), {0.5f, 0.5f, 0}, 0.7f);
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_;
    engine::Subscription gone_;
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

}  // namespace game
