#pragma once
#include <functional>
#include <vector>

#include "engine/input/Input.h"
#include "engine/ui/PointerEvents.h"

namespace engine {

class CanvasPart;

/// Leads pointers, the wheel and keys to what they meet in the interface; what meets nothing there is left to the map.
class EventSystem final : public InputReceiver {
public:
    static EventSystem& Main();

    SceneObject* OnPointerDown(const Pointer& pointer) override;
    void OnPointerMoved(const Pointer& pointer) override;
    void OnPointerUp(const Pointer& pointer, bool cancelled) override;
    bool OnWheel(Vector2 position, Vector2 notches) override;
    void OnText(std::string_view utf8) override;
    void OnKey(Key key, bool withControl, bool withShift) override;
    std::optional<Vector2> ScreenPlaceOf(const SceneObject& object) const override;

    /// What was touched last, and has the keyboard.
    SceneObject* Selected() const { return selected_.Get(); }
    void Select(SceneObject* object);
    /// Clicks an object from code, as the Enter key does.
    static void Submit(SceneObject& object);

    /// Whether a tap on it would reach it now. It would not when something lies over it, such as a question.
    bool CanBeTouched(const SceneObject& object) const;
    /// Whether the press repeated another one too soon to be meant for what was under it by then.
    bool HasIgnored(const Pointer& press) const { return press.pressTime == ignoredAt_; }
    /// For one moment: whether a pointer there would stay in the interface.
    static bool IsOverInterface(Vector2 pixel);
    /// Says which presses on the interface are meant for the map behind it, until it is taken away with an empty one.
    using MapFilter = std::function<bool(const Pointer& press, const SceneObject& object)>;
    void SetMapFilter(MapFilter filter) { mapFilter_ = std::move(filter); }

private:
    /// Where one pointer is and what it does.
    struct Track {
        PointerEvent event;
        Handle<SceneObject> hovered, pressed, dragged;
    };
    Track& TrackOf(const Pointer& pointer);
    bool IsAgain(const Pointer& press) const;
    bool IsSurprise(const CanvasPart* under) const;
    void Hover(Track& track, SceneObject* object);
    static SceneObject* FindDragged(SceneObject* first, Vector2 way);
    void BeginDrag(Track& track);

    std::vector<Track> tracks_;
    Pointer lastPress_;      // the last that counted; "on the map" where nothing listened to it
    double ignoredAt_ = -1;  // when the last one was pressed that did not
    double burstBegan_ = 0;  // with the first of the quick presses; one of them may have missed
    MapFilter mapFilter_;
    Handle<SceneObject> selected_;
};

}  // namespace engine
