#include "engine/ui/EventSystem.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"
#include "engine/ui/Interface.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Selectable.h"

namespace engine {
namespace {

/// Seconds in which nobody has read what has just come. Three presses a second are meant, in slow frames too.
constexpr double kQuick = 0.27;
/// How far a pointer moves before it drags, in centimetres: fingers are never still.
constexpr float kDragDistance = 0.25f;

/// When a press was made that this frame tells of. During a long frame it waits, and nobody has seen yet what that
/// frame shows.
double WhenPressed(double told) {
    constexpr double kLongFrame = 0.15;
    return told - std::max(0.0, Clock::Main().RealDelta() - kLongFrame);
}

template <class Listener>
bool Has(const SceneObject& object) {
    return std::ranges::any_of(object.Components(), [](const auto& component) {
        return component->IsEnabled() && dynamic_cast<Listener*>(component.get());
    });
}

/// The object itself or the nearest one above it that listens.
template <class Listener>
SceneObject* FindListener(SceneObject* object) {
    while (object && !Has<Listener>(*object)) object = object->Parent();
    return object;
}

/// Tells all listeners on the object; one may add others or destroy the object.
template <class Listener, class Call>
void Tell(const Handle<SceneObject>& object, std::string_view what, Call&& call) {
    for (size_t i = 0; object && i < object->Components().size(); ++i) {
        Component* component = object->Components()[i].get();
        auto* listener = component->IsActiveAndEnabled() ? dynamic_cast<Listener*>(component) : nullptr;
        if (listener) Guarded(what, [&] { call(*listener); });
    }
}

SceneObject* ObjectAt(Vector2 pixel) {
    const CanvasPart* part = Interface::Hit(pixel);
    return part ? &part->Object() : nullptr;
}

}  // namespace

EventSystem& EventSystem::Main() {
    static EventSystem system;
    return system;
}

EventSystem::Track& EventSystem::TrackOf(const Pointer& pointer) {
    auto track = std::ranges::find(tracks_, pointer.id, [](const Track& one) { return one.event.id; });
    if (track == tracks_.end()) {
        track = tracks_.insert(tracks_.end(), Track{});
        track->event.position = pointer.position;
    }
    const Vector2 before = track->event.position;
    static_cast<Pointer&>(track->event) = pointer;
    track->event.moved = pointer.position - before;
    return *track;
}

void EventSystem::Hover(Track& track, SceneObject* object) {
    if (track.hovered == object) return;
    const Handle<SceneObject> left = std::exchange(track.hovered, Handle<SceneObject>(object));
    const PointerEvent event = track.event;
    Tell<PointerListener>(left, "OnPointerExit", [&](PointerListener& one) { one.OnPointerExit(event); });
    Tell<PointerListener>(object, "OnPointerEnter", [&](PointerListener& one) { one.OnPointerEnter(event); });
}

/// Whether the press goes on with a row of quick ones at the same place.
bool EventSystem::IsAgain(const Pointer& press) const {
    constexpr double kBurst = 0.6;  // seconds since the last press that counted
    constexpr float kNear = 0.5f;   // centimetres
    const double time = WhenPressed(press.pressTime);
    return time - std::max(ignoredAt_, lastPress_.pressTime) < kQuick && time - lastPress_.pressTime < kBurst &&
           Input::Centimetres((press.position - lastPress_.position).Length()) < kNear;
}

/// Whoever taps twice does not mean what his first tap has brought there or laid bare: a price, a question, the map.
bool EventSystem::IsSurprise(const CanvasPart* under) const {
    const bool isLaidBare = !lastPress_.isOnMap && !(under && lastPress_.target && lastPress_.target->IsActive());
    return isLaidBare || (under && under->ShownAt() >= burstBegan_);
}

SceneObject* EventSystem::OnPointerDown(const Pointer& pointer) {
    const CanvasPart* part = Interface::Hit(pointer.position);
    if (part && mapFilter_ && mapFilter_(pointer, part->Object())) part = nullptr;
    SceneObject* object = part ? &part->Object() : nullptr;
    const bool isAgain = IsAgain(pointer);
    if (!isAgain) burstBegan_ = pointer.pressTime;
    const bool isSurprise = isAgain && IsSurprise(part);
    Track& track = TrackOf(pointer);
    track.event.isDragging = false;
    SceneObject* listener = isSurprise ? nullptr : FindListener<PointerListener>(object);
    Hover(track, listener);
    track.pressed = listener;
    track.dragged = FindListener<DragListener>(object);
    if (isSurprise) {
        ignoredAt_ = pointer.pressTime;
        return part ? &part->Transform().FindCanvas()->Object() : nullptr;  // no gesture on the part hears of it
    }

    Select(FindListener<KeyListener>(object));
    lastPress_ = pointer;
    lastPress_.target = listener;
    lastPress_.isOnMap = !listener;
    const PointerEvent event = track.event;
    Tell<PointerListener>(listener, "OnPointerDown", [&](PointerListener& one) { one.OnPointerDown(event); });
    return object;
}

void EventSystem::OnPointerMoved(const Pointer& pointer) {
    Track& track = TrackOf(pointer);
    const bool mapHasIt = pointer.isDown && !pointer.target;
    Hover(track, mapHasIt ? nullptr : FindListener<PointerListener>(ObjectAt(pointer.position)));
    if (!pointer.isDown || !track.dragged) return;
    if (!track.event.isDragging && Input::Centimetres(pointer.travelled) >= kDragDistance) BeginDrag(track);
    if (!track.event.isDragging) return;
    const PointerEvent event = track.event;
    Tell<DragListener>(track.dragged, "OnDrag", [&](DragListener& one) { one.OnDrag(event); });
}

/// The nearest one that the drag moves; the first of all when it moves none.
SceneObject* EventSystem::FindDragged(SceneObject* first, Vector2 way) {
    for (SceneObject* object = first; object; object = FindListener<DragListener>(object->Parent())) {
        for (const auto& component : object->Components()) {
            const auto* listener = component->IsEnabled() ? dynamic_cast<DragListener*>(component.get()) : nullptr;
            if (listener && listener->TakesDrag(way)) return object;
        }
    }
    return first;
}

void EventSystem::BeginDrag(Track& track) {
    track.dragged = FindDragged(track.dragged.Get(), track.event.position - track.event.pressedAt);
    track.event.isDragging = true;
    const PointerEvent event = track.event;
    if (track.pressed != track.dragged) {
        const Handle<SceneObject> pressed = std::exchange(track.pressed, {});
        Tell<PointerListener>(pressed, "OnPointerUp", [&](PointerListener& one) { one.OnPointerUp(event); });
    }
    Tell<DragListener>(track.dragged, "OnDragBegin", [&](DragListener& one) { one.OnDragBegin(event); });
}

void EventSystem::OnPointerUp(const Pointer& pointer, bool cancelled) {
    const Track track = TrackOf(pointer);
    std::erase_if(tracks_, [&](const Track& one) { return one.event.id == pointer.id && pointer.IsFinger(); });

    Tell<PointerListener>(track.pressed, "OnPointerUp", [&](PointerListener& one) { one.OnPointerUp(track.event); });
    if (track.event.isDragging) {
        Tell<DragListener>(track.dragged, "OnDragEnd", [&](DragListener& one) { one.OnDragEnd(track.event); });
    }
    SceneObject* under = cancelled ? nullptr : FindListener<PointerListener>(ObjectAt(pointer.position));
    if (track.pressed && track.pressed == under) {
        Tell<PointerListener>(track.pressed, "OnClick", [&](PointerListener& one) { one.OnClick(track.event); });
    }
    if (pointer.IsFinger()) {
        Tell<PointerListener>(track.hovered, "OnPointerExit",
                              [&](PointerListener& one) { one.OnPointerExit(track.event); });
        return;
    }
    Track& mouse = TrackOf(pointer);
    mouse.pressed = mouse.dragged = {};
    mouse.event.isDragging = false;
}

bool EventSystem::OnWheel(Vector2 position, Vector2 notches) {
    SceneObject* hit = ObjectAt(position);
    bool moved = false;
    for (SceneObject* object = FindListener<WheelListener>(hit); object && !moved;
         object = FindListener<WheelListener>(object->Parent())) {
        Tell<WheelListener>(object, "OnWheel", [&](WheelListener& one) { moved |= one.OnWheel(notches); });
    }
    return hit != nullptr;
}

// The keyboard

void EventSystem::Select(SceneObject* object) {
    if (selected_ == object) return;
    const Handle<SceneObject> before = std::exchange(selected_, Handle<SceneObject>(object));
    Tell<KeyListener>(before, "OnSelected", [](KeyListener& one) { one.OnSelected(false); });
    Tell<KeyListener>(object, "OnSelected", [](KeyListener& one) { one.OnSelected(true); });
}

void EventSystem::OnText(std::string_view utf8) {
    Tell<KeyListener>(selected_, "OnText", [&](KeyListener& one) { one.OnText(utf8); });
}

bool EventSystem::CanBeTouched(const SceneObject& object) const {
    const std::optional<Vector2> place = object.IsActive() ? ScreenPlaceOf(object) : std::nullopt;
    return place && FindListener<PointerListener>(ObjectAt(*place)) == &object;
}

void EventSystem::OnKey(Key key, bool withControl, bool withShift) {
    const bool isFirstEnter = key == Key::Enter && Input::WasPressed(key);
    const auto* button = lastPress_.target ? lastPress_.target->Get<Selectable>() : nullptr;
    const bool isUnread = button && WhenPressed(Clock::Main().RealTimeSinceStart()) - button->ShownAt() < kQuick;
    if (isFirstEnter && !selected_ && button && !(isUnread && IsSurprise(button)) && CanBeTouched(button->Object()))
        Submit(button->Object());
    Tell<KeyListener>(selected_, "OnKey", [&](KeyListener& one) { one.OnKey(key, withControl, withShift); });
}

void EventSystem::Submit(SceneObject& object) {
    Tell<PointerListener>(&object, "OnSubmit", [](PointerListener& one) { one.OnSubmit(); });
}

// Places

bool EventSystem::IsOverInterface(Vector2 pixel) { return ObjectAt(pixel) != nullptr; }

std::optional<Vector2> EventSystem::ScreenPlaceOf(const SceneObject& object) const {
    const auto* rect = object.Get<RectTransform>();
    const Canvas* canvas = rect ? rect->FindCanvas() : nullptr;
    if (!canvas) return {};
    const Vector2 center = rect->LocalRect().Center();
    const Vector3 world = object.LocalToWorld().TransformPoint({center.x, center.y, 0});
    if (canvas->WhereIsIt() == Canvas::Space::Screen) return Vector2{world.x, world.y};
    const Camera* camera = Camera::Main();
    if (!camera) return {};
    const Vector3 pixel = camera->WorldToScreen(world);
    return Vector2{pixel.x, pixel.y};
}

}  // namespace engine
