#pragma once
#include <array>
#include <cstdint>
#include <cstring>
#include <functional>
#include <type_traits>

#include "engine/base/Handle.h"
#include "engine/base/Math.h"
#include "engine/time/Routine.h"
#include "engine/tween/Course.h"

namespace engine {

class SceneObject;

enum class Loop : uint8_t {
    Restart,
    Yoyo,         // there and back, each way one loop
    Incremental,  // each loop goes on where the last one ended
};

/// How a tween reaches the value that it changes; Tween::To fills it.
struct TweenedValue {
    void (*access)(const void* accessors, Course::Lanes& value, bool write) = nullptr;
    alignas(8) std::array<std::byte, 40> accessors;
    Course::Kind kind = Course::Kind::Plain;
};

/// Names a running change of a value over time:
///
///     Tween::Scale(panel, {1, 1, 1}, 0.4f).Ease(Ease::OutBack).Delay(0.1f).OnComplete([this] { Open(); });
///     Tween::To(bar, &Picture::FillAmount, &Picture::SetFillAmount, 1, 1.5f).Id(this);
///
/// A tween moves from the next frame on, and reads its start value when its delay has passed.
/// Several may change one value; the latest wins the frame. It ends without a word when its target, or the object that
/// is its id, is destroyed. This name keeps nothing alive: once the tween has ended, its calls do nothing. Used by the
/// main thread alone.
class Tween {
public:
    Tween() = default;

    /// Changes what `get` reads and `set` writes: members of the target, or functions that take it (and the value).
    /// The value is a float or a struct of up to four floats. Without a target there is no tween.
    template <class T, class Get, class Set, class Value = std::decay_t<std::invoke_result_t<Get, T&>>>
    static Tween To(T* target, Get get, Set set, std::type_identity_t<Value> end, float duration);

    /// Of anything with an alpha or a tint.
    template <class T>
    static Tween Fade(T* target, float alpha, float duration);
    template <class T>
    static Tween Tint(T* target, Color color, float duration) {
        return To(target, &T::Tint, &T::SetTint, color, duration);
    }

    static Tween Move(SceneObject* object, Vector3 position, float duration);
    static Tween MoveLocal(SceneObject* object, Vector3 position, float duration);
    static Tween Scale(SceneObject* object, Vector3 scale, float duration);
    static Tween Rotate(SceneObject* object, const Quaternion& localRotation, float duration);
    /// Turns about a local axis, also by more than half a turn.
    static Tween Turn(SceneObject* object, Vector3 axis, float degrees, float duration);

    /// Swings the scale out by the offset and back; see Punch.
    static Tween PunchScale(SceneObject* object, Vector3 offset, float duration);
    static Tween PunchPosition(SceneObject* object, Vector3 offset, float duration);
    /// The offset is in degrees about the three axes.
    static Tween PunchRotation(SceneObject* object, Vector3 degrees, float duration);
    /// Shakes the local position by up to the strength of each axis; see Shake.
    static Tween ShakePosition(SceneObject* object, Vector3 strength, float duration);

    Tween Ease(engine::Ease ease) const;  // OutQuad when nothing is said
    Tween Delay(float seconds) const;
    /// That many times as fast from now on.
    Tween Speed(float factor) const;
    /// A negative count loops for ever.
    Tween Loops(int count, Loop kind = Loop::Restart) const;
    /// The end is meant as a distance from the start.
    Tween Relative() const;
    /// Goes the other way: the value jumps to the given end at once and returns to where it was.
    Tween From() const;
    /// Adds an arc that lifts the second coordinate.
    Tween Jump(float height) const;
    /// The end is an offset to which the value swings out. It does so `vibrato` times a second, at least twice, each
    /// time less, and comes to rest at its start. The elasticity says how far it also swings to the other side.
    Tween Punch(float vibrato = 10, float elasticity = 1) const;
    /// The end is the strength of each coordinate. The value is thrown about `vibrato` times a second, each time less.
    Tween Shake(float vibrato = 10) const;
    /// A second name for Kill and Count, beside the target: any object.
    template <class T>
    Tween Id(T* id) const {
        return SetId(id);
    }
    Tween OnComplete(std::function<void()> call) const;

