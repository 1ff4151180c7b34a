#include <algorithm>

#include "game/content/Advancement.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/FloodfillState.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

/// Finds the tiles that matter for what the player looks at: those that a building reaches, ring by ring, those that
/// would be lost, or those that can be claimed. Works only after a change.
class UpdateCollectorRangeSystem : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit UpdateCollectorRangeSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        const auto mark = [this](auto&&...) { isDirty_ = true; };
        ViewModelContext& models = *contexts_.viewModel;
        listening_ = {
            models.GetGroup(ViewModelMatcher::GameUiMode)->Listen(GroupEvent::AddedOrRemoved, mark),
            models.GetGroup(ViewModelMatcher::SelectedBuildTypeForConstruction)->Listen(GroupEvent::AddedOrRemoved, mark),
            contexts_.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, mark),
            contexts_.game->GetGroup(GameMatcher::TerrainEntityGrid)->Listen(GroupEvent::Added, mark),
            models.GetGroup(ViewModelMatcher::ActionableCellInfo)->Listen(GroupEvent::AddedOrRemoved, [this](auto&&...) {
                isDirty_ |= ViewModelContextExt::IsMultiClaimActive(*contexts_.viewModel);
            })};
    }
    void TearDown() override {
        listening_ = {};
        work_ = Work::None;
        tiles_.clear();
        blinking_.clear();
    }

    void Execute() override {
        if (std::exchange(isDirty_, false)) return Begin();
        const float left = next_ - Now();
        if (work_ == Work::None || (left > 0 && left < 1)) return;  // more is left where the clock has begun anew
        if (work_ == Work::Grow) {
            Grow();
        } else {
            Blink();
        }
    }

private:
    using Mode = GameUiMode_Mode;
    enum class Work { None, Grow, Blink };

    float Now() const { return GameContextExt::GetGameTime(*contexts_.game); }

    void Begin() {
        work_ = Work::None;
        tiles_.clear();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (!cell) return Forget();
        const Mode mode = ViewModelContextExt::GetUiMode(*contexts_.viewModel);
        tiles_.push_back(GridEntityExt::GetCellPosition(*cell));
        if (ViewModelContextExt::IsMultiClaimActive(*contexts_.viewModel)) return ShowClaimable();

        type_ = mode == Mode::BuildLocationHighlight ? ViewModelContextExt::GetBuildingToPlace(*contexts_.viewModel)
                                                     : GridEntityExt::GetBuildingType(cell);
        if (mode == Mode::VillageTileSwap || mode == Mode::TradeRouteSelect) return ShowAllowed();
        if (mode == Mode::Destroy) return BeginToBlink(*cell);
        reach_ = Reach(*cell);
        const bool isPlacing = mode == Mode::BuildLocationHighlight && type_ != BuildingType::Count;
        // A village's own workshops and stores reach nothing, but are lit themselves. Those in the fog stay unknown.
        const bool servesTiles =
            cell->hasLevel() && !cell->isHidden() && BalanceTools::BuildingCollectionDistance(type_) > 0;
        if (!isPlacing && !servesTiles) return Forget();
        Tell();
        if (reach_ > 0) BeginToGrow(*cell);
    }

    void Forget() {
        if (contexts_.viewModel->hasPossibleBuildLocationInfo()) contexts_.viewModel->RemovePossibleBuildLocationInfo();
    }
    void Tell() {
        ViewModelContext& models = *contexts_.viewModel;
        if (!models.hasPossibleBuildLocationInfo()) {
            models.SetPossibleBuildLocationInfo(type_, tiles_, {}, {});
            return;
        }
        PossibleBuildLocationInfo& info = models.possibleBuildLocationInfo();
        info.Type = type_;
        info.PossibleTiles.assign(tiles_.begin(), tiles_.end());
        models.ReplacePossibleBuildLocationInfo(info);
    }
    void Add(HexCoord place) {
        tiles_.push_back(place);
        if (HexCell3D* view = FindView(contexts_, place)) view->Bounce();
    }

    void ShowClaimable() {
        type_ = BuildingType::Count;
        for (const ViewModelEntity* model :
             contexts_.viewModel->GetGroup(ViewModelMatcher::ActionableCellInfo)->GetEntities()) {
            if (model->actionableCellInfo().CanSettle) tiles_.push_back(model->actionableCellInfo().CellPos);
        }
        Tell();
    }
    void ShowAllowed() {
        for (const InputEntity* entry : contexts_.input->GetGroup(InputMatcher::GridInputWhiteList)->GetEntities()) {
            if (entry->gridInputWhiteList().Allowed != HexCoord::Invalid) Add(entry->gridInputWhiteList().Allowed);
        }
        Tell();
    }

    // What a building reaches

    int Reach(const GameEntity& cell) const {
        if (type_ == BuildingType::Count) return 0;
        if (type_ == BuildingType::VillageCenter) return 2;
        if (!cell.isPlayerOwned()) return 0;
        if (type_ != BuildingType::Castle) return BalanceTools::BuildingCollectionDistance(type_);
        return BalanceTools::CastleGovernorInfluenceRangeRadius(cell.hasLevel() ? cell.level().Data : 1);
    }
    void BeginToGrow(const GameEntity& cell) {
        isOwnVillage_ = type_ == BuildingType::VillageCenter && cell.isPlayerOwned();
        fill_.Reset();
        fill_.AllowNeutralVillageTiles = type_ == BuildingType::VillageCenter && !cell.isPlayerOwned();
        TerrainTools::SeedFloodFill(*contexts_.game, tiles_.front(), fill_);
        ring_ = 0;
        Continue(Work::Grow, kBetweenRings);
    }
    void Grow() {
        for (size_t i = 0; i < fill_.FloodFillCurrent.size(); ++i) {
            const HexCoord place = fill_.FloodFillCurrent[i];
            const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (isOwnVillage_ && (!cell || cell->isHidden())) continue;
            TerrainTools::FloodFillMarkExpandFrom(i, fill_);
            if (!isOwnVillage_ || VillageTools::IsVillageTile(*cell)) Add(place);
        }
        Tell();
        if (++ring_ >= reach_) {
            work_ = Work::None;
            return;
        }
        TerrainTools::ExpandFloodFillFromMarked(*contexts_.game, fill_);
        TerrainTools::SwapFloodFill(fill_);
        Continue(Work::Grow, kBetweenRings);
    }

    // What would be lost

    void BeginToBlink(const GameEntity& cell) {
        blinking_.clear();
        const bool isBare = type_ == BuildingType::Settlement || GridEntityExt::IsLandConnector(cell);
        if (type_ == BuildingType::VillageCenter) {
            blinking_ = VillageTools::GetVillageTiles(contexts_, cell);
        } else if (isBare && !TerrainTools::CheckConnectivity(*contexts_.game, cell)) {
            for (const HexCoord place : TerrainTools::GetOrphanedTilesOnDestroy(*contexts_.game, cell))
                blinking_.push_back(place);
        }
        if (blinking_.empty()) return Tell();
        tiles_.clear();
        Blink();
    }
    void Blink() {
        if (tiles_.empty()) {
            for (const HexCoord place : blinking_) Add(place);
        } else {
            tiles_.clear();
        }
        Tell();
        constexpr float kHalf = 0.5f;
        Continue(Work::Blink, kHalf);
    }

    void Continue(Work work, float after) {
        work_ = work;
        next_ = Now() + after;
    }

    static constexpr float kBetweenRings = 0.06f;
    Contexts& contexts_;
    std::array<engine::Subscription, 5> listening_;
    FloodfillState fill_;
    std::vector<HexCoord> tiles_, blinking_;
    BuildingType type_ = BuildingType::Count;
    Work work_ = Work::None;
    float next_ = 0;
    int reach_ = 0, ring_ = 0;
    bool isDirty_ = false, isOwnVillage_ = false;
};
SYSTEM(UpdateCollectorRangeSystem)

