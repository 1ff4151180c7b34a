#pragma once
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;

/// How high the buildings of a planned kingdom stand: the farther from the castle, the younger, but no converter higher
/// than its inputs carry. Research must have its levels before.
class KingdomLevels {
public:
    KingdomLevels(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings);

    int Of(HexCoord place) const { return levels_.at(place); }

private:
    int ByAge(BuildingType kind, HexCoord place) const;
    /// The highest level up to `wanted` that the producers around it can feed.
    int CarriedLevel(BuildingType kind, HexCoord place, int wanted) const;
    /// What the producers around a converter have for it, when each gives all converters around it the same.
    double SupplyFor(HexCoord place, ResourceType input) const;
    double TechBoost(BuildingType kind) const;

    Contexts& contexts_;
    const OrderedMap<HexCoord, BuildingType>& buildings_;
    OrderedMap<HexCoord, int> levels_;
};

}  // namespace game
