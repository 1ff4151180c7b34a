#include "game/map/signs/MapSign.h"

#include <algorithm>
#include <cmath>

#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Interface.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/System.h"

namespace game {

bool MapSign::IsPanelOpen = false;

engine::Vector3 MapSign::PlaceAt(HexCoord cell, Contexts& contexts) {
    return GridExt::GetWorldPosition(cell, contexts) + engine::Vector3{0, 0.1f, -1};
}

bool MapSign::IsFarAway(const engine::Camera& camera) {
    constexpr float kHeight = 17;
    return camera.Object().Position().y > kHeight;
}

engine::PaintPlace MapSign::Place(const engine::Camera& camera) const {
    constexpr float kUsualDistance = 18.3f;  // of the camera at rest from what it looks at
    const engine::Vector3 eye = camera.Object().Position(), toMiddle = camera.LookedAt() - eye;
    const float distance = std::max(toMiddle.Length(), 1e-3f);
    const float depth = Dot(Object().Position() - eye, toMiddle) / distance;
    const float scale = depth / std::max(distance, kUsualDistance);
    engine::PaintPlace place = PaintedGraphic::Place(camera);
    place.right = place.right * scale;
    place.up = place.up * scale;
    return place;
}

bool MapSign::Touches(MapSign& other, const engine::Camera& camera) {
    if (other.AlphaFor(camera) <= 0) return false;
    const engine::Rect own = Bounds(), its = other.Bounds();
    const engine::PaintPlace place = Place(camera);
    const engine::Vector3 way = other.Place(camera).origin - place.origin;
    const float right = Dot(way, place.right) / Dot(place.right, place.right);
    const float up = Dot(way, place.up) / Dot(place.up, place.up);
    return own.x < right + its.Right() && right + its.x < own.Right() && own.y < up + its.Top() &&
           up + its.y < own.Top();
}

bool MapSign::IsCut(const engine::Camera& camera) {
    const engine::Rect own = Bounds();
    const engine::PaintPlace place = Place(camera);
    for (const float x : {own.x, own.x + own.width / 2, own.Right()}) {
        for (const float y : {own.y, own.Top()}) {
            const engine::Vector3 pixel = camera.WorldToScreen(place.origin + place.right * x + place.up * y);
            if (engine::Interface::Hit({pixel.x, pixel.y})) return true;
        }
    }
    return false;
}

bool MapSign::IsAt(engine::Vector2 pixel, const engine::Camera& camera) {
    if (AlphaFor(camera) <= 0) return false;
    const engine::Rect own = Bounds();
    const engine::PaintPlace place = Place(camera);
    const engine::Vector3 low = camera.WorldToScreen(place.origin + place.right * own.x + place.up * own.y);
    const engine::Vector3 high = camera.WorldToScreen(place.origin + place.right * own.Right() + place.up * own.Top());
    return engine::Rect{low.x, low.y, high.x - low.x, high.y - low.y}.Contains(pixel);
}

void MapSign::Fade(float seconds) {
    constexpr float kFadeTime = 0.2f;
    clarity_ = engine::Clamp01(clarity_ + (hasRoom_ ? seconds : -seconds) / kFadeTime);
}

void MapSign::Vanish() {
    hasRoom_ = false;
    clarity_ = 0;
}

float MapSign::DistanceFromMiddle(const engine::Camera& camera, engine::Vector3 place) {
    const engine::Vector3 way = place - camera.LookedAt();
    return std::hypot(way.x, way.z);
}

/// Panels announce themselves by the mode of the interface.
class HideSignsBehindPanelsSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit HideSignsBehindPanelsSystem(Contexts& contexts) : models_(*contexts.viewModel) {}

    void Initialize() override {
        listening_ = models_.GetGroup(ViewModelMatcher::GameUiMode)->Listen(GroupEvent::Added, [this] { Follow(); });
        Follow();
    }
    void TearDown() override {
        listening_ = {};
        MapSign::IsPanelOpen = false;
    }

private:
    void Follow() {
        using Mode = GameUiMode_Mode;
        constexpr Mode kOpen = Mode::Normal | Mode::MultiClaim | Mode::MapEdit;
        MapSign::IsPanelOpen = models_.hasGameUiMode() && !HasAny(models_.gameUiMode().Value, kOpen);
    }

    ViewModelContext& models_;
    engine::Subscription listening_;
};
SYSTEM(HideSignsBehindPanelsSystem)

}  // namespace game
