#include "game/lib/SceneObjectExt.h"

#include <cmath>

namespace game {

void SceneObjectExt::Reset(engine::SceneObject& object) {
    object.SetLocalScale({1, 1, 1});
    object.SetLocalPosition({});
    object.SetLocalRotation({});
}

std::string SceneObjectExt::ToHexString(engine::Color color) {
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    std::string text = "#";
    for (const float channel : {color.r, color.g, color.b}) {
        const auto value = static_cast<size_t>(std::lrint(engine::Clamp01(channel) * 255));
        (text += kDigits[value >> 4]) += kDigits[value & 15];
    }
    return text;
}

}  // namespace game
