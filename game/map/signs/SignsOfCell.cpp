#include "game/map/signs/SignsOfCell.h"

#include <tuple>

#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"

namespace game {

ClaimButtonView* PriceOf(const ViewModelEntity& model) {
    return model.hasClaimButtonViewLink() ? model.claimButtonViewLink().View.Get() : nullptr;
}
CellLevelView* BadgeOf(const ViewModelEntity& model) {
    return model.hasCellLevelViewLink() ? model.cellLevelViewLink().View.Get() : nullptr;
}
CellStateView* GaugeOf(const ViewModelEntity& model) {
    return model.hasCellStateViewLink() ? model.cellStateViewLink().View.Get() : nullptr;
}

std::optional<HexCoord> CellOfSignAt(engine::Vector2 pixel, const engine::Camera& camera, ViewModelContext& models) {
    std::optional<HexCoord> place;
    std::tuple<int, float, int64_t> foremost;  // as they are drawn
    const engine::Vector3 eye = camera.Object().Position(),
                          ahead = camera.Object().Rotation() * engine::Vector3{0, 0, 1};
    auto* seen = models.GetGroup(ViewModelMatcher::AllOf(ViewModelMatcher::Visible, ViewModelMatcher::GameEntityLink));
    for (const ViewModelEntity* model : seen->GetEntities()) {
        const GameEntity* cell = model->gameEntityLink().Entity.Get();
        for (MapSign* sign : std::initializer_list<MapSign*>{PriceOf(*model), BadgeOf(*model), GaugeOf(*model)}) {
            if (!cell || !sign || !sign->IsAt(pixel, camera)) continue;
            const std::tuple rank(sign->SortingOrder(), -Dot(sign->Object().Position() - eye, ahead), sign->Number());
            if (place && rank < foremost) continue;
            foremost = rank;
            place = GridEntityExt::GetCellPosition(*cell);
        }
    }
    return place;
}

}  // namespace game
