#include "engine/input/Input.h"

#include <SDL2/SDL.h>
#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/device/Window.h"
#include "engine/render/Renderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

struct State {
    InputReceiver* receiver = nullptr;
    std::vector<Pointer> pointers{Pointer{}};
    std::vector<SDL_FingerID> fingers;  // the index is the pointer's id; -1 is free
    std::vector<Key> pressed, held;
    bool isOrder = false;  // the last key was a letter other than Latin with Ctrl, whose text means nothing
    bool wantsToQuit = false, hasFocus = true, isMinimized = false;
    double lastEventAt = 0;  // in real seconds since the start

    Event<const Pointer&> down, moved;
    Event<const Pointer&, bool> up;
    Event<Vector2, float> wheel;
};

State& Now() {
    static State state;
    return state;
}

Pointer* FindPointer(int id) {
    for (Pointer& pointer : Now().pointers)
        if (pointer.id == id) return &pointer;
    return nullptr;
}

void Press(int id, Vector2 place) {
    Pointer* known = FindPointer(id);
    if (known && known->isDown) return;
    if (!known) known = &Now().pointers.emplace_back();
    *known = {id, true, place, place, Clock::Main().RealTimeSinceStart()};

    Pointer pointer = *known;
    if (InputReceiver* receiver = Now().receiver)
        Guarded("a press", [&] { pointer.target = receiver->OnPointerDown(pointer); });
    pointer.isOnMap = !pointer.target;
    *FindPointer(id) = pointer;
    Guarded("a press", [&] { Now().down.Raise(pointer); });
}

void Move(int id, Vector2 place) {
    Pointer* known = FindPointer(id);
    if (!known) return;
    known->position = place;
    known->travelled = std::max(known->travelled, (place - known->pressedAt).Length());

    const Pointer pointer = *known;
    if (InputReceiver* receiver = Now().receiver) Guarded("a move", [&] { receiver->OnPointerMoved(pointer); });
    Guarded("a move", [&] { Now().moved.Raise(pointer); });
}

void Release(int id, bool cancelled = false) {
    Pointer* known = FindPointer(id);
    if (!known || !known->isDown) return;
    known->isDown = false;
    const Pointer pointer = *known;
    if (id != Pointer::kMouse) std::erase_if(Now().pointers, [&](const Pointer& other) { return other.id == id; });

    if (InputReceiver* receiver = Now().receiver)
        Guarded("a release", [&] { receiver->OnPointerUp(pointer, cancelled); });
    Guarded("a release", [&] { Now().up.Raise(pointer, cancelled); });
}

void CancelAll() {
    for (const Pointer& pointer : std::vector(Now().pointers)) Release(pointer.id, true);
    Now().fingers.clear();
    Now().held.clear();
}

/// The middle of the window's pixel at a place that is counted from the upper left corner.
Vector2 FromWindow(uint32_t windowId, int x, int y) {
    const Window& window = Window::Main();
    int width = window.Width(), height = window.Height();
    if (SDL_Window* from = SDL_GetWindowFromID(windowId)) SDL_GetWindowSize(from, &width, &height);
    const float scale = static_cast<float>(window.Width()) / static_cast<float>(std::max(width, 1));
    return Vector2{static_cast<float>(x) + 0.5f, static_cast<float>(height - y) - 0.5f} * scale;
}

void ReadMouse(const SDL_Event& event) {
    constexpr int kButtons[] = {-1, -2, -3};  // left, middle, right
    if (event.type == SDL_MOUSEMOTION) {
        if (event.motion.which == SDL_TOUCH_MOUSEID) return;  // the finger itself is told too
        const Vector2 place = FromWindow(event.motion.windowID, event.motion.x, event.motion.y);
        for (int id : kButtons) Move(id, place);
        return;
    }
    const SDL_MouseButtonEvent& button = event.button;
    if (button.which == SDL_TOUCH_MOUSEID || button.button < 1 || button.button > std::size(kButtons)) return;
    const int id = kButtons[button.button - 1];
    if (event.type == SDL_MOUSEBUTTONDOWN) {
        Press(id, FromWindow(button.windowID, button.x, button.y));
    } else {
        Release(id);
    }
}

void ReadFinger(const SDL_TouchFingerEvent& finger) {
    std::vector<SDL_FingerID>& fingers = Now().fingers;
    auto place = std::find(fingers.begin(), fingers.end(), finger.fingerId);
    if (place == fingers.end()) {
        if (finger.type != SDL_FINGERDOWN) return;
        place = std::find(fingers.begin(), fingers.end(), -1);
        if (place == fingers.end()) place = fingers.insert(place, -1);
        *place = finger.fingerId;
    }
    const int id = static_cast<int>(place - fingers.begin());
    const Vector2 position{finger.x * static_cast<float>(Window::Main().Width()),
                           (1 - finger.y) * static_cast<float>(Window::Main().Height())};
    if (finger.type == SDL_FINGERDOWN) return Press(id, position);
    Move(id, position);
    if (finger.type != SDL_FINGERUP) return;
    *place = -1;
    Release(id);
}

