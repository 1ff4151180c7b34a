#include "game/ui/CellTextOverlayController.h"

#include "engine/ui/Registered.h"
#include "game/ui/RectExt.h"

namespace game {

void CellTextOverlayController::OnCreated() {
    SceneSingleton::OnCreated();
    pool_.emplace(template_->Object(), Object());
}

void CellTextOverlayController::ShowMessage(const engine::SceneObject& anchor, engine::Color color,
                                            std::string_view text) {
    engine::SceneObject* object = pool_->Get();
    auto* label = object->Get<engine::Label>();
    label->SetText(text);
    label->SetColor(color);
    RectExt::MoveToWorldpos(label->Transform(), anchor.Position());
    object->SetActive(true);
}

void RenderObjName::OnStarted() {
    if (auto* overlay = engine::Scenes::FindFirst<CellTextOverlayController>())
        overlay->ShowMessage(Object(), engine::Color::Hex(0x808080), Object().Name());
}

const engine::Registered<CellTextOverlayController> kCellTextOverlay{"CellTextOverlayController"};
const engine::Registered<RenderObjName> kRenderObjName{"RenderObjName"};

}  // namespace game
