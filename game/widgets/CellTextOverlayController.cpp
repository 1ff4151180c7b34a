#include "game/widgets/CellTextOverlayController.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"
#include "game/widgets/RectExt.h"

namespace game {

void CellTextOverlayController::OnCreated() {
    SceneSingleton::OnCreated();
    pool_.emplace(template_->Object(), Object());
}

engine::Vector3 CellTextOverlayController::GetPos(engine::Vector3 worldPosition) const {
    const engine::Canvas* canvas = Transform().FindCanvas();
    return canvas ? RectExt::FromWorld(canvas->Transform(), worldPosition) : engine::Vector3{};
}

void CellTextOverlayController::ShowMessage(const engine::SceneObject& anchor, engine::Color color,
                                            std::string_view text) {
    engine::SceneObject* object = pool_->Get();
    auto* label = object->Get<engine::Label>();
    label->SetText(text);
    label->SetColor(color);
    const engine::Vector3 place = GetPos(anchor.Position());
    label->Transform().SetAnchoredPosition({place.x, place.y});
    object->SetActive(true);
}

void RenderObjName::OnStarted() {
    if (auto* overlay = engine::Scenes::FindFirst<CellTextOverlayController>())
        overlay->ShowMessage(Object(), engine::Color::Hex(0x808080), Object().Name());
}

const engine::Registered<CellTextOverlayController> kCellTextOverlay{"CellTextOverlayController"};
const engine::Registered<RenderObjName> kRenderObjName{"RenderObjName"};

}  // namespace game
