#include "game/map/TouchHandler.h"

#include "engine/input/Gestures.h"
#include "engine/render/Camera.h"
#include "engine/render/Collider.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Registered.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/MyGridMap.h"
#include "game/map/GridInputProcessor.h"
#include "game/map/signs/SignsOfCell.h"
#include "game/rules/building/GameRules.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

using engine::EventSystem;
using engine::Pointer;
using engine::TapGesture;

/// Where a sign or a building is seen at the pixel.
std::optional<HexCoord> CellAt(engine::Vector2 pixel, const engine::Camera& camera, Contexts& contexts) {
    constexpr float kReach = 50;
    if (const GameEntity* cell = CellOfSignAt(pixel, camera, *contexts.viewModel))
        return GridEntityExt::GetCellPosition(*cell);
    const engine::Collider* hit = engine::Collider::Hit(camera.ScreenRay(pixel), kReach, "Cell");
    if (!hit) return {};
    return contexts.render->terrainMap().Map->WorldToGridToDiscrete(hit->Object().Position());
}

/// A panel that has risen, or a button that has come back. Messages and pop-ups keep what is tapped on them.
bool HasMovedThere(const engine::SceneObject& object) {
    const auto* ui = object.GetInParents<UiController>();
    const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
    return ui && (!view || view->Object().Get<engine::SheetPlace>());
}

}  // namespace

void TouchHandler::OnCreated() { Object().Add<TapGesture>(engine::Gesture::Surface::Map); }

void TouchHandler::OnEnabled() {
    taps_ = Object().Get<TapGesture>()->tapped.Subscribe([this](const Pointer& tap) { Touch(tap); });
    EventSystem::Main().SetMapFilter([this](const Pointer& press, const engine::SceneObject& object) {
        return hadGoods_ && IsAgain(press) && HasMovedThere(object);
    });
}

void TouchHandler::OnDisabled() {
    taps_.End();
    EventSystem::Main().SetMapFilter({});
}

void TouchHandler::Touch(const Pointer& tap) {
    const engine::Camera* camera = engine::Camera::Main();
    Contexts& contexts = Contexts::sharedInstance();
    if (!camera || !contexts.render->hasTerrainMap()) return;
    const HexCoord ground =
        contexts.render->terrainMap().Map->WorldToGridToDiscrete(OnGround(camera->ScreenRay(tap.position)));
    // What somebody points at can be tapped through the buildings that stand before it.
    const bool isAskedFor = GridInputProcessor::IsOnWhiteList(*contexts.input, ground);
    if (isAskedFor || !IsAgain(tap)) {
        pixel_ = tap.position;
        cell_ = isAskedFor ? ground : CellAt(pixel_, *camera, contexts);
        hadGoods_ =
            cell_ && GameRules::IsProductionCollectTapAllowed(GridEntityExt::GetGridEntitySafe(*contexts.game, *cell_));
    }
    time_ = engine::Clock::Main().RealTimeSinceStart();
    if (cell_) contexts.input->CreateEntity()->AddGridTouchInput(*cell_, tap.pressTime);
}

bool TouchHandler::IsAgain(const Pointer& press) const {
    constexpr float kNear = 0.4f;  // on the ground, far less than a cell: the next one may be tapped as quickly
    const engine::Camera* camera = engine::Camera::Main();
    if (!camera || !cell_ || press.pressTime - time_ > GridInputProcessor::kDoubleTapTime) return false;
    return (OnGround(camera->ScreenRay(press.pressedAt)) - OnGround(camera->ScreenRay(pixel_))).Length() < kNear;
}

const engine::Registered<TouchHandler> kTouchHandler{"TouchHandler"};

}  // namespace game