    /// Also true while it is delayed; false already in its own OnComplete.
    bool IsPlaying() const;
    /// Answers whether it was playing by itself: what is part of a sequence goes on.
    bool Kill() const;
    /// Jumps to the end and runs OnComplete. One that loops for ever only stops.
    void Complete() const;

    enum class Leave { WhereItIs, AtItsEnd };
    /// Ends all tweens whose target or id is the given object, and answers how many. Those that start during the call,
    /// from a callback say, go on.
    static int Kill(const Tracked* targetOrId, Leave leave = Leave::WhereItIs);
    /// The same for the object, all below it, and their components.
    static int KillTree(const SceneObject& object, Leave leave = Leave::WhereItIs);
    static int Count(const Tracked* targetOrId);
    static int CountAll();

    /// Moves every tween on but those that were started since the last call; the application does this once a frame.
    static void Step(float seconds);
    static void KillAll();

    friend bool operator==(Tween, Tween) = default;

private:
    friend class Sequence;

    static Tween Start(Tracked* target, const TweenedValue& value, const Course::Lanes& end, float duration);
    Tween SetId(Tracked* id) const;
    /// Makes a rotation's end an axis whose length is an angle in degrees.
    Tween AsTurn(Vector3 axis) const;

    uint32_t slot_ = 0, serial_ = 0;
};

/// Tweens one after another or side by side, with one end:
///
///     Sequence(this).Append(Tween::Scale(icon, {2, 2, 2}, 0.15f)).Append(Tween::Scale(icon, {1, 1, 1}, 0.15f));
///
/// What is in a sequence belongs to it: it is delayed, repeated, killed and completed with the whole.
class Sequence : public Tween {
public:
    Sequence() = default;
    explicit Sequence(Tracked* owner);

    Sequence Append(Tween tween) const;
    /// Beside the one that was appended last.
    Sequence Join(Tween tween) const;
    Sequence Insert(double atSeconds, Tween tween) const;
    Sequence Wait(float seconds) const;
    Sequence Call(std::function<void()> call) const;
};

/// In a routine: `co_await Finished(Tween::Scale(panel, {}, 0.25f))`.
inline auto Finished(Tween tween) {
    return Until([tween] { return !tween.IsPlaying(); });
}

template <class T, class Get, class Set, class Value>
Tween Tween::To(T* target, Get get, Set set, std::type_identity_t<Value> end, float duration) {
    static_assert(std::is_same_v<Value, float> || std::is_class_v<Value>, "the value is made of floats");
    static_assert(std::is_trivially_copyable_v<Value> && sizeof(Value) <= sizeof(Course::Lanes));
    struct Reach {
        T* target;
        Get get;
        Set set;
    };
    TweenedValue value;
    static_assert(std::is_trivially_copyable_v<Reach> && sizeof(Reach) <= sizeof(value.accessors),
                  "accessors capture only a few pointers and plain values");
    if (!target) return {};

    const Reach reach{target, get, set};
    std::memcpy(value.accessors.data(), static_cast<const void*>(&reach), sizeof(reach));
    value.access = [](const void* accessors, Course::Lanes& lanes, bool write) {
        const Reach& reach = *static_cast<const Reach*>(accessors);
        Value typed{};
        if (write) {
            std::memcpy(static_cast<void*>(&typed), lanes.data(), sizeof(typed));
            std::invoke(reach.set, *reach.target, typed);
        } else {
            typed = std::invoke(reach.get, *reach.target);
            std::memcpy(lanes.data(), &typed, sizeof(typed));
        }
    };
    if (std::is_same_v<Value, Quaternion>) value.kind = Course::Kind::Rotation;
    Course::Lanes lanes{};
    std::memcpy(lanes.data(), &end, sizeof(end));
    return Start(target, value, lanes, duration);
}

template <class T>
Tween Tween::Fade(T* target, float alpha, float duration) {
    if constexpr (requires { target->SetAlpha(alpha); }) {
        return To(target, &T::Alpha, &T::SetAlpha, alpha, duration);
    } else {
        const auto read = [](const T& part) { return part.Tint().a; };
        const auto write = [](T& part, float to) { part.SetTint(part.Tint().WithAlpha(to)); };
        return To(target, read, write, alpha, duration);
    }
}

}  // namespace engine
