#include "game/map/CameraController.h"

#include <algorithm>
#include <cmath>

#include "engine/time/Clock.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/lib/MyGridMap.h"

namespace game {

using engine::Camera;
using engine::Clock;
using engine::Ray;
using engine::Rect;
using engine::Tween;
using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kLowest = 7, kHighest = 20;
constexpr float kBelowTheLand = 7.5f;  // so that its southern end is seen above a high sheet
constexpr float kHalfTile = 0.87f;     // across; along it is 1
constexpr float kSlowestSquared = 0.0001f;
constexpr float kSlowdown = 0.8f;  // in a fixed step
constexpr float kZoomTime = 0.6f;
constexpr float kTimeBack = 0.25f;  // who has closed a sheet taps again soon
constexpr float kMemory = 0.5f;     // for a tile that he still saw on the way

float SquaredLength(Vector3 v) { return Dot(v, v); }

bool IsSeen(Vector3 place, Rect part, const Camera& camera) {
    const Vector3 seen = camera.WorldToViewport(place);
    return seen.z > 0 && part.Contains({seen.x, seen.y});
}

/// Whether a tap could meet a place of the ground.
bool IsInReach(Vector3 place, const Camera& camera) {
    const Vector3 pixel = camera.WorldToScreen(place);
    return IsSeen(place, {0, 0, 1, 1}, camera) && !engine::EventSystem::IsOverInterface({pixel.x, pixel.y});
}

}  // namespace

void CameraController::OnCreated() {
    SceneSingleton::OnCreated();
    camLocalBasePos_ = startGamePreset_->CamTransform;
    cam_->SetLocalPosition(camLocalBasePos_);
    pivot_->SetLocalPosition(startGamePreset_->PivotTransform);
    gesture_ = Object().Add<engine::TransformGesture>(engine::Gesture::Surface::Map);
}

void CameraController::OnStarted() {
    Contexts& contexts = Contexts::sharedInstance();
    Keep(contexts.gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->OnEntityAdded.Subscribe([this](auto&&...) {
        CallLater(0.2f, [this] { InstantZoomToCastle(); });
    }));
    // After a reset the player's land lies elsewhere.
    Keep(contexts.render->GetGroup(RenderMatcher::TerrainRenderGrid)->Listen(GroupEvent::Added, [this] {
        ZoomToCastle(1);
    }));
    StartRoutine(ShowCastleOnceThereIsAMap());
}

engine::Routine CameraController::ShowCastleOnceThereIsAMap() {
    co_await engine::Seconds(0.4f);
    co_await engine::Until([] { return Contexts::sharedInstance().render->hasTerrainRenderGrid(); });
    InstantZoomToCastle();
}

void CameraController::Hook(engine::TransformGesture& gesture) {
    // The plane of the gesture is the ground, as the pivot sees it.
    gesture.plane = [this](Vector2 pixel) {
        const Camera* camera = cam_->Get<Camera>();
        return pivot_->Rotation().Inverse() * OnGround(camera->ScreenRay(pixel)) / PanSpeed;
    };
    hooked_.emplace_back(&gesture,
                         gesture.transformed.Subscribe([this](const engine::TransformGesture::Change& change) {
                             moves_ += !Contexts::sharedInstance().input->isGridInputScrollDisabled();
                             Pan(change.position);
                             Zoom(change.scale, change.center);
                         }));
}

void CameraController::Unhook(const engine::TransformGesture& gesture) {
    std::erase_if(hooked_, [&](const auto& hooked) { return hooked.first == &gesture; });
}

Vector3 CameraController::LookedAt() const { return cam_->Get<Camera>()->LookedAt(); }

void CameraController::MeasureLand() {
    const Contexts& contexts = Contexts::sharedInstance();
    if (!contexts.game->hasTerrainData() || !contexts.render->hasTerrainMap()) return;
    const Grid2<TerrainType>& terrain = contexts.game->terrainData().Data;
    if (measured_ == terrain.Shape()) return;
    measured_ = terrain.Shape();
    lowest_ = kLowestCorner;
    highest_ = kHighestCorner;
    for (const HexCoord cell : terrain.Points()) {
        if (terrain[cell] == TerrainType::Ocean) continue;
        const Vector3 land = contexts.render->terrainMap().Map->GridToWorld(cell);
        lowest_ = {std::min(lowest_.x, land.x), 0, std::min(lowest_.z, land.z - kBelowTheLand)};
        highest_ = {std::max(highest_.x, land.x), 0, std::max(highest_.z, land.z)};
    }
}

