#pragma once
#include <string>
#include <string_view>

#include "game/lib/Enums.h"

namespace game::GovernorClassExt {

/// The category that trains the class; only food, material and science have one.
ResourceType ClassToResource(GovernorClass governorClass);
char ClassToCharacter(GovernorClass governorClass);
GovernorClass CharToGovernorClass(char letter);
/// A trait or item of class `All` fits every governor, and no governor is of that class.
bool IsClassMatch(GovernorClass governorClass, GovernorClass other);

/// From the trait's id.
GovernorClass GetTraitClass(std::string_view traitId);
// In the player's language.
std::string GetClassName(GovernorClass governorClass);
/// Empty for an id that names no class.
std::string GetTraitClassName(std::string_view traitId);

}  // namespace game::GovernorClassExt