/// Darkens the land around the tiles that matter.
class RenderPossibleBuildLocationInfoSystem : public ReactiveSystem<ViewModelEntity> {
public:
    explicit RenderPossibleBuildLocationInfoSystem(Contexts& contexts)
        : ReactiveSystem(contexts.viewModel->CreateCollector(ViewModelMatcher::PossibleBuildLocationInfo,
                                                             GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(ViewModelEntity&) override { return true; }

    void React(std::span<ViewModelEntity* const>) override {
        ViewModelContext& models = *contexts_.viewModel;
        const bool isOpenChoice = models.hasSelectedBuildTypeForConstruction() &&
                                  models.selectedBuildTypeForConstruction().Type == BuildingType::Count;
        const bool darkens = models.hasPossibleBuildLocationInfo() && !isOpenChoice;
        for (const GameEntity* cell : contexts_.game->GetGroup(GameMatcher::Terrain)->GetEntities()) {
            HexCell3D* view = FindView(contexts_, GridEntityExt::GetCellPosition(*cell));
            if (!view) continue;
            if (!darkens) {
                view->SetMoreDarkened(false);
                view->SetInvalidBuildTarget(false);
            } else if (cell->isPlayerOwned() || GridEntityExt::IsUnlockable(*cell)) {
                view->SetMoreDarkened(true);
            }
        }
        if (!darkens) return;
        for (const HexCoord place : models.possibleBuildLocationInfo().PossibleTiles)
            if (HexCell3D* view = FindView(contexts_, place)) view->SetMoreDarkened(false);
    }

    Contexts& contexts_;
};
SYSTEM(RenderPossibleBuildLocationInfoSystem)

}  // namespace game
