#pragma once
#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "tests/game/World.h"

namespace game {

template <NamedEnum E>
void PrintTo(const E& value, std::ostream* out) {
    *out << NameOf(value);
}

/// Fails when an exception was logged in its lifetime.
class NoExceptions {
public:
    ~NoExceptions() { EXPECT_EQ(engine::Log::ExceptionCount(), before_); }

private:
    const int before_ = engine::Log::ExceptionCount();
};

/// A world in which nothing may throw.
class Realm : NoExceptions, public World {
public:
    using World::World;
};

}  // namespace game
