#include "game/screens/settings/PlayerNames.h"

namespace game {

std::string CleanPlayerName(std::string_view name) {
    std::string clean;
    int characters = 0;
    for (const char byte : name) {
        const auto value = static_cast<unsigned char>(byte);
        if (value < ' ' || value == 0x7F) continue;
        const bool beginsCharacter = (value & 0xC0) != 0x80;
        if (beginsCharacter && ++characters > kLongestPlayerName) break;
        clean += byte;
    }
    return clean;
}

}  // namespace game
