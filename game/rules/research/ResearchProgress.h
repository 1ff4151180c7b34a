#pragma once
#include <string>

#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class ResourceCollectorsContext;

/// How far research is, and how fast it goes on.
namespace ResearchProgress {

struct Rate {
    double perSecond = 0;  // Science that the carts bring to universities
    int universities = 0;  // those that get some
};
Rate GetResearchPerSecond(ResourceCollectorsContext& resourceCollectors);

/// Until the next level; infinity when nothing is researched or no Science comes.
double GetActiveResearchTimeLeftSeconds(Contexts& contexts);
/// Of one level, from 0 to 1.
float GetResearchPercentCompleted(const ResourceList& cost, const ResourceList& paid);

/// Of the technology that is researched, or was before the pause.
std::string GetCurrentResearchNameAndLevel(Contexts& contexts);
/// "Farm Lvl 3", with the level being worked on.
std::string GetCurrentResearchNameAndLevel(Contexts& contexts, const std::string& techId);

}  // namespace ResearchProgress
}  // namespace game
