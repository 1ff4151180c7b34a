#pragma once
#include <functional>
#include <utility>
#include <vector>

#include "engine/base/Event.h"
#include "engine/input/Input.h"
#include "engine/scene/Component.h"

namespace engine {

/// Watches the pointers that are pressed on its object or below it; with Surface::Map those that the interface has
/// left to the map. Gestures only watch: a button under one is clicked all the same. Distances are in centimetres.
class Gesture : public Component {
public:
    enum class Surface { Object, Map };
    /// A finger that rests or taps moves by less, one that drags by more: what has moved the map is no tap.
    static constexpr float kTremor = 0.25f;

    explicit Gesture(Surface surface = Surface::Object) : surface_(surface) {}

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    /// The watched pointers that are down, as they are after the change that is being told.
    const std::vector<Pointer>& Held() const { return held_; }
    Surface WatchedSurface() const { return surface_; }

    virtual void OnPress(const Pointer& /*pointer*/) {}
    virtual void OnMove(const Pointer& /*pointer*/) {}
    virtual void OnRelease(const Pointer& /*pointer*/, bool /*cancelled*/) {}

    std::vector<Subscription> whileEnabled_;

private:
    void Press(const Pointer& pointer);
    void Move(const Pointer& pointer);
    void Release(const Pointer& pointer, bool cancelled);

    Surface surface_;
    std::vector<Pointer> held_;
};

/// A short touch of one finger that is lifted near where it was set down.
class TapGesture final : public Gesture {
public:
    using Gesture::Gesture;
    float timeLimit = 0.4f;
    float distanceLimit = kTremor;
    Event<const Pointer&> tapped;

private:
    void OnPress(const Pointer& pointer) override;
    void OnRelease(const Pointer& pointer, bool cancelled) override;
    bool isAlone_ = true;
};

/// One finger that rests for long enough. Told once, while it still lies there.
class LongPressGesture final : public Gesture {
public:
    using Gesture::Gesture;
    float timeToPress = 0.5f;
    float distanceLimit = kTremor;
    Event<Vector2 /*pixel*/> pressed;

    void OnFrame() override;

private:
    void OnPress(const Pointer& pointer) override;
    bool isTold_ = false;
};

/// A quick stroke that ends with lifting the finger.
class FlickGesture final : public Gesture {
public:
    enum class Direction { Any, Horizontal, Vertical };

    using Gesture::Gesture;
    Direction direction = Direction::Any;
    float minimumDistance = 1;  // within the last tenth of a second
    Event<Vector2 /*stroke in pixels*/> flicked;

private:
    void OnPress(const Pointer& pointer) override;
    void OnMove(const Pointer& pointer) override;
    void OnRelease(const Pointer& pointer, bool cancelled) override;
    std::vector<std::pair<double, Vector2>> trail_;  // moments and places
};

/// Dragging, pinching and the wheel, summed up and told once a frame.
class TransformGesture final : public Gesture {
public:
    using Gesture::Gesture;
    int fingersToDrag = 1;  // the mouse drags with any button
    /// Turns a pixel into a place on the plane that is dragged. Without it the plane is the screen, in centimetres.
    std::function<Vector3(Vector2 pixel)> plane;

    struct Change {
        Vector3 position;
        float scale = 1;  // above 1 when the fingers went apart or the wheel was turned up
        Vector2 center;   // of the fingers, or the place of the wheel, in pixels
    };
    Event<const Change&> transformed;
    /// Nothing is being dragged or pinched.
    bool IsResting() const { return !isDragging_; }

    void OnEnabled() override;
    void OnFrame() override;

private:
    void OnPress(const Pointer& pointer) override;
    void OnMove(const Pointer& pointer) override;
    void OnRelease(const Pointer& pointer, bool cancelled) override;
    bool HoldsEnough() const;
    void TakeHold();
    Vector3 OnPlane(Vector2 pixel) const;

    bool isDragging_ = false;
    Vector2 center_, changedAt_;
    float spread_ = 0;
    Change change_;
    float wheelLeft_ = 0;  // logarithm of the scale that the wheel still has to bring
};

}  // namespace engine
