#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "game/content/ItemInfo.h"
#include "game/lib/Enums.h"

namespace game {

struct BalanceData;

/// The boosts that run for a while: royal edicts on a building, boosts for watching a film, boosters from the stash.
/// Main thread only.
namespace TimedBoosts {

using Type = TimedBoosts_Type;

struct BoostInfo {
    TimedBoosts::Type Type{};
    std::string Id;
    BoostGroupId_Id GroupId{};            // a cell has at most one boost of a group
    int MinLevel = 0;                     // of the building
    std::vector<BuildingType> Buildings;  // none: every building
    ResourceType Resources = ResourceType::Count;
    bool NeedsProdAutomation = false, NeedsTransportAutomation = false;
    float ProductionMultiplier = 0;  // 0, like the others: not boosted
    float AutoCollectorMultiplier = 0, CartSpeedMultiplier = 0, CartCapacityMultiplier = 0;
    float ActiveTime = 0, CooldownTimeBase = 0;  // seconds of game time
    int MinimumCastleLevelToUnlock = 0;
};

/// None for an unknown id. Boosters that a later version of the content dropped stay known: one may still run.
const BoostInfo* GetBoostInfo(std::string_view id);
/// The edicts and film boosts, in the order in which they are offered.
const std::vector<BoostInfo>& FixedBoosts();

BoostInfo ToBoostInfo(const TimedBoostInfo& item);
/// A booster of content that was not active in this run. What is known of it already holds.
const BoostInfo& Know(const TimedBoostInfo& item);
/// Takes over the boosters of a set of balance data.
void CreateItemBoostDefinitionsFromData(const BalanceData& data);

}  // namespace TimedBoosts
}  // namespace game
