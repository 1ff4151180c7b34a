/*
 * Answers which buildings collect goods, from how far, and with how many carts. Cart counts start
 * from the level tiers, and stores get further multipliers at high levels.
 */
#include "game/content/Transport.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/LevelTierBoosts.h"
#include "game/content/Production.h"

namespace game {

using LevelTierBoosts::GetNumberOfLevelTierBoosts;

using enum BuildingType;

namespace {

bool IsStore(BuildingType type) { return type == FoodStore || type == Stockpile || type == Library; }

/// Late levels of stores: twice the carts from 1000 on, then each full hundred brings less, down to nothing.
double WithLateLevels(double count, int level) {
    if (level < 1000) return count;
    count *= 2;
    double factor = 1.9;
    // Level 1250 has two full hundreds, so the count is multiplied by 2, 1.9 and 1.8, or 6.84 in
    // all. The loop stops before a factor could shrink the count.
    for (int left = level - 1000; left >= 100 && factor > 1; left -= 100) {
        count *= factor;
        factor += -0.1;
    }
    return count;
}

}  // namespace

bool BalanceTools::IsCollectorBuilding(BuildingType type) {
    return IsStore(type) || type == Castle || type == University || type == Academy || type == TradingPost;
}

BuildingType BalanceTools::CollectorForCategory(ResourceType category) {
    constexpr BuildingType kStores[] = {FoodStore, Stockpile, Library};
    // The category is the index, so the stores must stand in the order of the categories' enum
    // values.
    return ResourceTools::IsCategory(category) ? kStores[static_cast<size_t>(category)] : Count;
}

int BalanceTools::BuildingCollectionDistance(BuildingType type) {
    if (type == VillageCenter) return 2;
    // Must come before the collector check, which is also true for a trading post and would give
    // 4.
    if (type == TradingPost) return BalanceData::TRADEPOST_REACH;
    if (IsCollectorBuilding(type)) return 4;
    return IsConverter(type) ? 2 : 0;
}

double BalanceTools::ResourceCollectorCountWithLevelTierBoosts(BuildingType type, int level) {
    // One cart comes without any tier. Tiers stop counting at level 999, since later levels of
    // stores are handled separately.
    double count = GetNumberOfLevelTierBoosts(type, std::min(level, 999)) + 1;
    if (!IsStore(type)) return count;
    if (level >= (type == FoodStore ? 750 : 500)) count *= 2;
    return WithLateLevels(count, level);
}

// Relies on the bandit types standing together in the enum.
bool BalanceTools::IsBandit(BuildingType type) { return type >= BanditSmall && type <= BanditLarge; }

}  // namespace game
