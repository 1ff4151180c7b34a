#pragma once
#include <string>

#include "engine/base/Math.h"
#include "game/lib/Enums.h"

namespace game {

/// The pictures of goods, land and buildings, and the tags that show them inside a text. A picture is known by its
/// name, which is empty for one that there is not. Main thread only.
namespace Res {

/// Folders of pictures, as messages name them.
inline constexpr std::string_view RESSPRITES = "ResSprites/", TILESPRITES = "TileSprites/";

inline constexpr engine::Color GREEN_BUTTON_COLOR{0.49f, 0.87f, 0.16f, 1};
inline constexpr engine::Color BLUE_BUTTON_COLOR{0.27f, 0.74f, 0.87f, 1};
inline constexpr engine::Color RED_BUTTON_COLOR{0.55f, 0.08f, 0, 1};

/// The templates that the world loads by the names of these values.
using Names = Res_Names;

const std::string& ResTypeToSprite(ResourceType type);
const std::string& TerrainTypeToSprite(TerrainType type);
const std::string& BuildingTypeToSprite(BuildingType type);

const std::string& GetCartSprite();
const std::string& GetAllClassCartSprite();
const std::string& GetPlusIconSprite();
const std::string& GetProductionSprite();
const std::string& GetAllClassProductionSprite();
const std::string& GetRefinementSprite();
const std::string& GetAllClassRefinementSprite();

/// "[Ink]" for a resource without a picture.
const std::string& ResTypeToRichText(ResourceType type);
constexpr std::string_view GetCartRichText() { return "<sprite name=cart>"; }
constexpr std::string_view GetProductionRichText() { return "<sprite name=production>"; }
constexpr std::string_view GetRefinementRichText() { return "<sprite name=refinement>"; }
constexpr std::string_view PremiumToRichText() { return "<sprite name=\"premium\">"; }
constexpr std::string_view PrestigeToRichText() { return "<sprite name=\"prestige\">"; }
constexpr std::string_view LandHexToRichText() { return "<sprite name=land>"; }

}  // namespace Res
}  // namespace game
