#include "game/rules/devtools/KingdomPlan.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/lib/Spiral.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

using enum BuildingType;
using GridExt::DistanceToPoint;

namespace {

constexpr int kConverterReach = 2, kCentreSpacing = 5, kLongestConnector = 3;
constexpr int kUnsuitable = -1;

/// What the player can build and the map has a place for, the simple things first.
std::vector<BuildingType> Kinds() {
    std::vector<BuildingType> kinds = BuildingTypeIter::Types();
    std::erase_if(kinds, [](BuildingType type) {
        return type == Settlement || type == Castle || BuildingTypeTools::IsLandConnector(type) ||
               BalanceTools::IsGlobalResourceProvider(type) || !GameRules::IsUpgradableBuilding(type) ||
               TechStateTools::IsBuildingNotImplementedYet(type) || !BalanceTools::Data().BuildCostBaseTable.Find(type);
    });
    // What no research unlocks is as simple as the first of those.
    std::ranges::stable_sort(kinds, {},
                             [](BuildingType type) { return std::max(1, TechStateTools::GetBuildingTechTier(type)); });
    return kinds;
}

/// Where a converter's inputs are made.
std::vector<BuildingType> SuppliersOf(BuildingType kind) {
    std::vector<BuildingType> suppliers;
    const ResourceConverterInfo* converter = BalanceTools::Data().ResourceConverterTable.Find(kind);
    if (!converter) return suppliers;
    for (const auto& [resource, amount] : converter->ConsumptionPerSecond) {
        const auto makes = [resource](BuildingType type) { return BalanceTools::ProducedResource(type) == resource; };
        const auto found = std::ranges::find_if(BuildingTypeIter::Types(), makes);
        if (amount > 0 && found != BuildingTypeIter::Types().end()) suppliers.push_back(*found);
    }
    return suppliers;
}

}  // namespace

KingdomPlan::KingdomPlan(GameContext& game, int tiles) : game_(game), castle_(GridEntityExt::GetCastlePos(game)) {
    Grow(static_cast<size_t>(tiles));
    PlaceConnector(TerrainType::Water);
    PlaceConnector(TerrainType::Mountain);
    KeepWayOn();
    PlaceStores();
    for (const BuildingType kind : Kinds()) Place(kind, castle_, game_.terrainData().Radius * 2);
    FillTheRest();
}

GameEntity* KingdomPlan::At(HexCoord place) const { return GridEntityExt::GetGridEntitySafe(game_, place); }

TerrainType KingdomPlan::TerrainAt(HexCoord place) const {
    const GameEntity* cell = At(place);
    return cell && cell->hasTerrain() ? cell->terrain().Type : TerrainType::Count;
}

void KingdomPlan::Grow(size_t tiles) {
    Claim(castle_);
    buildings_[castle_] = Castle;
    while (buildings_.size() < tiles) {
        if (frontier_.empty() && !Cross(tiles - buildings_.size())) return;
        const auto [cost, age, x, y] = *frontier_.begin();
        frontier_.erase(frontier_.begin());
        if (!buildings_.contains({x, y})) Claim({x, y});
    }
}

void KingdomPlan::Claim(HexCoord place) {
    constexpr int kDetour = 3;  // water and mountains are worth less than land
    const GameEntity& cell = *At(place);
    buildings_[place] = GameRules::IsPermanentMapBuilding(cell) ? cell.building().Data : Settlement;
    if (LandConnectors::IsNeededOn(TerrainAt(place))) return;
    for (const HexCoord step : GridExt::NEIGHBOURS) {
        const HexCoord next = place + step;
        if (buildings_.contains(next) || !IsClaimable(At(next))) continue;
        const int cost =
            2 * DistanceToPoint(castle_, next) + (LandConnectors::IsNeededOn(TerrainAt(next)) ? kDetour : 0);
        frontier_.emplace(cost, age_++, next.x, next.y);
    }
}

bool KingdomPlan::IsClaimable(const GameEntity* cell) const {
    if (!cell || !cell->hasTerrain() || GameRules::IsBlockerTerrain(*cell)) return false;
    if (cell->terrain().Type >= TerrainType::Count) return false;
    return !cell->hasBuilding() || GameRules::IsPermanentMapBuilding(*cell);
}

