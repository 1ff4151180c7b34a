#pragma once
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"

namespace game {

class Contexts;

/// How high the buildings of a planned kingdom stand: the farther from the castle, the younger; but producers make no
/// more than the stores and converters around them take, and converters take no more than is made for them. Research
/// must have its levels before.
class KingdomLevels {
public:
    KingdomLevels(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings);

    /// 0 for what would get nothing to work with, and for what nobody would fetch: no player builds it there.
    int Of(HexCoord place) const { return levels_.at(place); }

private:
    int ByAge(BuildingType kind, HexCoord place) const;
    /// Who makes what the building at the place collects, as far as its carts drive.
    std::vector<HexCoord> SourcesOf(HexCoord place, ResourceType wanted) const;
    std::vector<HexCoord> Around(HexCoord place, int reach) const;

    // What is asked of producers: by each store the same of all around it, by converters what they need.
    void AskForStore(HexCoord store);
    void AskForInputs(HexCoord converter);
    int LevelToMake(HexCoord place) const;
    /// The highest level, from 0 on, for which the inputs suffice when all converters get their part.
    int CarriedLevel(HexCoord converter) const;

    double Production(HexCoord place, int level) const;
    double Consumption(HexCoord place, int level, ResourceType input) const;
    double TechBoost(BuildingType kind) const;

    Contexts& contexts_;
    const OrderedMap<HexCoord, BuildingType>& buildings_;
    OrderedMap<HexCoord, int> levels_;
    OrderedMap<HexCoord, double> asked_, askedByConverters_;  // of the product, per second
};

}  // namespace game
