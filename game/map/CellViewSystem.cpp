#include "game/map/CellViewSystem.h"

#include "game/entities/GridEntityExt.h"
#include "game/entities/RenderContext.h"
#include "game/lib/GridExt.h"

namespace game {

HexCell3D* FindView(Contexts& contexts, HexCoord place) {
    if (!contexts.render->hasTerrainRenderGrid()) return nullptr;
    return GridExt::SafeGet(contexts.render->terrainRenderGrid().Grid, place).Get();
}

bool CellViewSystem::Filter(GameEntity& cell) { return cell.isEnabled() && cell.hasPosition(); }

void CellViewSystem::React(std::span<GameEntity* const> cells) {
    for (const GameEntity* cell : cells) {
        if (HexCell3D* view = FindView(contexts_, GridEntityExt::GetCellPosition(*cell))) Show(*cell, *view);
    }
}

}  // namespace game