bool KingdomPlan::Cross(size_t tilesLeft) {
    for (const auto& [place, kind] : buildings_) {
        if (LandConnectors::IsNeededOn(TerrainAt(place))) continue;
        for (const HexCoord step : GridExt::NEIGHBOURS) {
            const TerrainType terrain = TerrainAt(place + step);
            if (!LandConnectors::IsNeededOn(terrain)) continue;
            std::vector<HexCoord> pieces;
            HexCoord next = place + step;
            while (pieces.size() <= kLongestConnector && TerrainAt(next) == terrain && IsClaimable(At(next))) {
                pieces.push_back(next);
                next = next + step;
            }
            const bool isNewLand =
                !buildings_.contains(next) && IsClaimable(At(next)) && !LandConnectors::IsNeededOn(TerrainAt(next));
            if (!isNewLand || pieces.size() > kLongestConnector || pieces.size() >= tilesLeft) continue;
            const BuildingType connector = LandConnectors::GetConnectorFromTo(terrain, pieces.front(), place);
            for (const HexCoord piece : pieces) buildings_[piece] = connector;
            frontier_.emplace(0, age_++, next.x, next.y);
            return true;
        }
    }
    return false;
}

void KingdomPlan::PlaceConnector(TerrainType terrain) {
    const auto isLand = [this](HexCoord place) {
        return buildings_.contains(place) && !LandConnectors::IsNeededOn(TerrainAt(place));
    };
    for (auto& [place, kind] : buildings_) {
        if (TerrainAt(place) == terrain && BuildingTypeTools::IsLandConnector(kind)) return;
    }
    for (const bool wantsBothEnds : {true, false}) {
        for (auto& [place, kind] : buildings_) {
            if (TerrainAt(place) != terrain || kind != Settlement) continue;
            for (const HexCoord step : GridExt::NEIGHBOURS) {
                if (!isLand(place + step) || (wantsBothEnds && !isLand(place - step))) continue;
                kind = LandConnectors::GetConnectorFromTo(terrain, place, place + step);
                return;
            }
        }
    }
}

/// One tile stays empty for a bridge or tunnel to land that is not reached otherwise.
void KingdomPlan::KeepWayOn() {
    const auto isOwnLand = [this](HexCoord place) {
        return buildings_.contains(place) && !LandConnectors::IsNeededOn(TerrainAt(place));
    };
    const auto isCutOff = [&](HexCoord place) {
        const bool isLand = IsClaimable(At(place)) && !LandConnectors::IsNeededOn(TerrainAt(place));
        return isLand && !buildings_.contains(place) &&
               std::ranges::none_of(GridExt::NEIGHBOURS, [&](HexCoord step) { return isOwnLand(place + step); });
    };
    for (const auto& [place, kind] : buildings_) {
        if (kind != Settlement || !LandConnectors::IsNeededOn(TerrainAt(place))) continue;
        const bool isWayOn = std::ranges::any_of(GridExt::NEIGHBOURS, [&, place = place](HexCoord step) {
            return isOwnLand(place - step) && isCutOff(place + step);
        });
        if (!isWayOn) continue;
        wayOn_ = place;
        return;
    }
}

/// A granary, a stockpile and a library side by side, wherever that brings most land into the reach of their carts.
void KingdomPlan::PlaceStores() {
    constexpr std::ptrdiff_t kWorthIt = 6;  // tiles
    const int reach = BalanceTools::BuildingCollectionDistance(FoodStore) - 1;
    std::vector<HexCoord> farOff;
    for (const auto& [place, kind] : buildings_) farOff.push_back(place);
    for (;;) {
        std::ptrdiff_t most = 0;
        HexCoord middle;
        for (const auto& [place, kind] : buildings_) {
            if (!IsFree(place) || TerrainAt(place) != TerrainType::Grassland) continue;
            const auto count = std::ranges::count_if(
                farOff, [&, place = place](HexCoord tile) { return DistanceToPoint(place, tile) <= reach; });
            if (count <= most) continue;
            most = count;
            middle = place;
        }
        if (most == 0 || (most < kWorthIt && farOff.size() < buildings_.size())) return;
        std::erase_if(farOff, [&](HexCoord tile) { return DistanceToPoint(middle, tile) <= reach; });
        for (const BuildingType store : {FoodStore, Stockpile, Library}) Place(store, middle, 2);
    }
}

