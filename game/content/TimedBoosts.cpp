/*
 * Defines the timed boosts and finds them by id. The edicts and film boosts are built once, on
 * first use, and never change; boosters from items are kept in a map that lives as long as the
 * program. Loading balance data overwrites the boosters it contains, while Know adds one only if
 * its id is still missing. Nothing is removed from either place, so pointers and references handed
 * out stay valid, though a booster's content can change under them.
 */
#include "game/content/TimedBoosts.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "game/content/BalanceTools.h"

namespace game {

using TimedBoosts::BoostInfo;
using TimedBoosts::TimedBoostInfo;

namespace {

constexpr float kMinutes = 60, kHours = 60 * kMinutes;

// Common part of all edicts. Multipliers stay at 0, meaning not boosted, until the two functions
// below set theirs.
BoostInfo Edict(const char* id, float activeTime) {
    return {.Type = TimedBoosts::Type::Building,
            .Id = id,
            .MinLevel = 5,
            .ActiveTime = activeTime,
            .CooldownTimeBase = 0.2f,
            .MinimumCastleLevelToUnlock = CastleUnlocks::GetLevelForRoyalEdict(id)};
}

BoostInfo ProductionEdict(const char* id, float multiplier, float activeTime) {
    BoostInfo edict = Edict(id, activeTime);
    // The list of buildings stays empty, so the edict fits every building that meets the level and
    // has both automations.
    edict.GroupId = BoostGroupId_Id::ProductionBoost1;
    edict.NeedsProdAutomation = edict.NeedsTransportAutomation = true;
    edict.ProductionMultiplier = multiplier;
    return edict;
}

BoostInfo TransportEdict(const char* id, float multiplier, float activeTime) {
    using enum BuildingType;
    BoostInfo edict = Edict(id, activeTime);
    edict.GroupId = BoostGroupId_Id::TransportBoost1;
    edict.Buildings = {FoodStore,
                       Library,
                       Stockpile,
                       Bridge,
                       BridgeSouthEastNorthWest,
                       BridgeSouthWestNorthEast,
                       Tunnel,
                       TunnelSouthEastNorthWest,
                       TunnelSouthWestNorthEast};
    edict.CartCapacityMultiplier = multiplier;
    return edict;
}

BoostInfo FilmBoost(const char* id) {
    return {.Type = TimedBoosts::Type::Ad, .Id = id, .ActiveTime = 4 * kHours, .CooldownTimeBase = 1};
}

// Created on first call, so it exists whenever it is needed. The transparent comparison lets a
// string view be looked up without building a string.
std::map<std::string, BoostInfo, std::less<>>& Boosters() {
    static std::map<std::string, BoostInfo, std::less<>> boosters;
    return boosters;
}

}  // namespace

const std::vector<BoostInfo>& TimedBoosts::FixedBoosts() {
    static const std::vector<BoostInfo> boosts = [] {
        std::vector<BoostInfo> all{
            ProductionEdict("ProductionBoostShort1", 4, 10 * kMinutes),
            ProductionEdict("ProductionBoostMid1", 2, 2 * kHours),
            ProductionEdict("ProductionBoostLong1", 1.5f, 6 * kHours),
            TransportEdict("TransportBoostAuto1", 4, 10 * kMinutes),
            TransportEdict("TransportBoostAuto2", 2, 2 * kHours),
            TransportEdict("TransportBoostAuto3", 1.5f, 6 * kHours),
            FilmBoost("AdCartSpeedBoost1"),
            FilmBoost("AdProductionBoost1"),
        };
        // These indexes are positions in the list above. Adding or moving an entry before the film
        // boosts means adjusting them, or the multipliers land on another boost.
        all[6].CartSpeedMultiplier = 1.5f;
        all[7].ProductionMultiplier = 1.5f;
        return all;
    }();
    return boosts;
}

const BoostInfo* TimedBoosts::GetBoostInfo(std::string_view id) {
    // Fixed boosts are searched first and win over a booster with the same id.
    const auto fixed = std::ranges::find(FixedBoosts(), id, &BoostInfo::Id);
    if (fixed != FixedBoosts().end()) return &*fixed;
    const auto booster = Boosters().find(id);
    return booster == Boosters().end() ? nullptr : &booster->second;
}

BoostInfo TimedBoosts::ToBoostInfo(const TimedBoostInfo& item) {
    constexpr ResourceType kResources[] = {ResourceType::Count, ResourceType::Food, ResourceType::Wood,
                                           ResourceType::Science};
    // Production and transport of all, of food, of material, of science.
    const auto kind = static_cast<size_t>(item.Type);
    // Four resources with two effects each make eight kinds. A negative value turns into a huge
    // one in the cast and is caught here as well.
    if (kind >= 2 * std::size(kResources)) throw std::out_of_range("Unknown kind of booster: " + item.Id);
    // Half the kind picks the resource, and its parity picks the effect. Kind 3 gives index 1,
    // food, and being odd it raises cart capacity; kind 0 gives Count, for all resources, and
    // raises production.
    BoostInfo boost{
        .Type = Type::Global, .Id = item.Id, .Resources = kResources[kind / 2], .ActiveTime = item.Duration};
    (kind % 2 == 0 ? boost.ProductionMultiplier : boost.CartCapacityMultiplier) = item.Multiplier;
    return boost;
}

const BoostInfo& TimedBoosts::Know(const TimedBoostInfo& item) {
    // An existing entry is kept, but the item is converted before the lookup, so an unknown kind
    // throws even when the id is known.
    return Boosters().try_emplace(item.Id, ToBoostInfo(item)).first->second;
}

void TimedBoosts::CreateItemBoostDefinitionsFromData(const BalanceData& data) {
    for (const auto& [id, item] : data.ItemDefinitions) {
        const auto* booster = dynamic_cast<const TimedBoostInfo*>(item.get());
        // Replaces an earlier definition in place. Items of other types fail the cast and are
        // skipped.
        if (booster) Boosters()[booster->Id] = ToBoostInfo(*booster);
    }
}

}  // namespace game
