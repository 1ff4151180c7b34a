#pragma once
#include <string>
#include <string_view>

namespace game {

// In the player's language.

namespace GovernorTraitExt {

std::string GetTraitName(const std::string& traitId);
/// The buildings that the trait acts on, by what they serve; empty under content without governors. A trait that the
/// content does not have is an error.
std::string TraitIdToDesc(const std::string& traitId);

}  // namespace GovernorTraitExt

namespace GovernorTexts {

/// "Gifted"
std::string DegreeName(int degree);
/// For <color=...>.
std::string DegreeColorTag(int degree);

// Of tools for traits: what they are called and what they do. An id that names no tool is an error.
std::string ToolName(std::string_view productId);
std::string_view ToolSprite(std::string_view productId);
/// How often it rolls, and whether all traits.
std::string ToolValue(std::string_view productId);
std::string ToolDescription(std::string_view productId);

}  // namespace GovernorTexts
}  // namespace game
