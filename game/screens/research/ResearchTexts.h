#pragma once
#include <string>

#include "game/lib/Enums.h"

namespace game {

class Contexts;

/// What the research screens say, in the player's language.
namespace ResearchTexts {

/// The name, and for a refinery what it turns into what.
std::string Headline(const std::string& techId);
/// The land that the technology is about; Count for none.
TerrainType GetTerrain(const std::string& techId);
/// What the technology gives, or what its next level would.
std::string GetDescription(Contexts& contexts, const std::string& techId);

/// Why it cannot be researched now; empty when it can.
std::string GetObstacle(Contexts& contexts, const std::string& techId);
/// A hint for research that runs for weeks; empty for all other.
std::string GetSlowHint(Contexts& contexts, const std::string& techId);

/// A technology's level beside its next. Each text has a line for each row.
struct Comparison {
    std::string rows, current, next;  // nothing comes next before the first level and after the last one
    std::string worth;                // of what a producer makes and needs
};
Comparison Compare(Contexts& contexts, const std::string& techId);

}  // namespace ResearchTexts
}  // namespace game
