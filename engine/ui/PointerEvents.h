#pragma once
#include "engine/input/Input.h"

namespace engine {

/// A pointer as the interface sees it.
struct PointerEvent : Pointer {
    Vector2 moved;            // since the last event, in pixels
    bool isDragging = false;  // it has moved too far to click
};

// A component beside which, or above which, something is touched hears of it when it derives from one of these.

/// The object nearest above the touched one with such a listener gets the events; all listeners on it hear them.
class PointerListener {
public:
    virtual void OnPointerEnter(const PointerEvent&) {}
    virtual void OnPointerExit(const PointerEvent&) {}
    virtual void OnPointerDown(const PointerEvent&) {}
    /// Also when the pointer was taken away, or began to drag something else.
    virtual void OnPointerUp(const PointerEvent&) {}
    /// Released where it was pressed.
    virtual void OnClick(const PointerEvent&) {}
    /// As if it was clicked: with the Enter key, or from code.
    virtual void OnSubmit() {}

protected:
    ~PointerListener() = default;
};

class DragListener {
public:
    /// Whether a drag that begins in this direction moves something here. Otherwise the next one above is asked.
    virtual bool TakesDrag(Vector2 /*way*/) const { return true; }
    virtual void OnDragBegin(const PointerEvent&) {}
    virtual void OnDrag(const PointerEvent&) = 0;
    virtual void OnDragEnd(const PointerEvent&) {}

protected:
    ~DragListener() = default;
};

class WheelListener {
public:
    /// Notches, up and right positive. True when it has moved something.
    virtual bool OnWheel(Vector2 notches) = 0;

protected:
    ~WheelListener() = default;
};

/// Has the keyboard while it is selected.
class KeyListener {
public:
    virtual void OnSelected(bool selected) = 0;
    virtual void OnText(std::string_view utf8) = 0;
    virtual void OnKey(Key key, bool withControl, bool withShift) = 0;

protected:
    ~KeyListener() = default;
};

}  // namespace engine
