#include "game/map/TouchHandler.h"

#include "engine/input/Gestures.h"
#include "engine/render/Camera.h"
#include "engine/render/Collider.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/MyGridMap.h"

namespace game {

using engine::TapGesture;

void TouchHandler::OnCreated() { Object().Add<TapGesture>(engine::Gesture::Surface::Map); }

void TouchHandler::OnEnabled() { taps_ = Object().Get<TapGesture>()->tapped.Subscribe(&TouchHandler::Touch); }

void TouchHandler::Touch(engine::Vector2 pixel) {
    constexpr float kReach = 50;
    const engine::Camera* camera = engine::Camera::Main();
    const engine::Collider* hit = camera ? engine::Collider::Hit(camera->ScreenRay(pixel), kReach, "Cell") : nullptr;
    Contexts& contexts = Contexts::sharedInstance();
    if (!hit || !contexts.render->hasTerrainMap()) return;
    const HexCoord cell = contexts.render->terrainMap().Map->WorldToGridToDiscrete(hit->Object().Position());
    contexts.input->CreateEntity()->AddGridTouchInput(cell);
}

const engine::Registered<TouchHandler> kTouchHandler{"TouchHandler"};

}  // namespace game
