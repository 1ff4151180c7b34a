#pragma once
#include <cstdint>
#include <functional>

#include "engine/base/Handle.h"
#include "engine/time/Routine.h"

namespace engine {

class SceneObject;

/// A part of a scene object. Derived classes override the hooks they need; the engine calls only those, and catches
/// and logs what they throw. Order: created, enabled, started, then frames; at the end disabled, destroyed.
class Component : public Tracked {
public:
    virtual ~Component() = default;

    SceneObject& Object() const { return *object_; }

    /// An own switch beside the object's: a disabled component gets no frames.
    bool IsEnabled() const { return enabled_; }
    void SetEnabled(bool enabled);
    bool IsActiveAndEnabled() const;

    /// At once, inside the add or the copy; for an object that is inactive in the scene at its first activation.
    virtual void OnCreated() {}
    virtual void OnEnabled() {}
    /// Before the object's first frame.
    virtual void OnStarted() {}
    virtual void OnFrame() {}
    virtual void OnFixedStep() {}
    virtual void OnLateFrame() {}
    virtual void OnDisabled() {}
    virtual void OnDestroyed() {}
    virtual void OnPaused(bool /*paused*/) {}
    virtual void OnFocus(bool /*focused*/) {}
    virtual void OnQuit() {}

    /// Runs the first step at once. The routine ends with the component or when its object is deactivated.
    RoutineId StartRoutine(Routine routine);
    void StopRoutine(RoutineId routine);
    void StopAllRoutines();

    /// Delayed calls go on while the object is inactive, and end with it. They count game time.
    void CallLater(float seconds, std::function<void()> call);
    void CallRepeatedly(float firstAfter, float interval, std::function<void()> call);
    void CancelCalls();

private:
    friend class SceneObject;
    friend class Scenes;
    SceneObject* object_ = nullptr;
    uint16_t hooks_ = 0;  // which hooks the class overrides
    bool enabled_ = true, created_ = false, told_ = false, started_ = false;
};

}  // namespace engine
