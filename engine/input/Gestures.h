#pragma once
#include <functional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/input/Input.h"
#include "engine/scene/Component.h"

namespace engine {

/// Watches the pointers that are pressed on its object or below it; with Surface::Map those that the interface has
/// left to the map. Gestures only watch: a button under one is clicked all the same.
class Gesture : public Component {
public:
    enum class Surface { Object, Map };

    explicit Gesture(Surface surface = Surface::Object) : surface_(surface) {}

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    virtual void Press(const Pointer& pointer) = 0;
    virtual void Move(const Pointer& /*pointer*/) {}
    virtual void Release(const Pointer& /*pointer*/, bool /*cancelled*/) {}
    /// Forgets what has begun.
    virtual void Rest() {}
    bool Watches(const Pointer& pointer) const;

private:
    Surface surface_;
    std::vector<Subscription> subscriptions_;
};

/// One short touch, released near where it began, while no other finger is down.
class TapGesture final : public Gesture {
public:
    using Gesture::Gesture;
    float timeLimit = 0.4f;      // seconds
    float distanceLimit = 0.4f;  // centimetres
    Event<Vector2 /*place in pixels*/> tapped;

private:
    void Press(const Pointer& pointer) override;
    void Release(const Pointer& pointer, bool cancelled) override;
    bool alone_ = true;
};

/// Told while the finger still lies, once it has rested long enough.
class LongPressGesture final : public Gesture {
public:
    using Gesture::Gesture;
    float timeToPress = 0.5f;  // seconds
    float distanceLimit = 0.4f;
    Event<Vector2> pressed;

    void OnFrame() override;

private:
    void Press(const Pointer& pointer) override;
    void Move(const Pointer& pointer) override;
    void Release(const Pointer& pointer, bool cancelled) override;
    void Rest() override;
    std::optional<Pointer> held_;
};

/// A quick stroke that ends in lifting the finger.
class FlickGesture final : public Gesture {
public:
    enum class Direction { Any, Horizontal, Vertical };

    using Gesture::Gesture;
    Direction direction = Direction::Any;
    float minimumDistance = 1;  // centimetres within the last tenth of a second
    /// The stroke on the screen in pixels, up positive.
    Event<Vector2> flicked;
};

/// Drags, pinches and the wheel, summed up once a frame.
class TransformGesture final : public Gesture {
public:
    using Gesture::Gesture;
    int fingersToDrag = 1;  // any mouse button will do as well
    /// Turns a pixel into the plane in which a change of position is told; without one these are centimetres.
    std::function<Vector3(Vector2 pixel)> plane;

    struct Change {
        Vector3 position;  // how far the plane was dragged
        float scale = 1;   // above 1 when the fingers went apart
    };
    Event<const Change&> transformed;
    /// No finger and no button drags or pinches.
    bool IsResting() const;
};

}  // namespace engine
