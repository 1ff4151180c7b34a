#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"

namespace engine {

/// Plays a text of taps, drags and key presses into the window's own queue of events: whatever reads them meets real
/// input. One order a line, one after another; a line that begins with # is a comment.
///
///     tap 360 640                  places are pixels from the upper left corner, as in a picture,
///     tap ClaimView/claim          or an object, which is waited for
///     hold 360 640 0.5             for seconds
///     drag 100 640 600 640 0.3     from, to, seconds
///     pinch 360 640 200 400 0.5    middle, distance of the fingers before and after, seconds
///     click 360 640                with the mouse
///     point 360 640                moves the mouse
///     wheel 3                      notches, up positive, where the mouse is
///     key Back                     or Enter, Tab, Backspace, Delete, Left, Right, Up, Down, or a character
///     type Hello                   the rest of the line
///     wait 0.5                     seconds, or an object
///     sleep 86400                  seconds that pass at once, as if the machine had slept
///     picture shot.png             saves what can be seen
///     show DailyRewardView         opens a view of the game, or shows any template
class InputScript {
public:
    /// Throws when a line cannot be read; the message names it. A view that is named here is opened first.
    explicit InputScript(std::string_view text, std::string_view view = "");

    /// How the game opens what "show" names; answers false as long as it cannot.
    static void SetShow(std::function<bool(std::string_view name)> show);

    /// Called once a frame, before the input is read.
    void Step(float seconds);
    /// All orders are played, or one went wrong.
    bool IsDone() const { return next_ == orders_.size() || !problem_.empty(); }
    /// What went wrong, with its line; empty when nothing did.
    const std::string& Problem() const { return problem_; }
    /// What the next order waits for, with its line; empty when it waits for nothing.
    std::string Missing() const;

private:
    enum class Phase { Begin, Between, End };
    struct Order {
        int line = 0;  // of the script; 0 for the view that is opened first
        void (*play)(const Order& order, Phase phase, float share) = nullptr;
        std::string object;            // must be there before the order begins
        std::optional<Vector2> place;  // a pixel; the object's when none is given
        std::string text;              // a key or what is typed
        std::string view;              // is opened before the order begins
        std::vector<float> numbers;
        float length = 0;  // seconds
    };
    struct Verb;
    static const Verb kVerbs[];

    static Order Parse(std::string_view text);

    std::vector<Order> orders_;
    size_t next_ = 0;
    bool hasBegun_ = false;
    float time_ = 0;  // since the order began, or since its object is awaited
    std::string problem_;
};

}  // namespace engine