void ReadWheel(const SDL_MouseWheelEvent& wheel) {
    const float sign = wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -1 : 1;
    const Vector2 notches{wheel.preciseX * sign, wheel.preciseY * sign};
    const Vector2 position = Now().pointers.front().position;
    bool taken = false;
    if (InputReceiver* receiver = Now().receiver)
        Guarded("the wheel", [&] { taken = receiver->OnWheel(position, notches); });
    if (!taken) Guarded("the wheel", [&] { Now().wheel.Raise(position, notches.y); });
}

/// On a Cyrillic or Greek keyboard, say, a letter's key counts as the Latin one that is printed beside it.
SDL_Keycode LatinKey(const SDL_Keysym& key) {
    const bool isOtherLetter = key.sym > 0x7f && !(key.sym & SDLK_SCANCODE_MASK);
    const bool isLettersPlace = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
    return isOtherLetter && isLettersPlace ? SDLK_a + (key.scancode - SDL_SCANCODE_A) : key.sym;
}

void ReadKey(const SDL_KeyboardEvent& event) {
    const SDL_Keycode latin = LatinKey(event.keysym);
    Key key{latin};
    if (event.keysym.sym == SDLK_AC_BACK) key = Key::Back;
    if (event.keysym.sym == SDLK_KP_ENTER) key = Key::Enter;
    std::erase(Now().held, key);
    Now().isOrder = event.type == SDL_KEYDOWN && event.keysym.mod & KMOD_CTRL && latin != event.keysym.sym;
    if (event.type == SDL_KEYUP) return;

    Now().held.push_back(key);
    if (!event.repeat) Now().pressed.push_back(key);
    if (InputReceiver* receiver = Now().receiver)
        Guarded("a key", [&] { receiver->OnKey(key, event.keysym.mod & KMOD_CTRL, event.keysym.mod & KMOD_SHIFT); });
}

void ReadWindow(const SDL_WindowEvent& event) {
    switch (event.event) {
        case SDL_WINDOWEVENT_FOCUS_GAINED:
            Now().hasFocus = true;
            break;
        case SDL_WINDOWEVENT_FOCUS_LOST:
            Now().hasFocus = false;
            CancelAll();
            break;
        case SDL_WINDOWEVENT_EXPOSED:
            Renderer::Touch();  // what was there is lost
            break;
        case SDL_WINDOWEVENT_MINIMIZED:
            Now().isMinimized = true;
            break;
        case SDL_WINDOWEVENT_RESTORED:
            Now().isMinimized = false;
            break;
        default:
            break;
    }
}

void Read(const SDL_Event& event) {
    switch (event.type) {
        case SDL_QUIT:
            Now().wantsToQuit = true;
            break;
        case SDL_WINDOWEVENT:
            ReadWindow(event.window);
            break;
        case SDL_MOUSEMOTION:
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            ReadMouse(event);
            break;
        case SDL_MOUSEWHEEL:
            ReadWheel(event.wheel);
            break;
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP:
            ReadFinger(event.tfinger);
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            ReadKey(event.key);
            break;
        case SDL_TEXTINPUT:
            if (Now().isOrder) break;
            if (InputReceiver* receiver = Now().receiver) Guarded("a text", [&] { receiver->OnText(event.text.text); });
            break;
        default:
            break;
    }
}

bool Holds(const std::vector<Key>& keys, Key key) { return std::find(keys.begin(), keys.end(), key) != keys.end(); }

}  // namespace

void Input::Pump() {
    if (!SDL_WasInit(SDL_INIT_EVENTS)) SDL_InitSubSystem(SDL_INIT_EVENTS);
    Now().pressed.clear();
    for (SDL_Event event; SDL_PollEvent(&event);) {
        Now().lastEventAt = Clock::Main().RealTimeSinceStart();
        Read(event);
    }
}

void Input::SetReceiver(InputReceiver* receiver) { Now().receiver = receiver; }
InputReceiver* Input::Receiver() { return Now().receiver; }

bool Input::WasPressed(Key key) { return Holds(Now().pressed, key); }
bool Input::IsHeld(Key key) { return Holds(Now().held, key); }

const std::vector<Pointer>& Input::Pointers() { return Now().pointers; }
float Input::Centimetres(float pixels) { return pixels / Window::Main().Dpi() * 2.54f; }

Event<const Pointer&>& Input::PointerDown() { return Now().down; }
Event<const Pointer&>& Input::PointerMoved() { return Now().moved; }
Event<const Pointer&, bool>& Input::PointerUp() { return Now().up; }
Event<Vector2, float>& Input::Wheel() { return Now().wheel; }

bool Input::WantsToQuit() { return Now().wantsToQuit; }
bool Input::HasFocus() { return Now().hasFocus; }
bool Input::IsInUse() {
    constexpr double kAttention = 2;
    return SDL_GetKeyboardFocus() || Clock::Main().RealTimeSinceStart() - Now().lastEventAt < kAttention;
}
bool Input::IsMinimized() { return Now().isMinimized; }

}  // namespace engine
