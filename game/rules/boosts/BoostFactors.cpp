/*
 * Works out, for one building and one kind of boost, the single number by which the boosts of that
 * kind raise its output or its carts. Both entry points settle the building's type and goods once,
 * then hand Combine a small function that reads the component in question. Combine walks the
 * active boosts with that component, drops what IsOfKind refuses and folds the rest into one
 * number. Where a boost can be limited to buildings or a resource, EffectOn decides whether it
 * reaches the building. Nothing is kept between calls.
 */
#include "game/rules/boosts/BoostFactors.h"

#include <algorithm>
#include <cmath>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Logger.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/boosts/BoostIds.h"

namespace game {

using BoostFactors::Kind;

namespace {

/// How the boosts of a kind are told, by their ids.
struct KindTest {
    bool (*isOfKind)(const std::string& id);
    bool isOnCell;  // or for the whole realm
};
// Indexed by the value of Kind, so the rows must stand in the order of the enum; the assertion
// below checks only how many there are. The two rows without a test are Shrines and Prestige,
// which IsOfKind answers from flags before it looks here.
constexpr KindTest kTests[] = {
    {BoostIds::IsRoyalEdict, true},         {BoostIds::IsGovBoostCastle, true},
    {BoostIds::IsGovBoostVillage, true},    {nullptr, false},
    {BoostIds::IsPermaUpgradeBoost, false}, {BoostIds::IsTechBoost, false},
    {BoostIds::IsAdjacencyBoost, true},     {BoostIds::IsMapBoost, false},
    {BoostIds::IsTimedBoost, false},        {BoostIds::IsAdBoost, false},
    {BoostIds::IsIapBoost, false},          {nullptr, false},
};
static_assert(std::size(kTests) == static_cast<size_t>(Kind::Count));

bool IsOfKind(const GameEntity& boost, const GameEntity& building, Kind kind) {
    if (kind == Kind::Shrines) return boost.hasClaimLandEffect() && boost.isGlobalBoost();
    if (kind == Kind::Prestige) return boost.isPrestigeProductionBoost();
    const KindTest& test = kTests[static_cast<size_t>(kind)];
    // A boost without an id belongs to none of the kinds in the table.
    if (!boost.hasBoostId() || !test.isOfKind(boost.boostId().Data)) return false;
    if (!test.isOnCell) return boost.isGlobalBoost();
    return boost.hasGridPosition() && boost.gridPosition().Data == GridEntityExt::GetCellPosition(building);
}

/// What a boost for some buildings or for one resource brings this building; 0 when it does not reach it. A building
/// that is named twice has it twice.
double EffectOn(double multiplier, const std::vector<BuildingType>& buildings, ResourceType resource, Kind kind,
                BuildingType type, ResourceType goods) {
    // An empty list and a list that holds only `Count` both mean that there is no filter on
    // buildings.
    const bool isForSome = std::ranges::any_of(buildings, [](BuildingType b) { return b != BuildingType::Count; });
    if (isForSome && kind == Kind::Boosters) {
        Logger::Error("Booster cant have building filter");
        return 0;
    }
    if (isForSome) {
        // A multiplier of 1.5 for a building named twice gives 1.5 * 1.5 = 2.25, the same as
        // BoostSums.cpp reaches by multiplying once for each mention.
        const auto times = std::ranges::count(buildings, type);
        return times == 0 ? 0 : std::pow(multiplier, times);
    }
    // A boost for a category reaches all goods of that category, and `Count` stands for every
    // resource.
    const bool reaches =
        resource == ResourceType::Count || resource == goods || resource == ResourceTools::GetCategory(goods);
    return reaches ? multiplier : 0;
}

/// `multiplierOf` answers 0 for a boost that does not reach the building.
template <class MultiplierOf>
double Combine(Contexts& contexts, const GameEntity& building, Kind kind, const Matcher<GameEntity>& effect,
               const MultiplierOf& multiplierOf) {
    double product = 1, sum = 0;
    for (const GameEntity* boost :
         contexts.game->GetGroup(GameMatcher::AllOf(effect, GameMatcher::BoostActive))->GetEntities()) {
        if (!IsOfKind(*boost, building, kind)) continue;
        const double multiplier = multiplierOf(*boost);
        // A 0 must not get into the product, which it would wipe out.
        if (multiplier == 0) continue;
        product *= multiplier;
        sum += multiplier;
    }
    // Two boosters of 1.5 and 2 give 3.5, where two boosts of another kind would give 3. A sum of
    // 0 means that no booster reached the building, and that has to read as 1.
    return kind == Kind::Boosters ? (sum == 0 ? 1 : sum) : product;
}

}  // namespace

double BoostFactors::OfProduction(Contexts& contexts, const GameEntity& building, Kind kind) {
    // The filters are compared with the remapped type, not with the one that the building itself
    // carries.
    const BuildingType type = BuildingTypeTools::RemapBuildingVariants(building.building().Data);
    const ResourceType goods = BalanceTools::ProducedResource(type);
    return Combine(contexts, building, kind, GameMatcher::ProductionBoost, [&](const GameEntity& boost) {
        const ProductionBoost& effect = boost.productionBoost();
        return EffectOn(effect.Multiplier, effect.BuildingType, effect.ResourceType, kind, type, goods);
    });
}

double BoostFactors::OfTransport(Contexts& contexts, const GameEntity& building, Kind kind) {
    const BuildingType type = BuildingTypeTools::RemapBuildingVariants(building.building().Data);
    const ResourceType goods = BalanceTools::CollectedResourceCategoryForBuildingType(type);
    // Films make carts faster instead of larger, so they are read from another component. That one
    // is taken without any filter on buildings or resources.
    if (kind == Kind::Films) {
        return Combine(contexts, building, kind, GameMatcher::ResourceCollectorSpeedBoost,
                       [](const GameEntity& boost) { return double{boost.resourceCollectorSpeedBoost().Multiplier}; });
    }
    return Combine(contexts, building, kind, GameMatcher::CartCapacityBoost, [&](const GameEntity& boost) {
        const CartCapacityBoost& effect = boost.cartCapacityBoost();
        return EffectOn(effect.Multiplier, effect.BuildingType, effect.ResourceType, kind, type, goods);
    });
}

int BoostFactors::CountPlayerOwnedNeighborsOfSameType(Contexts& contexts, const GameEntity& building) {
    const HexCoord place = GridEntityExt::GetCellPosition(building);
    return static_cast<int>(std::ranges::count_if(kHexDirections, [&](HexCoord direction) {
        // There may be no cell in a direction, so the pointer is tested before use.
        const GameEntity* const cell = GridEntityExt::GetGridEntitySafe(*contexts.game, place + direction);
        return cell && cell->isPlayerOwned() &&
               GridEntityExt::GetBuildingType(cell) == GridEntityExt::GetBuildingType(&building);
    }));
}

}  // namespace game
