/*
 * Keeps the neutral villages of one map as a queue by distance, with at most one delivery open to
 * the nearest of them. Visit drives it: it closes a finished or expired delivery and opens the
 * next, while Deliver moves goods from the gain of a stretch of time into the open one. A won
 * village leaves the queue, and its governor joins a list that outlasts the run. Deploy picks from
 * that list who sits in the castle, and Boost counts only those, so a newly won governor changes
 * nothing until Deploy is called again.
 */
#include "tools/simulate/Villages.h"

#include <algorithm>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageOffers.h"

namespace simulate {

using namespace game;
using namespace NeutralVillageQuestTools;

namespace {

/// Governors change at the hour in which the game began.
constexpr int64_t kStart = 20'000 * int64_t{86400};

/// Only buildings within two steps of a village deliver to it.
double ShareBesideVillage(int lands) {
    // Up to 16 tiles the cap of one half holds, beyond that the share shrinks: 40 tiles give 8 /
    // 40 = 0.2.
    constexpr double kLand = 8, kMost = 0.5;
    return std::min(kMost, kLand / lands);
}

/// What the governor's traits add up to for a kind of building; 0 for nothing.
double PowerFor(const GameMetaStateEntity& governor, BuildingType kind) {
    const BalanceData& data = BalanceTools::Data();
    double power = 0;
    for (const auto& [id, roll] : governor.governorTraits().Roll) {
        const GovernorTrait& trait = data.GovernorTraits.at(id);
        if (std::ranges::find(trait.BuildingFilter, kind) == trait.BuildingFilter.end()) continue;
        power += double{roll} * BalanceTools::GovernorTraitDegreeToMultiplier(governor.governorTraits().Degree.at(id));
    }
    // The level scales the whole sum, so a governor without a fitting trait stays at 0 at every
    // level.
    return power * double{AtLevel(data.GovernorTraitLevelScale, governor.level().Data)};
}

}  // namespace

Villages::Villages() { BeginRun(0, 0); }

// Must run before the first Visit on a map, as it fills the queue. An open delivery is lost, but
// governors_ and deployed_ are left as they are.
void Villages::BeginRun(int mapId, double prestige) {
    mapId_ = mapId;
    tiles_ = 0;
    delivery_.reset();
    free_.clear();
    const MapCampaign::Entry& map = *BalanceTools::Data().GetMap(mapId);
    for (const auto& [place, slot] : map.VillageId)
        free_.push_back(
            {slot, GridExt::DistanceToPoint(place, HexCoord::Zero), map.VillageTileCount.ValueOr(place, 1)});
    // Visit and Win look only at the front. Villages equally far away keep the order of the map
    // data.
    std::ranges::stable_sort(free_, {}, &Village::distance);
    SetClock(0, prestige);
}

// Has to come before the game's functions are asked about a village, since they get the time and
// the prestige only through this context. Fractions of a second are cut off.
void Villages::SetClock(double clock, double prestige) {
    GameMetaStateContext& meta = *contexts_.gameMetaState;
    GovernorTime::SetGovernorGameTimeAnchor(meta, kStart + static_cast<int64_t>(clock));
    meta.ReplacePrestige(prestige);
    meta.ReplaceMapCampaignState(std::vector<int>(static_cast<size_t>(mapId_) + 1, 0));
}

bool Villages::Visit(double clock, double prestige, int lands, bool hasBridges, const Amounts& income) {
    SetClock(clock, prestige);
    // Checked before the deadline, so a demand met in time still wins when the player comes back
    // after the end. The next delivery can begin at the following visit at the earliest.
    if (delivery_ && delivery_->delivered >= delivery_->demand) {
        Win();
        return true;
    }
    if (delivery_ && clock >= delivery_->end) delivery_.reset();
    if (delivery_ || free_.empty()) return false;
    // A few tiles more than the way takes; others lie behind water.
    const Village& nearest = free_.front();
    // As long as no village of this map has been won, the queue is as long as the map's list.
    const bool isFirst = free_.size() == BalanceTools::Data().GetMap(mapId_)->VillageId.size();
    // A village 6 steps away needs 8 tiles. One that is out of reach also holds up all behind it.
    if (lands >= nearest.distance + 2 && (isFirst || hasBridges)) Begin(nearest, clock, lands, income);
    return false;
}

void Villages::Begin(const Village& village, double clock, int lands, const Amounts& income) {
    GameMetaStateContext& meta = *contexts_.gameMetaState;
    const GameMetaStateEntity* const governor = GovernorTools::GetEphemeralGovernor(meta, mapId_, village.slot, 0);
    const auto category = static_cast<size_t>(GovernorTools::GetGovernorResourceType(*governor));
    const double demand = QuestResourceDemandForGovernor(meta, mapId_, village.slot, 0);
    const auto left = static_cast<double>(GetSlotTimeLeft(meta, mapId_, village.slot, 0));
    // With 2 a second, a share of 0.2 and 10000 seconds left, a demand of up to 4000 is taken on.
    // Otherwise nothing is opened, and the next visit asks again with the income of that time.
    if (income[category] * ShareBesideVillage(lands) * left >= demand) delivery_ = {category, demand, 0, clock + left};
}

// The clock is the beginning of the stretch, not its end. What the village gets is taken out of
// gain, so the caller should add gain to its stock only afterwards.
void Villages::Deliver(double clock, double seconds, int lands, Amounts& gain) {
    if (!delivery_ || clock >= delivery_->end) return;
    double& made = gain[delivery_->category];
    // Only the part before the deadline counts: from clock 100, 60 seconds with an end at 130 give
    // 0.5.
    const double inTime = std::min(1.0, (delivery_->end - clock) / seconds);
    const double brought =
        std::min(made * ShareBesideVillage(lands) * inTime, delivery_->demand - delivery_->delivered);
    delivery_->delivered += brought;
    made -= brought;
}

void Villages::Win() {
    GameMetaStateContext& meta = *contexts_.gameMetaState;
    // A copy, because the erase below moves the elements of free_.
    const Village village = free_.front();
    GameMetaStateEntity& governor = *GovernorTools::GetEphemeralGovernor(meta, mapId_, village.slot, 0);
    governor.RemoveGridPosition();
    TransactionTools::MakeGovernorPermanent(meta, governor, false);
    // The pointer stays in use over all later runs, so the entity has to live on in contexts_.
    governors_.push_back(&governor);
    tiles_ += village.tiles;
    free_.erase(free_.begin());
    delivery_.reset();
}

void Villages::Deploy(int places, const std::vector<BuildingType>& buildings) {
    deployed_ = governors_;
    const auto use = [&](const GameMetaStateEntity* governor) {
        double sum = 0;
        for (const BuildingType kind : buildings) sum += PowerFor(*governor, kind);
        return sum;
    };
    std::ranges::stable_sort(deployed_, std::greater(), use);
    // The list can only get shorter here, so it never holds a null pointer. Among equals, the
    // governor won earlier keeps the place.
    deployed_.resize(std::min(deployed_.size(), static_cast<size_t>(std::max(0, places))));
}

double Villages::Boost(BuildingType kind, int castleLevel, int lands) const {
    double power = 0;
    for (const GameMetaStateEntity* governor : deployed_) power += PowerFor(*governor, kind);
    power *= double{AtLevel(BalanceTools::Data().CastleGovernorPowerMultiplier, castleLevel)};
    if (power <= 1) return 1;
    // All land beside the castle, and a part of the power on the rest.
    const int reach = BalanceTools::CastleGovernorInfluenceRangeRadius(castleLevel);
    // 3 * r * (r + 1) is the number of hexes within r steps around a centre, without the centre
    // itself. A reach of 2 covers 18, which is half of 36 tiles, so a power of 3 then gives 1 + 2
    // * (0.5 + 0.5 * the diminished part).
    const double full = std::min(1.0, 3.0 * reach * (reach + 1) / lands);
    return 1 + (power - 1) * (full + (1 - full) * BalanceData::CASTLE_DIMINISHED_GOV_POWER);
}

}  // namespace simulate
