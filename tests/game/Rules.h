#pragma once
#include <gmock/gmock.h>

#include "game/content/BalanceTools.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/rules/building/BuildingPrices.h"

namespace game {

/// A small set of balance data that a test fills, and an empty game. `Activate` makes the set the rules' own until the
/// test ends.
class Rules : public testing::Test {
protected:
    Rules() {
        using enum ResourceType;
        data->DataVersion = 25;
        data->DailyRewardData.resize(1);
        data->ResourceValueForCategoryTable = {
            {Food, {{Food, 1}, {Grains, 3}}}, {Wood, {{Wood, 1}, {Planks, 3}}}, {Science, {{Science, 1}, {Resin, 5}}}};
    }
    void Activate() {
        ASSERT_TRUE(BalanceTools::Activate(data, data->DataVersion, data->DataVersion));
        BalanceTools::InitForContext(contexts);
    }

    std::shared_ptr<BalanceData> data = std::make_shared<BalanceData>();
    Contexts contexts;

private:
    BalanceTools::Using empty_{std::make_shared<const BalanceData>()};
};

/// A cost curve of one stretch.
inline BuildCostInfo Curve(double baseCost, float levelupPower = 1, float amountPower = 1, float amountFactor = 0) {
    return {{{baseCost, 1, amountPower, amountFactor, levelupPower}}};
}

}  // namespace game
