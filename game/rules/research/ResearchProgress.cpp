#include "game/rules/research/ResearchProgress.h"

#include <algorithm>
#include <limits>

#include "game/content/Advancement.h"
#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/Text.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

ResearchProgress::Rate ResearchProgress::GetResearchPerSecond(ResourceCollectorsContext& resourceCollectors) {
    Rate rate;
    if (!resourceCollectors.hasResourceTransportEconomyResult()) return rate;
    const auto& result = resourceCollectors.resourceTransportEconomyResult().Data;
    if (!result) return rate;
    for (const EconomyNetworkNode& node : result->WithoutBacklog.Buildings) {
        if (node.BuildingType != BuildingType::University) continue;
        const double science = node.GetSurplusForResourceCategory(ResourceType::Science);
        rate.perSecond += science;
        if (science > 0) ++rate.universities;
    }
    return rate;
}

double ResearchProgress::GetActiveResearchTimeLeftSeconds(Contexts& contexts) {
    const GameMetaStateEntity* const active = TechStateTools::GetActiveResearch(*contexts.gameMetaState);
    if (!active || TechStateTools::IsComplete(contexts, active->techStateInfo().Id))
        return std::numeric_limits<double>::infinity();
    const TechStateInfo& research = active->techStateInfo();
    const int next = TechStateTools::GetCurrentLevel(contexts, research.Id) + 1;
    return EconomyUtils::GetResourcePayTimeleftSeconds(
        BalanceTools::GetResearchCost(research.Id, next), research.Paid,
        GetResearchPerSecond(*contexts.resourceCollectors).perSecond, ResourceType::Science);
}

float ResearchProgress::GetResearchPercentCompleted(const ResourceList& cost, const ResourceList& paid) {
    double sum = 0;
    int count = 0;
    for (const auto& [type, amount] : cost) {
        if (amount == 0) continue;
        sum += std::min(1.0, paid[type] / amount);
        ++count;
    }
    return count == 0 ? 1 : static_cast<float>(sum / count);
}

std::string ResearchProgress::GetCurrentResearchNameAndLevel(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (const GameMetaStateEntity* const active = TechStateTools::GetActiveResearch(meta))
        return GetCurrentResearchNameAndLevel(contexts, active->techStateInfo().Id);
    // One that ended with its last level does not go on.
    const bool isPaused =
        meta.hasTechResearchLastActive() && !TechStateTools::IsComplete(contexts, meta.techResearchLastActive().Id);
    if (!isPaused) return T("Research/NoActiveResearch");
    return GetCurrentResearchNameAndLevel(contexts, meta.techResearchLastActive().Id) + " (" + T("Research/Paused") +
           ")";
}

std::string ResearchProgress::GetCurrentResearchNameAndLevel(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = TechStateTools::GetTech(techId);
    return T("Research/TechNameLvl", tech ? tech->Name(techId) : techId,
             TechStateTools::GetCurrentLevel(contexts, techId) + 1);
}

}  // namespace game
