#pragma once
#include <optional>
#include <set>
#include <tuple>
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"

namespace game {

class GameContext;
class GameEntity;

/// Which tiles a kingdom has, and what stands there. The castle comes first, then the land as it grew.
class KingdomPlan {
public:
    KingdomPlan(GameContext& game, int tiles);

    const OrderedMap<HexCoord, BuildingType>& Buildings() const { return buildings_; }

private:
    // Land.
    void Grow(size_t tiles);
    void Claim(HexCoord place);
    bool IsClaimable(const GameEntity* cell) const;
    /// Leads a bridge or tunnel to land that cannot be reached otherwise.
    bool Cross(size_t tilesLeft);
    void PlaceConnector(TerrainType terrain);
    void KeepWayOn();

    // Buildings.
    void PlaceStores();
    bool Place(BuildingType kind, HexCoord around, int reach);
    int Suitability(BuildingType kind, HexCoord place) const;
    bool IsFree(HexCoord place) const;
    bool HasWithin(BuildingType kind, HexCoord around, int reach) const;
    bool CouldStandWithin(BuildingType kind, HexCoord around, int reach) const;
    void BringResource(ResourceType resource, HexCoord place);
    GameEntity* DepositOf(ResourceType resource) const;
    void FillTheRest();

    GameEntity* At(HexCoord place) const;
    TerrainType TerrainAt(HexCoord place) const;

    GameContext& game_;
    const HexCoord castle_;
    OrderedMap<HexCoord, BuildingType> buildings_;
    std::set<std::tuple<int, int, int, int>> frontier_;  // cost, age, x, y
    int age_ = 0;
    std::optional<HexCoord> wayOn_;
};

}  // namespace game
