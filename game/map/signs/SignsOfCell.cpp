#include "game/map/signs/SignsOfCell.h"

#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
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

const GameEntity* CellOfSignAt(engine::Vector2 pixel, const engine::Camera& camera, ViewModelContext& models) {
    const GameEntity* cell = nullptr;
    std::pair<int, float> foremost;  // drawn last: by order, then by nearness
    auto* seen = models.GetGroup(ViewModelMatcher::AllOf(ViewModelMatcher::Visible, ViewModelMatcher::GameEntityLink));
    for (const ViewModelEntity* model : seen->GetEntities()) {
        for (MapSign* sign : std::initializer_list<MapSign*>{PriceOf(*model), BadgeOf(*model), GaugeOf(*model)}) {
            if (!sign || !sign->IsAt(pixel, camera)) continue;
            const std::pair rank(sign->SortingOrder(), -camera.WorldToScreen(sign->Object().Position()).z);
            if (cell && rank < foremost) continue;
            foremost = rank;
            cell = model->gameEntityLink().Entity.Get();
        }
    }
    return cell;
}

}  // namespace game
