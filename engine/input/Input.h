#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Handle.h"
#include "engine/base/Math.h"

namespace engine {

class SceneObject;

/// A finger on the screen, or a mouse button with the place of the mouse. Places are pixels from the lower left corner.
struct Pointer {
    static constexpr int kMouse = -1;  // the left button; the middle one is -2, the right one -3; fingers count from 0

    int id = kMouse;
    bool isDown = false;
    Vector2 position;
    Vector2 pressedAt;
    double pressTime = 0;        // real time since the start
    float travelled = 0;         // the furthest it has been from where it was pressed
    Handle<SceneObject> target;  // what took it
    bool isOnMap = false;        // nothing took it

    bool IsFinger() const { return id >= 0; }
};

/// Keys that write a character have its small letter as their value: Key{'a'}.
enum class Key : int32_t {
    Back = 27,  // Escape, and the back key of a phone
    Enter = 13,
    Backspace = 8,
    Tab = 9,
    Delete = 127,
    Right = 0x4000004f,
    Left,
    Down,
    Up,
    Home = 0x4000004a,
    PageUp,
    End = 0x4000004d,
    PageDown,
};

/// What lies over the map and is asked first. Each call happens inside Input::Pump, in the order of the events.
class InputReceiver {
public:
    virtual ~InputReceiver() = default;

    /// Answers the object that takes the pointer until it is released; none lets it through to the map.
    virtual SceneObject* OnPointerDown(const Pointer& pointer) = 0;
    /// Told for every pointer, also for those that the map has and for the mouse while no button is down.
    virtual void OnPointerMoved(const Pointer& pointer) = 0;
    /// `cancelled` when the pointer was taken away: nothing may be clicked by it.
    virtual void OnPointerUp(const Pointer& pointer, bool cancelled) = 0;
    /// Notches, up and right positive. True keeps them from the map.
    virtual bool OnWheel(Vector2 position, Vector2 notches) = 0;
    virtual void OnText(std::string_view /*utf8*/) {}
    /// Also told when a held key repeats.
    virtual void OnKey(Key /*key*/, bool /*withControl*/, bool /*withShift*/) {}
    /// The middle of the object on the screen, in pixels, when it belongs to the receiver; scripts tap there.
    virtual std::optional<Vector2> ScreenPlaceOf(const SceneObject& /*object*/) const { return {}; }
};

/// What the player's hands do. State is that of the last Pump; used by the main thread alone.
class Input {
public:
    /// Reads everything that has happened since the last call; the application calls it first in each frame.
    static void Pump();

    static void SetReceiver(InputReceiver* receiver);  // none takes it away
    static InputReceiver* Receiver();

    /// Whether the key went down in this frame.
    static bool WasPressed(Key key);
    static bool IsHeld(Key key);

    /// The mouse's left button first, also while it is up, then whatever is down.
    static const std::vector<Pointer>& Pointers();
    static float Centimetres(float pixels);

    // Told after the receiver, with the pointer's target filled in.
    static Event<const Pointer&>& PointerDown();
    static Event<const Pointer&>& PointerMoved();
    static Event<const Pointer&, bool /*cancelled*/>& PointerUp();
    /// Notches that the receiver has left over.
    static Event<Vector2 /*position*/, float /*notches*/>& Wheel();

    /// The player has closed the window.
    static bool WantsToQuit();
    static bool HasFocus();
    /// Whether it has the focus, or something has just happened to it: a turn of the mouse wheel, another window that
    /// was moved away.
    static bool IsInUse();
    static bool IsMinimized();
};

}  // namespace engine
