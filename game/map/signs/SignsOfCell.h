#pragma once
#include <optional>

#include "game/map/signs/CellLevelView.h"
#include "game/map/signs/CellStateView.h"
#include "game/map/signs/ClaimButtonView.h"

namespace game {

class ViewModelContext;
class ViewModelEntity;

// The signs of a cell; none where it has none.
ClaimButtonView* PriceOf(const ViewModelEntity& model);
CellLevelView* BadgeOf(const ViewModelEntity& model);
CellStateView* GaugeOf(const ViewModelEntity& model);

/// The cell whose sign is seen at the pixel. Far from the camera, signs hang over other cells.
std::optional<HexCoord> CellOfSignAt(engine::Vector2 pixel, const engine::Camera& camera, ViewModelContext& models);

}  // namespace game
