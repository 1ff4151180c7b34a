#pragma once
#include "engine/time/Routine.h"

namespace engine {

class Component;

/// All running routines. They resume in the order in which they were started. Components start theirs themselves;
/// a routine without an owner ends only by itself.
class Routines {
public:
    static RoutineId Start(Routine routine, const Component* owner = nullptr);
    static void Stop(RoutineId routine);
    static void StopAll(const Component* owner);
    static bool IsRunning(RoutineId routine);

    /// Resumes all routines whose wait is over, once in a frame.
    static void RunFrame();
    static void RunEndOfFrame();
};

}  // namespace engine
