#include <algorithm>

#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/FloodfillState.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/villages/PickCellView.h"

namespace game {

/// The player picks another tile for the village in place of the selected one. Only tiles that the village could take
/// in can be tapped.
class VillageTileSwapView final : public PickCellView {
public:
    void OnPreShow() override {
        PickCellView::OnPreShow();
        GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        previouslySelectedCell_ = cell;
        center_ = cell ? VillageTools::FindNearestVillageCenter(contexts_, *cell) : nullptr;
        if (!center_) return;
        const std::vector<HexCoord> targets = FindTargets();
        errorMessage_->SetActive(targets.empty());
        Offer(targets, GameUiMode_Mode::VillageTileSwap);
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

    void Pick() override {
        GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (cell && previouslySelectedCell_ && cell->isPlayerOwned() &&
            VillageTools::IsFreelyClaimableVillageTile(contexts_, cell, true)) {
            CellStateTools::RemoveCellStateFlags(*previouslySelectedCell_, CellStates::AffectedByVillage);
            CellStateTools::AddCellStateFlags(*cell, CellStates::AffectedByVillage);
            ContextsExt::NotePlayersAct(contexts_);
        }
    }

    Ref<SceneObject> errorMessage_{this, "error"};

    EntityRef<GameEntity> previouslySelectedCell_, center_;
};
const engine::Registered<VillageTileSwapView, UiViewBehaviour> kVillageTileSwapView{"VillageTileSwapView"};

}  // namespace game
