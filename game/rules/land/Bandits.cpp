#include "game/rules/land/Bandits.h"

#include "game/rules/prestige/RunPrestige.h"

namespace game {

std::optional<ResourceList> BalanceTools::BanditBattleCost(Contexts& contexts, BuildingType camp,
                                                           BanditAttackMode mode) {
    const MapCampaign::Entry* const map = CurrentMapData(contexts);
    if (!map) return std::nullopt;
    const double price = camp == BuildingType::BanditSmall    ? map->BanditSmallCost
                         : camp == BuildingType::BanditMedium ? map->BanditMediumCost
                         : camp == BuildingType::BanditLarge  ? map->BanditBigCost
                                                              : 0;
    constexpr double kPartForTactics = 0.35, kScienceForWood = 0.005;
    ResourceList cost = ResourceList{}.Copy();
    if (mode == BanditAttackMode::Overwhelm) cost.SetResource(ResourceType::Wood, price);
    if (mode == BanditAttackMode::Tactical) cost.SetResource(ResourceType::Wood, price * kPartForTactics);
    if (mode == BanditAttackMode::Tactical || mode == BanditAttackMode::Outsmart) {
        cost.SetResource(ResourceType::Science, price * kPartForTactics * kScienceForWood);
    }
    return cost;
}

float BalanceTools::BanditSuccessChance(BanditAttackMode mode) {
    switch (mode) {
        case BanditAttackMode::Outsmart:
            return 0.3f;
        case BanditAttackMode::Tactical:
            return 0.6f;
        case BanditAttackMode::Overwhelm:
            return 0.95f;
    }
    return 0;
}

}  // namespace game
