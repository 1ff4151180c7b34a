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
#include "game/map/GridInputProcessor.h"

namespace game {

using engine::TapGesture;

void TouchHandler::OnCreated() { Object().Add<TapGesture>(engine::Gesture::Surface::Map); }

void TouchHandler::OnEnabled() { taps_ = Object().Get<TapGesture>()->tapped.Subscribe(&TouchHandler::Touch); }

void TouchHandler::Touch(engine::Vector2 pixel) {
    constexpr float kReach = 50;
    const engine::Camera* camera = engine::Camera::Main();
    Contexts& contexts = Contexts::sharedInstance();
    if (!camera || !contexts.render->hasTerrainMap()) return;
    const engine::Ray ray = camera->ScreenRay(pixel);
    const MyGridMap& map = *contexts.render->terrainMap().Map;
    const float distance = ray.direction.y == 0 ? 0 : -ray.origin.y / ray.direction.y;
    const HexCoord ground = map.WorldToGridToDiscrete(ray.At(distance));
    // What somebody points at can be tapped through the buildings that stand before it.
    if (GridInputProcessor::IsOnWhiteList(*contexts.input, ground)) {
        contexts.input->CreateEntity()->AddGridTouchInput(ground);
    } else if (const engine::Collider* hit = engine::Collider::Hit(ray, kReach, "Cell")) {
        contexts.input->CreateEntity()->AddGridTouchInput(map.WorldToGridToDiscrete(hit->Object().Position()));
    }
}

const engine::Registered<TouchHandler> kTouchHandler{"TouchHandler"};

}  // namespace game
