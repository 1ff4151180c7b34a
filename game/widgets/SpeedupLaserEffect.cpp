#include "game/widgets/SpeedupLaserEffect.h"

#include "engine/render/Camera.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"

namespace game {

using engine::Particles;
using engine::Tween;
using engine::Vector3;

void SpeedupLaserEffect::OnStarted() {
    constexpr size_t kPool = 4;
    auto* first = Object().ChildCount() > 0 ? Object().Child(0)->Get<Particles>() : nullptr;
    if (!first) return engine::Log::Error("SpeedupLaserEffect: the first child has no particles");
    children_.push_back(first);
    while (children_.size() < kPool) {
        children_.push_back(engine::Template::Copy(*first, &Object()));
        children_.back()->Object().SetLocalScale(first->Object().LocalScale());
    }
    for (Particles* child : children_) child->Stop();
}

void SpeedupLaserEffect::Go(Vector3 goal) {
    constexpr float kDelay = 0.05f, kFlight = 0.4f, kBeforeGoal = 0.55f;
    const engine::Camera* camera = engine::Camera::Main();
    if (!camera || !LaserStartPoint || children_.empty()) return;
    const Vector3 corner = LaserStartPoint->WorldCorners()[0];
    const engine::Ray ray = camera->ScreenRay({corner.x, corner.y});
    Object().SetPosition(ray.origin + ray.direction * camera->Object().Position().y);

    Particles* child = children_.front();
    children_.pop_front();
    children_.push_back(child);
    engine::SceneObject* flying = &child->Object();
    Tween::Kill(flying);
    flying->SetLocalPosition({});
    Tween::Move(flying, {goal.x, goal.y, goal.z - kBeforeGoal}, kFlight).Delay(kDelay).OnComplete([child] {
        child->Stop();
    });
    child->Play();
}

const engine::Registered<SpeedupLaserEffect> kSpeedupLaserEffect{"SpeedupLaserEffect"};

}  // namespace game
