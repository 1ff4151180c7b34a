#pragma once
#include <memory>
#include <type_traits>

#include "game/entities/ReactiveSystem.h"
#include "game/entities/Systems.h"

namespace game {

class Contexts;
class FreezableFeature;

/// What the tree of systems offers to a system that is being made. Most take the contexts alone.
struct SystemPlace {
    Contexts& contexts;
    FreezableFeature& simulation;  // for those that tear it down and initialise it again
    bool loadSaveEnabled;
};

template <class System>
std::unique_ptr<ISystem> MakeSystem(const SystemPlace& place);

/// Stands behind a system's class, at the end of its file, and gives the system its place in the tree (SystemTree.cpp):
///
///     class InitCurrentTimeSystem : public IInitializeSystem { ... };
///     SYSTEM(InitCurrentTimeSystem)
#define SYSTEM(Name)                                                      \
    template <>                                                           \
    std::unique_ptr<ISystem> MakeSystem<Name>(const SystemPlace& place) { \
        return NewSystem<Name>(place);                                    \
    }

/// The constructor takes the place, the contexts or nothing.
template <class System>
std::unique_ptr<ISystem> NewSystem(const SystemPlace& place) {
    if constexpr (std::is_constructible_v<System, const SystemPlace&>) {
        return std::make_unique<System>(place);
    } else if constexpr (std::is_constructible_v<System, Contexts&>) {
        return std::make_unique<System>(place.contexts);
    } else {
        return std::make_unique<System>();
    }
}

}  // namespace game
