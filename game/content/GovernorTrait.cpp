/*
 * Rounds the range of a trait's multiplier, finds the buildings that its filters reach and names
 * its fields for the schema.
 */
#include "game/content/GovernorTrait.h"

#include <algorithm>

#include "game/content/BuildingPlaces.h"
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/lib/MathTools.h"
#include "game/lib/Schema.h"

namespace game {

// Rounded first, then raised to the floor: 1.26 gives 1.3, while 1.04 gives 1.0 and so 1.1.
float GovernorTrait::GetMin() const { return static_cast<float>(std::max(MathTools::Round(Min, 0.1), 1.1)); }
float GovernorTrait::GetMax() const { return static_cast<float>(MathTools::Round(Max, 0.1)); }

std::vector<BuildingType> GovernorTrait::AffectedBuildings() const {
    if (Effect != EffectType::Production && Effect != EffectType::Transport) return {};
    std::vector<BuildingType> buildings;
    // Applies to buildings from both filters, so one named outright is still dropped when the
    // effect cannot touch it. A building that both filters reach is kept once, at its first place,
    // with those of the terrains first.
    const auto add = [&](BuildingType type) {
        const bool isAffected = Effect == EffectType::Transport
                                    ? BalanceTools::IsCollectorBuilding(type)
                                    : BalanceTools::ProducedResource(type) != ResourceType::Count;
        if (isAffected && std::ranges::find(buildings, type) == buildings.end()) buildings.push_back(type);
    };
    for (const TerrainType terrain : TerrainFilter)
        std::ranges::for_each(GameRules::GetBuildingsForTerrain(terrain), add);
    std::ranges::for_each(BuildingFilter, add);
    return buildings;
}

void GovernorTrait::Describe(Schema& d) {
    d("Min", Min);
    d("Median", Median);
    d("Max", Max);
    d("MapTier", MapTier);
    d("Effect", Effect);
    d("Tf", TerrainFilter);
    d("Bf", BuildingFilter);
}

}  // namespace game