Vector3 CameraController::WithinLand(Vector3 place) {
    MeasureLand();
    return {std::clamp(place.x, lowest_.x, highest_.x), place.y, std::clamp(place.z, lowest_.z, highest_.z)};
}

/// Not away from the land. Where a sheet has taken the view further, nothing jumps back.
void CameraController::MovePivot(Vector3 way) {
    MeasureLand();
    const Vector3 now = LookedAt();
    const auto limited = [](float way, float now, float lowest, float highest) {
        return std::clamp(now + way, std::min(lowest, now), std::max(highest, now)) - now;
    };
    way.x = limited(way.x, now.x, lowest_.x, highest_.x);
    way.z = limited(way.z, now.z, lowest_.z, highest_.z);
    pivot_->SetLocalPosition(pivot_->LocalPosition() + way);
}

void CameraController::Pan(Vector3 change) {
    if (change == Vector3{} || Contexts::sharedInstance().input->isGridInputScrollDisabled()) return;
    moveTween_.Kill();  // the hand takes over
    steppedFrom_.reset();
    const Vector3 way = pivot_->Rotation() * Vector3{-change.x, change.y, -change.z} * PanSpeed;
    MovePivot(way);
    // A drag begins with the whole way that the finger has made before it counted as one, which is no speed.
    const bool isFirst = !std::exchange(isDragging_, true);
    panSpeed_ = isFirst ? Vector3{} : way / std::max(Clock::Main().UnscaledDelta() * 60, 0.1f);
}

void CameraController::Zoom(float scale, Vector2 pixel) {
    if (scale == 1) return;
    steppedFrom_.reset();
    moveTween_.Kill();
    heightTween_.Kill();
    const Camera* camera = cam_->Get<Camera>();
    const Vector3 before = OnGround(camera->ScreenRay(pixel));
    const float z = cam_->LocalPosition().z;
    Vector3 place = cam_->LocalPosition() + cam_->LocalRotation() * Vector3{0, 0, 1} * (ZoomSpeed * (scale - 1));
    place.z = z;
    if (place.y < kLowest) place = {0, kLowest, z};
    if (place.y > kHighest) place = {0, kHighest, z};
    cam_->SetLocalPosition(place);
    if (!Contexts::sharedInstance().input->isGridInputScrollDisabled())
        MovePivot(before - OnGround(camera->ScreenRay(pixel)));
}

void CameraController::OnFrame() {
    if (!gesture_->IsResting()) return;
    isDragging_ = false;
    if (SquaredLength(panSpeed_) <= kSlowestSquared) return;
    MovePivot(panSpeed_ * (Clock::Main().Delta() * 60));
}

void CameraController::OnFixedStep() {
    if (SquaredLength(panSpeed_) > kSlowestSquared) panSpeed_ = panSpeed_ * kSlowdown;
}

void CameraController::ZoomToCastle(float time) {
    Contexts& contexts = Contexts::sharedInstance();
    if (contexts.render->hasTerrainMap() && contexts.game->hasTerrainData())
        ZoomToPos(GridExt::GetWorldPosition(GridEntityExt::GetCastlePos(*contexts.game), contexts), time);
}

void CameraController::ZoomToPos(Vector3 position, float time) {
    steppedFrom_.reset();
    moveTween_.Kill();
    heightTween_.Kill();
    moveTween_ = Tween::Move(pivot_.Get(), WithinLand(position), time);
    heightTween_ = Tween::MoveLocal(cam_.Get(), camLocalBasePos_, time);
}

void CameraController::ZoomToCell(const GameEntity& cell, bool vOffset) {
    Contexts& contexts = Contexts::sharedInstance();
    if (!contexts.render->hasTerrainMap()) return;
    const Vector3 position = GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(cell), contexts);
    if (!vOffset) return ZoomToPos(position, kZoomTime);
    const Vector3 middle = pivot_->Position() + position - LookedAt();
    MoveTo(position, {0.5f, 0.75f});
    steppedFrom_ = {middle.x, position.y, middle.z};  // once what opens there is closed, the cell is in the middle
}

bool CameraController::Shows(const GameEntity& cell, Rect part) const {
    Contexts& contexts = Contexts::sharedInstance();
    return contexts.render->hasTerrainMap() &&
           ShowsTileAt(GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(cell), contexts), part);
}

bool CameraController::WouldShow(Vector2 viewport, Rect part) const {
    return ShowsTileAt(OnGround(cam_->Get<Camera>()->ViewportRay(viewport)), part);
}

bool CameraController::ShowsTileAt(Vector3 position, Rect part) const {
    const Camera& camera = *cam_->Get<Camera>();
    return std::ranges::all_of(EdgesOfTile(position), [&](Vector3 edge) { return IsSeen(edge, part, camera); });
}

