#pragma once
#include <string>

#include "engine/base/Math.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// A picture by its name, and the colour in which it is shown.
struct SpriteAndColorAsset {
    std::string Sprite;
    engine::Color Color;
};

/// Pictures and colours that many views share. A scene may bring its own.
class MiscAssetProvider final : public SceneSingleton<MiscAssetProvider> {
public:
    std::string CartSprite = "cart", AllClassCartSprite = "cart";
    std::string ProductionSprite = "production", AllClassProductionSprite = "production";
    std::string RefinementSprite = "refinement", AllClassRefinementSprite = "refinement";
    std::string PlusIconSprite = "add";

    SpriteAndColorAsset Checkmark{"check", engine::Color::Hex(0x8CE63A)};
    SpriteAndColorAsset Locked{"lock", engine::Color::Hex(0xDCC9B6)};
    SpriteAndColorAsset Blocked{"blocked", engine::Color::Hex(0xFF9279)};

    engine::Color SmallUpgradeColor = engine::Color::Hex(0x7CDD29);
    engine::Color BigUpgradeColor = engine::Color::Hex(0xFF9B1C);
    engine::Color LevelTextColor = engine::Color::Hex(0xFFF4E0);
};

}  // namespace game
