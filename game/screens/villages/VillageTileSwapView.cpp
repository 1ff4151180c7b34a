#include <algorithm>

#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/FloodfillState.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// The player picks another tile for the village in place of the selected one. Only tiles that the village could take
/// in can be tapped.
class VillageTileSwapView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(cancelButton_->Clicked(), [this] { HideByItself(); });
    }

    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        wasHiddenExternally_ = true;
        GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        previouslySelectedCell_ = cell;
        center_ = cell ? VillageTools::FindNearestVillageCenter(contexts_, *cell) : nullptr;
        if (!center_) return;
        const std::vector<HexCoord> targets = FindTargets();
        errorMessage_->SetActive(targets.empty());
        for (const HexCoord target : targets) contexts_.input->CreateEntity()->AddGridInputWhiteList(target);
        if (targets.empty()) contexts_.input->CreateEntity()->AddGridInputWhiteList(HexCoord::Invalid);

        Group<InputEntity>* const selection = contexts_.input->GetGroup(InputMatcher::SelectedGridCell);
        selected_ = selection->OnEntityAdded.Subscribe([this](auto&&...) { Move(); });
        deselected_ = selection->OnEntityRemoved.Subscribe([this](InputEntity& input, int, void*) {
            if (!input.hasSelectedGridCell()) HideByItself();
        });
        contexts_.viewModel->ReplaceGameUiMode(GameUiMode_Mode::VillageTileSwap);
    }

    void OnPostShow() override {
        if (!center_) HideByItself();
    }

    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        selected_.End();
        deselected_.End();
        for (InputEntity* entry : contexts_.input->GetGroup(InputMatcher::GridInputWhiteList)->GetEntities())
            contexts_.input->DestroyEntity(entry);
        const GameEntity* const cell = wasHiddenExternally_ ? nullptr : GridEntityExt::GetSelectedCellEntity(contexts_);
        const BuildingType building = GridEntityExt::GetBuildingType(cell);
        const bool hasPanel = building != BuildingType::Count && building != BuildingType::Settlement;
        contexts_.viewModel->ReplaceGameUiMode(hasPanel ? GameUiMode_Mode::Upgrade : GameUiMode_Mode::Normal);
        // The cell's panels look at it anew.
        if (cell) contexts_.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
    }

private:
    /// None when the village would lose its hold on another tile.
    std::vector<HexCoord> FindTargets() {
        GameContext& game = *contexts_.game;
        const HexCoord previous = GridEntityExt::GetCellPosition(*previouslySelectedCell_);
        std::vector<HexCoord> targets, left = VillageTools::GetVillageTiles(contexts_, *center_);
        FloodfillState& fill = *VillageToolsCacheExt::GetCache(contexts_).FloodfillState;
        fill.Reset();
        fill.IgnorePlayerOwnership = false;
        TerrainTools::SeedFloodFill(game, GridEntityExt::GetCellPosition(*center_), fill);
        constexpr int kRings = 2;
        for (int ring = 1; ring <= kRings; ++ring) {
            for (size_t i = 0; i < fill.FloodFillCurrent.size(); ++i) {
                const HexCoord place = fill.FloodFillCurrent[i];
                const GameEntity& cell = *GridEntityExt::GetGridEntity(game, place);
                if (VillageTools::FindNearestVillageCenter(contexts_, cell) != center_.Get()) continue;
                const bool isTile = VillageTools::IsVillageTile(cell);
                const bool isFixed = place == previous || isTile || GameRules::IsPermanentMapBuilding(cell) ||
                                     GridEntityExt::GetRemoteVillageBoostSourcePosition(cell) != HexCoord::Invalid;
                if (!isFixed) {
                    targets.push_back(place);
                    continue;
                }
                std::erase(left, place);
                if (place != previous && isTile) TerrainTools::FloodFillMarkExpandFrom(i, fill);
            }
            TerrainTools::ExpandFloodFillFromMarked(game, fill);
            TerrainTools::SwapFloodFill(fill);
        }
        if (!left.empty() && std::ranges::find(left, previous) == left.end()) return {};
        return targets;
    }

    void Move() {
        GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (cell && previouslySelectedCell_ && cell->isPlayerOwned() &&
            VillageTools::IsFreelyClaimableVillageTile(contexts_, cell, true)) {
            CellStateTools::RemoveCellStateFlags(*previouslySelectedCell_, CellStates::AffectedByVillage);
            CellStateTools::AddCellStateFlags(*cell, CellStates::AffectedByVillage);
        }
        HideByItself();
    }

    void HideByItself() {
        wasHiddenExternally_ = false;
        Hide();
    }

    Ref<SceneObject> errorMessage_{this, "error"};
    Ref<Button> cancelButton_{this, "cancel"};

    Contexts& contexts_ = Contexts::sharedInstance();
    EntityRef<GameEntity> previouslySelectedCell_, center_;
    bool wasHiddenExternally_ = true;
    engine::Subscription selected_, deselected_;
};
const engine::Registered<VillageTileSwapView, UiViewBehaviour> kVillageTileSwapView{"VillageTileSwapView"};

}  // namespace game