std::array<Vector3, 4> CameraController::EdgesOfTile(Vector3 middle) const {
    const Vector3 right = pivot_->Rotation() * Vector3{kHalfTile, 0, 0}, far = pivot_->Rotation() * Vector3{0, 0, 1};
    return {middle - right, middle + right, middle - far, middle + far};
}

void CameraController::ShowWithin(const GameEntity& cell, Rect part) {
    Contexts& contexts = Contexts::sharedInstance();
    if (!contexts.render->hasTerrainMap() || Shows(cell, part)) return;
    MoveTo(GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(cell), contexts), part.Center());
}

void CameraController::StepAside(const GameEntity& cell, Rect part) {
    const Vector3 from = steppedFrom_.value_or(pivot_->LocalPosition());
    ShowWithin(cell, part);
    steppedFrom_ = from;
}

void CameraController::StepBack(const GameEntity* brought, const GameEntity* selected) {
    if (!steppedFrom_) return;
    const bool isAway = brought && selected && Contexts::sharedInstance().render->hasTerrainMap() &&
                        !IsInReach(AsSeenFromBack(*brought), *cam_->Get<Camera>());
    if (isAway) KeepInReach(*selected);
    moveTween_.Kill();
    wayBack_ = engine::Sequence(this)
                   .Append(Tween::MoveLocal(pivot_.Get(), *steppedFrom_, kTimeBack))
                   .Wait(kMemory)
                   .OnComplete([this] { steppedFrom_.reset(); });
    moveTween_ = wayBack_;
}

/// The place that lies there from here as the cell does from where the way back ends.
Vector3 CameraController::AsSeenFromBack(const GameEntity& cell) const {
    return GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(cell), Contexts::sharedInstance()) +
           pivot_->LocalPosition() - *steppedFrom_;
}

/// Lets the way back end earlier, if need be.
void CameraController::KeepInReach(const GameEntity& cell) {
    constexpr Vector2 kFree{0.6f, 0.4f};  // in any window, but for a message
    constexpr float kStep = 0.5f;
    const Camera& camera = *cam_->Get<Camera>();
    const Vector3 place = AsSeenFromBack(cell), free = OnGround(camera.ViewportRay(kFree));
    if (IsInReach(place, camera) || !IsInReach(free, camera)) return;
    const auto isWhole = [&](Vector3 tile) {
        return std::ranges::all_of(EdgesOfTile(tile), [&](Vector3 edge) { return IsInReach(edge, camera); });
    };
    // From there outwards: next to the counters is a gap behind the goals.
    const float way = (place - free).Length();
    Vector3 nearest = free;
    for (float gone = kStep; gone < way && isWhole(Lerp(free, place, gone / way)); gone += kStep)
        nearest = Lerp(free, place, gone / way);
    *steppedFrom_ += {place.x - nearest.x, 0, place.z - nearest.z};
}

void CameraController::MoveTo(Vector3 position, Vector2 viewport) {
    const Vector3 shown = OnGround(cam_->Get<Camera>()->ViewportRay(viewport));
    steppedFrom_.reset();
    moveTween_.Kill();
    const Vector3 pivot = pivot_->Position() + position - shown;
    moveTween_ = Tween::Move(pivot_.Get(), {pivot.x, position.y, pivot.z}, kZoomTime);
}

void CameraController::ZoomToSelectedCellWithVOffset() {
    if (const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()))
        StepAside(*cell, {0.5f, 0.75f, 0, 0});
}

void CameraController::Orbit360(float time) {
    pivot_->SetLocalRotation({});
    Tween::Turn(pivot_.Get(), {0, 1, 0}, 360, time).Ease(engine::Ease::InOutQuad).OnComplete([this] {
        pivot_->SetLocalRotation({});
    });
}

/// The camera's own place belongs to the zoom.
void CameraController::Shake(float strength, float time) {
    const Camera* camera = Camera::Main();
    engine::SceneObject* shaken = camera ? camera->Object().Parent() : nullptr;
    if (!shaken) return;
    Tween::Kill(shaken, Tween::Leave::AtItsEnd);
    Tween::ShakePosition(shaken, {strength, strength, 0}, time).Shake(30);
}

const engine::Registered<CameraPreset> kCameraPreset{
    "CameraPreset", {{"camera", &CameraPreset::CamTransform}, {"pivot", &CameraPreset::PivotTransform}}};
const engine::Registered<CameraController> kCameraController{
    "CameraController", {{"pan", &CameraController::PanSpeed}, {"zoom", &CameraController::ZoomSpeed}}};

}  // namespace game
