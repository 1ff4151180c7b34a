#include "engine/scene/Component.h"

#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "engine/time/DelayedCalls.h"
#include "engine/time/Routines.h"

namespace engine {

Component::Component() = default;
Component::~Component() = default;

void Component::Keep(Subscription subscription) { subscriptions_.push_back(std::move(subscription)); }

void Component::SetEnabled(bool enabled) {
    enabled_ = enabled;
    if (created_) UpdateTold();
}

bool Component::IsActiveAndEnabled() const { return enabled_ && object_ && object_->IsActive(); }

void Component::Create() {
    if (std::exchange(created_, true)) return;
    World::Get().Tell(*this, "OnCreated", [](Component& c) { c.OnCreated(); });
}

void Component::UpdateTold() {
    const bool enabled = created_ && IsActiveAndEnabled();
    if (enabled == told_) return;
    told_ = enabled;
    World& world = World::Get();
    if (enabled) {
        world.Tell(*this, "OnEnabled", [](Component& c) { c.OnEnabled(); });
        if (told_) world.Enqueue(*this);
    } else {
        world.NoteDisabled(*this);
        world.Tell(*this, "OnDisabled", [](Component& c) { c.OnDisabled(); });
    }
}

RoutineId Component::StartRoutine(Routine routine) {
    if (!object_ || !object_->IsActive()) {
        Log::Error("A routine cannot start on the inactive object " + (object_ ? object_->Path() : "(none)"));
        return {};
    }
    hasRoutines_ = true;
    return Routines::Start(std::move(routine), this);
}

void Component::StopRoutine(RoutineId routine) { Routines::Stop(routine); }

void Component::StopAllRoutines() {
    if (std::exchange(hasRoutines_, false)) Routines::StopAll(this);
}

void Component::CallLater(float seconds, std::function<void()> call) {
    hasCalls_ = true;
    DelayedCalls::Add(this, seconds, std::nullopt, std::move(call));
}

void Component::CallRepeatedly(float firstAfter, float interval, std::function<void()> call) {
    hasCalls_ = true;
    DelayedCalls::Add(this, firstAfter, interval, std::move(call));
}

void Component::CancelCalls() {
    if (std::exchange(hasCalls_, false)) DelayedCalls::Cancel(this);
}

}  // namespace engine
