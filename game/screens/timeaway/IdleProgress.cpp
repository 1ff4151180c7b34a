#include "game/screens/timeaway/IdleProgress.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/governors/GovernorTools.h"

namespace game {
namespace {

/// Where the gains of a building go; none when they serve nothing that the player looks at.
ResourceList* PlaceFor(IdleProgress& progress, Contexts& contexts, const GameEntity& cell, HexCoord place) {
    using enum BuildingType;
    const BuildingType type = cell.building().Data;
    if (!cell.isPlayerOwned()) return type == VillageCenter ? &progress.villages[place] : nullptr;
    switch (type) {
        case FoodStore:
        case Stockpile:
        case Library:
        case Castle:
            return &progress.storage;
        case University:
            return &progress.research;
        case Academy:
            return GovernorTools::GetGovernorInTraining(contexts, cell) ? &progress.academies[place] : nullptr;
        default:
            return nullptr;
    }
}

}  // namespace

IdleProgress IdleProgress::Of(Contexts& contexts, const FastforwardResultEvent& result, bool doubled) {
    IdleProgress progress;
    for (const auto& [place, amounts] : result.ResourcesTransportedPerCell) {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, place);
        if (!cell || !cell->hasBuilding()) continue;
        if (ResourceList* gain = PlaceFor(progress, contexts, *cell, place)) gain->AddResources(amounts);
    }

    const auto finish = [doubled](ResourceList& gain) {
        ResourceTools::SummarizeVirtualInPlace(gain);
        if (doubled) gain.Multiply(2);
    };
    finish(progress.storage);
    finish(progress.research);
    for (auto& [place, gain] : progress.academies) finish(gain);
    for (auto& [place, gain] : progress.villages) finish(gain);
    for (const ResourceType type : {ResourceType::Food, ResourceType::Wood, ResourceType::Science})
        if (progress.storage[type] < 0) progress.storage.SetResource(type, 0);
    return progress;
}

}  // namespace game
