#include "game/lib/Guid.h"

#include "engine/base/Random.h"

namespace game {

std::string NewGuid() {
    std::string guid = "xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx";
    for (char& c : guid) {
        const int digit = engine::Random::Main().Below(16);
        if (c == 'x') c = "0123456789abcdef"[digit];
        if (c == 'y') c = "89ab"[digit % 4];
    }
    return guid;
}

}  // namespace game
