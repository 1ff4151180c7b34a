#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Handle.h"
#include "engine/time/Routine.h"

namespace engine {

class SceneObject;

/// A part of a scene object. Derived classes override the hooks they need; the engine calls only those, and catches
/// and logs what they throw. Order: created, enabled, started, then frames; at the end disabled, destroyed.
class Component : public Tracked {
public:
    Component();
    virtual ~Component();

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
    /// By then handles to objects that go at the same time may be empty. Not told to what was never created.
    virtual void OnDestroyed() {}
    virtual void OnPaused(bool /*paused*/) {}
    virtual void OnFocus(bool /*focused*/) {}
    virtual void OnQuit() {}
    /// This object or one above it got another parent. Told to inactive objects too, as is the next one.
    virtual void OnParentChanged() {}
    /// A child came, went or changed its place among its siblings.
    virtual void OnChildrenChanged() {}

    /// Runs the first step at once. The routine ends with the component or when its object is deactivated.
    RoutineId StartRoutine(Routine routine);
    void StopRoutine(RoutineId routine);
    void StopAllRoutines();

    /// Delayed calls go on while the object is inactive, and end with it. They count game time.
    void CallLater(float seconds, std::function<void()> call);
    void CallRepeatedly(float firstAfter, float interval, std::function<void()> call);
    void CancelCalls();

    /// Listens until the component is destroyed, without a member of its own for the subscription.
    void Keep(Subscription subscription);

private:
    friend class SceneObject;
    friend class World;

    void Create();
    /// Tells the component when it became enabled or disabled, through its own switch or its object's.
    void UpdateTold();

    SceneObject* object_ = nullptr;
    uint16_t hooks_ = 0;  // which hooks the class overrides
    bool enabled_ = true;
    bool created_ = false, started_ = false;  // has been told so
    bool told_ = false;                       // the last it heard was OnEnabled, not OnDisabled
    bool queued_ = false, listed_ = false;    // on its way into the lists of the frame, and in them
    bool hasRoutines_ = false, hasCalls_ = false;
    std::vector<Subscription> subscriptions_;
};

}  // namespace engine
