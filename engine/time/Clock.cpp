#include "engine/time/Clock.h"

namespace engine {

Clock& Clock::Main() {
    static Clock clock;
    return clock;
}

}  // namespace engine
