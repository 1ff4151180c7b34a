#include "game/lib/Guid.h"

#include <random>

#include "engine/base/Random.h"
#include "engine/storage/Files.h"

namespace game {

std::string NewGuid() {
    // What is kept may meet others that began with the same seed: at a server, as the same player's.
    engine::Random own(std::random_device{}());
    engine::Random& random = engine::Files::IsDataKept() ? own : engine::Random::Main();
    std::string guid = "xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx";
    for (char& c : guid) {
        const int digit = random.Below(16);
        if (c == 'x') c = "0123456789abcdef"[digit];
        if (c == 'y') c = "89ab"[digit % 4];
    }
    return guid;
}

}  // namespace game
