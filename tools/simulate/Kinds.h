#pragma once
#include <array>
#include <utility>
#include <vector>

#include "game/lib/ResourceList.h"

namespace simulate {

/// Food, wood and science.
using Amounts = std::array<double, 3>;
inline constexpr int kTopLevel = 1500;

Amounts ToAmounts(const game::ResourceList& list);
Amounts operator+(const Amounts& a, const Amounts& b);

/// What the game's rules say of a kind of building, at every level, so that the player can weigh thousands of
/// purchases.
struct Kind {
    game::BuildingType type;
    game::TerrainType terrain;
    game::ResourceType product;  // Count for none
    size_t category = 0;         // of its product, or of what a store collects
    double value = 0;            // of a unit of its product
    bool isStore = false;
    std::vector<std::pair<game::ResourceType, double>> inputs;  // for each unit of the product

    // By level, from 0 on.
    std::vector<Amounts> total;    // of all upgrades up to it
    std::vector<double> output;    // units a second
    std::vector<double> capacity;  // units that the carts of a store bring in each second
    std::vector<float> cycle;      // seconds

    explicit Kind(game::BuildingType kind);

    Amounts UpgradeCost(int level, int count) const;
    /// How many levels above this one the amounts pay, each for itself.
    int LevelsFor(int level, const Amounts& amounts) const;
};

/// All kinds that the balance data has, by type; raw goods come before what is made of them.
const std::vector<Kind>& Kinds();
const Kind& GetKind(game::BuildingType type);

}  // namespace simulate
