/*
 * Folds the active boosts that lie on one cell into a single factor, for production or for carts.
 * Both functions share Combined and differ only in the small reader that picks the component and
 * answers none for boosts that do not matter.
 */
#include "game/rules/boosts/CellBoosts.h"

#include <optional>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/rules/boosts/BoostIds.h"

namespace game {

namespace {

/// `multiplierOf` answers none for what is no boost of the kind.
double Combined(Contexts& contexts, HexCoord cell, std::optional<double> (*multiplierOf)(const GameEntity& boost)) {
    // Governors of castles and of villages share one sum. Two of them with 1.5 and 2, beside
    // another boost of 1.2, give (1.5 + 2) * 1.2 = 4.2.
    double sumOfGovernors = 0, product = 1;
    for (const GameEntity* boost : contexts.game->GetEntitiesWithGridPosition(cell)) {
        if (!boost->isBoostActive()) continue;
        const std::optional<double> multiplier = multiplierOf(*boost);
        if (!multiplier) continue;
        const bool isGovernors = boost->hasBoostId() && BoostIds::IsGovBoost(boost->boostId().Data);
        isGovernors ? sumOfGovernors += * multiplier : product *= *multiplier;
    }
    // Without a governor the sum is 0 and must be left out, or it would cancel the other boosts.
    return sumOfGovernors > 0 ? product * sumOfGovernors : product;
}

}  // namespace

double CellBoosts::OfProduction(Contexts& contexts, HexCoord cell) {
    // The boost's filters on buildings and resources are not looked at: lying on the cell is
    // enough.
    return Combined(contexts, cell, [](const GameEntity& boost) -> std::optional<double> {
        if (!boost.hasProductionBoost()) return std::nullopt;
        return boost.productionBoost().Multiplier;
    });
}

double CellBoosts::OfCarts(Contexts& contexts, HexCoord cell) {
    return Combined(contexts, cell, [](const GameEntity& boost) -> std::optional<double> {
        const bool isForAll =
            boost.hasCartCapacityBoost() && boost.cartCapacityBoost().ResourceType == ResourceType::Count;
        if (!isForAll) return std::nullopt;
        return boost.cartCapacityBoost().Multiplier;
    });
}

}  // namespace game
