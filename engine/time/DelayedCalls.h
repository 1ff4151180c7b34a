#pragma once
#include <functional>
#include <optional>

namespace engine {

class Component;

/// Calls that are due at a moment of game time, in the order of their moments. A repeating call keeps its beat and is
/// called at most once a frame: beats that a long frame has swallowed are not made up.
class DelayedCalls {
public:
    /// Without an interval the call is made once.
    static void Add(const Component* owner, float after, std::optional<float> interval, std::function<void()> call);
    static void Cancel(const Component* owner);
    static void Run();
};

}  // namespace engine