bool KingdomPlan::Place(BuildingType kind, HexCoord around, int reach) {
    int best = kUnsuitable;
    HexCoord where;
    for (const HexCoord step : GridExt::Spiral(reach + 1)) {
        const int suitability = Suitability(kind, around + step);
        if (suitability <= best) continue;
        best = suitability;
        where = around + step;
    }
    if (best == kUnsuitable) return false;
    buildings_[where] = kind;
    BringResource(GameRules::RareResourceForBuilding(kind), where);
    for (const BuildingType supplier : SuppliersOf(kind)) {
        if (!HasWithin(supplier, where, kConverterReach)) Place(supplier, where, kConverterReach);
    }
    return true;
}

int KingdomPlan::Suitability(BuildingType kind, HexCoord place) const {
    if (!IsFree(place) || TerrainAt(place) != GameRules::GetTerrainForBuilding(kind)) return kUnsuitable;
    const GameEntity& cell = *At(place);
    const ResourceType needed = GameRules::RareResourceForBuilding(kind);
    const ResourceType held = cell.hasRareResource() ? cell.rareResource().Type : ResourceType::Count;
    if (held != needed && (held != ResourceType::Count || !DepositOf(needed))) return kUnsuitable;
    if (kind == VillageCenter) {
        for (const GameEntity* other : game_.GetGroup(GameMatcher::Building)->GetEntities()) {
            const bool isNear = DistanceToPoint(GridEntityExt::GetCellPosition(*other), place) < kCentreSpacing;
            if (other->building().Data == VillageCenter && isNear) return kUnsuitable;
        }
    }
    int suppliers = 0;
    for (const BuildingType supplier : SuppliersOf(kind)) {
        suppliers += HasWithin(supplier, place, kConverterReach) || CouldStandWithin(supplier, place, kConverterReach);
    }
    return 2 * suppliers + (needed != ResourceType::Count && held == needed ? 1 : 0);
}

bool KingdomPlan::IsFree(HexCoord place) const {
    const BuildingType* kind = buildings_.Find(place);
    return kind && *kind == Settlement && place != wayOn_;
}

bool KingdomPlan::HasWithin(BuildingType kind, HexCoord around, int reach) const {
    return std::ranges::any_of(GridExt::Spiral(reach + 1), [&](HexCoord step) {
        const BuildingType* other = buildings_.Find(around + step);
        return other && *other == kind;
    });
}

bool KingdomPlan::CouldStandWithin(BuildingType kind, HexCoord around, int reach) const {
    return std::ranges::any_of(GridExt::Spiral(reach + 1).subspan(1), [&](HexCoord step) {
        return IsFree(around + step) && TerrainAt(around + step) == GameRules::GetTerrainForBuilding(kind);
    });
}

/// A cell that holds the resource, and no building that needs it.
GameEntity* KingdomPlan::DepositOf(ResourceType resource) const {
    for (GameEntity* cell : game_.GetGroup(GameMatcher::RareResource)->GetEntities()) {
        const BuildingType* kind = buildings_.Find(GridEntityExt::GetCellPosition(*cell));
        const bool isUsed = cell->hasBuilding() || (kind && *kind != Settlement);
        if (cell->rareResource().Type == resource && !isUsed) return cell;
    }
    return nullptr;
}

/// The map's deposits may lie outside the kingdom.
void KingdomPlan::BringResource(ResourceType resource, HexCoord place) {
    if (resource == ResourceType::Count || At(place)->hasRareResource()) return;
    DepositOf(resource)->RemoveRareResource();
    At(place)->AddRareResource(resource);
}

/// Whatever the land gives by itself, in turn. A few tiles stay empty.
void KingdomPlan::FillTheRest() {
    constexpr int kTilesForAnEmptyOne = 8;
    OrderedMap<TerrainType, std::vector<BuildingType>> simple;
    for (const BuildingType kind : Kinds()) {
        const bool isSimple = BalanceTools::ProducedResource(kind) != ResourceType::Count &&
                              !BalanceTools::IsConverter(kind) &&
                              GameRules::RareResourceForBuilding(kind) == ResourceType::Count;
        if (isSimple) simple[GameRules::GetTerrainForBuilding(kind)].push_back(kind);
    }
    int count = 0;
    for (auto& [place, kind] : buildings_) {
        const std::vector<BuildingType>* choice = simple.Find(TerrainAt(place));
        if (!IsFree(place) || !choice || At(place)->hasRareResource()) continue;
        if (++count % kTilesForAnEmptyOne != 0) kind = (*choice)[static_cast<size_t>(count) % choice->size()];
    }
}

}  // namespace game
