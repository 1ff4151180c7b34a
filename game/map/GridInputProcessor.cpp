#include "game/map/GridInputProcessor.h"

#include <algorithm>

#include "engine/audio/Audio.h"
#include "engine/time/Clock.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/ClaimCommand.h"

namespace game {
namespace {

using Mode = GameUiMode_Mode;

constexpr double kSecondTapTime = 1;  // seconds

bool LetsTapsThrough(Mode mode) {
    static constexpr Mode kOpen[] = {Mode::Normal,          Mode::Upgrade, Mode::BuildLocationHighlight,
                                     Mode::ResetGame,       Mode::Destroy, Mode::VillageTileSwap,
                                     Mode::TradeRouteSelect};
    return HasAll(mode, Mode::Claim) || std::ranges::find(kOpen, mode) != std::end(kOpen);
}

}  // namespace

GridInputProcessor::GridInputProcessor(Contexts& contexts)
    : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::GridTouchInput)),
      contexts_(contexts),
      touches_(contexts.input->GetGroup(InputMatcher::GridTouchInput)),
      inputWhitelist_(contexts.input->GetGroup(InputMatcher::GridInputWhiteList)) {}

bool GridInputProcessor::Filter(InputEntity& touch) {
    return touch.hasGridTouchInput() && contexts_.game->hasTerrainData();
}

void GridInputProcessor::React(std::span<InputEntity* const> touches) {
    for (const InputEntity* touch : touches) Tap(touch->gridTouchInput());
}

void GridInputProcessor::Tap(const GridTouchInput& touch) {
    const HexCoord pos = touch.Gridpoint;
    if (!contexts_.game->terrainData().Data.Contains(pos) || !IsAllowedByWhiteList(pos)) return;
    const Mode mode = ViewModelContextExt::GetUiMode(*contexts_.viewModel);
    if (!LetsTapsThrough(mode)) return;
    if (HasAll(mode, Mode::MultiClaim)) return ClaimAt(pos);

    const double since = pos == posOfLastTap_ ? touch.PressTime - timeOfLastTap_ : kSecondTapTime;
    const bool hasCollected = since < kSecondTapTime && Collect(pos);
    hasCollected_ = since <= kDoubleTapTime && (hasCollected || hasCollected_);
    if (!hasCollected_) Select(pos);
    timeOfLastTap_ = engine::Clock::Main().RealTimeSinceStart();
    posOfLastTap_ = pos;
    engine::Audio::Play("button_click");
}

bool GridInputProcessor::IsAllowedByWhiteList(HexCoord pos) const {
    if (inputWhitelist_->count() == 0) return true;
    InputContext& input = *contexts_.input;
    // The tutorial needs its cell to stay selected.
    if (input.hasSelectedGridCell() && input.selectedGridCell().CellPos == pos) return false;
    return IsOnWhiteList(input, pos);
}

bool GridInputProcessor::IsOnWhiteList(InputContext& input, HexCoord pos) {
    return std::ranges::any_of(input.GetGroup(InputMatcher::GridInputWhiteList)->GetEntities(),
                               [&](const InputEntity* entry) { return entry->gridInputWhiteList().Allowed == pos; });
}

void GridInputProcessor::ClaimAt(HexCoord pos) {
    const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, pos);
    const ViewModelEntity* viewModel = cell ? ViewModelTools::GetViewModel(*contexts_.viewModel, *cell) : nullptr;
    if (!viewModel || !viewModel->hasActionableCellInfo() || !viewModel->actionableCellInfo().CanSettle) return;
    const BuildingType building = GridEntityExt::GetBuildingType(cell);
    if (building != BuildingType::VillageCenter && building != BuildingType::UnlockShrine)
        CreateClaimCommand(contexts_, cell);
}

bool GridInputProcessor::Collect(HexCoord pos) {
    if (!GameRules::IsProductionCollectTapAllowed(GridEntityExt::GetGridEntitySafe(*contexts_.game, pos))) return false;
    contexts_.input->CreateEntity()->AddCollectInputCommand(pos);
    return true;
}

void GridInputProcessor::Select(HexCoord pos) {
    InputContext& input = *contexts_.input;
    const bool isSelected = input.hasSelectedGridCell() && input.selectedGridCell().CellPos == pos;
    const bool isPlacing = ViewModelContextExt::GetBuildingToPlace(*contexts_.viewModel) != BuildingType::Count;
    if (isSelected && !isPlacing) {
        input.RemoveSelectedGridCell();
    } else {
        input.ReplaceSelectedGridCell(pos);
    }
}

void GridInputProcessor::Cleanup() {
    constexpr int kKept = 10;
    if (touches_->count() < kKept) return;
    for (InputEntity* touch : touches_->GetEntities()) contexts_.input->DestroyEntity(touch);
}

SYSTEM(GridInputProcessor)

}  // namespace game
