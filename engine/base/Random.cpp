#include "engine/base/Random.h"

namespace engine {

Random& Random::Main() {
    static Random random(1);
    return random;
}

}  // namespace engine
