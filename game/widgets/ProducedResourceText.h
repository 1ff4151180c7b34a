#pragma once
#include <string>

#include "game/lib/ResourceList.h"

namespace game {

class GameEntity;

namespace EconomyUtils {

/// The sign of the first resource that is made, for a text; empty when nothing is.
std::string GetProducedResourceRichText(const ResourceList& production);
std::string GetProducedResourceRichText(const GameEntity& cell);

}  // namespace EconomyUtils
}  // namespace game
