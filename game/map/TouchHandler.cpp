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

bool IsAnyAskedFor(InputContext& input) { return input.GetGroup(InputMatcher::GridInputWhiteList)->count() > 0; }

std::optional<HexCoord> CellAt(engine::Vector2 pixel, const engine::Camera& camera, Contexts& contexts) {
    constexpr float kReach = 50;
    const engine::Ray ray = camera.ScreenRay(pixel);
    const MyGridMap& map = *contexts.render->terrainMap().Map;
    const HexCoord ground = map.WorldToGridToDiscrete(OnGround(ray));
    const std::optional<HexCoord> sign = CellOfSignAt(pixel, camera, *contexts.viewModel);
    const auto isAskedFor = [&](HexCoord cell) { return GridInputProcessor::IsOnWhiteList(*contexts.input, cell); };
    if (sign && (!IsAnyAskedFor(*contexts.input) || isAskedFor(*sign))) return sign;
    // What somebody points at can be tapped through the buildings that stand before it.
    if (isAskedFor(ground)) return ground;
    const engine::Collider* hit = engine::Collider::Hit(ray, kReach, "Cell");
    return hit ? std::optional(map.WorldToGridToDiscrete(hit->Object().Position())) : std::nullopt;
}

/// Whether the object has come to where the map was tapped: a panel has risen, or a button has come back. Messages and
/// pop-ups keep what is tapped on them.
bool HasCome(const engine::SceneObject& object, engine::Vector2 tapped) {
    const auto* ui = object.GetInParents<UiController>();
    const UiViewBehaviour* view = ui ? ui->CurrentView() : nullptr;
    return ui && (!view || view->Object().Get<engine::SheetPlace>()) && EventSystem::IsOverInterface(tapped);
}

}  // namespace

void TouchHandler::OnCreated() { Object().Add<TapGesture>(engine::Gesture::Surface::Map); }

void TouchHandler::OnEnabled() {
    taps_ = Object().Get<TapGesture>()->tapped.Subscribe([this](const Pointer& tap) { Touch(tap); });
    EventSystem::Main().SetMapFilter([this](const Pointer& press, const engine::SceneObject& object) {
        return hadGoods_ && IsAgain(press) && HasCome(object, pixel_);
    });
}

void TouchHandler::OnDisabled() {
    taps_.End();
    EventSystem::Main().SetMapFilter({});
}

void TouchHandler::Touch(const Pointer& tap) {
    const engine::Camera* camera = engine::Camera::Main();
    Contexts& contexts = Contexts::sharedInstance();
    if (!camera || !contexts.render->hasTerrainMap() || EventSystem::Main().HasIgnored(tap)) return;
    if (!IsAgain(tap)) {
        pixel_ = tap.position;
        cell_ = CellAt(pixel_, *camera, contexts);
        hadGoods_ =
            cell_ && GameRules::IsProductionCollectTapAllowed(GridEntityExt::GetGridEntitySafe(*contexts.game, *cell_));
    }
    time_ = engine::Clock::Main().RealTimeSinceStart();
    if (cell_) contexts.input->CreateEntity()->AddGridTouchInput(*cell_, tap.pressTime);
}

bool TouchHandler::IsAgain(const Pointer& press) const {
    constexpr float kNear = 0.4f;  // on the ground, far less than a cell: the next one may be tapped as quickly
    const engine::Camera* camera = engine::Camera::Main();
    const bool isQuick = press.pressTime - time_ <= GridInputProcessor::kDoubleTapTime;
    if (!camera || !cell_ || !isQuick || IsAnyAskedFor(*Contexts::sharedInstance().input)) return false;
    return (OnGround(camera->ScreenRay(press.pressedAt)) - OnGround(camera->ScreenRay(pixel_))).Length() < kNear;
}

const engine::Registered<TouchHandler> kTouchHandler{"TouchHandler"};

}  // namespace game
