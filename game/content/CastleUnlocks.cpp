/*
 * Holds the fixed table of what the castle's levels unlock and answers questions about it.
 * TableFor joins that table with the radius levels of a given balance set and sorts the result.
 * Most lookups read the list of the set this thread has in use, so they need one to be there; the
 * lookup for edicts goes to the fixed table instead. The text functions word a single unlock for
 * the panel and the popup.
 */
#include "game/content/CastleUnlocks.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/TimedBoosts.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/lib/Text.h"

namespace game {

using CastleUnlocks::Unlock;
using Kind = Unlock::Kind;

namespace {

constexpr Unlock Building(int level, BuildingType type) {
    return {.Level = level, .What = Kind::Building, .Building = type};
}
constexpr Unlock Edict(int level, std::string_view id) {
    return {.Level = level, .What = Kind::RoyalEdict, .Edict = id};
}
constexpr Unlock EdictSlot(int level) { return {.Level = level, .What = Kind::RoyalEdictMaxCountIncrease}; }

// One entry for each level from 2 to 21. LastUnlockLevel repeats that 21, so an entry beyond it
// needs a change there as well.
constexpr Unlock kUnlocks[] = {
    Building(2, BuildingType::FoodStore),
    {.Level = 3, .What = Kind::Terrain, .Terrain = TerrainType::Forest},
    Building(4, BuildingType::Woodcutter),
    Edict(5, "ProductionBoostLong1"),
    EdictSlot(6),
    Building(7, BuildingType::Stockpile),
    Edict(8, "ProductionBoostMid1"),
    Edict(9, "TransportBoostAuto3"),
    Building(10, BuildingType::Shaman),
    EdictSlot(11),
    EdictSlot(12),
    Building(13, BuildingType::Library),
    EdictSlot(14),
    Building(15, BuildingType::University),
    Edict(16, "ProductionBoostShort1"),
    Edict(17, "TransportBoostAuto2"),
    EdictSlot(18),
    Edict(19, "TransportBoostAuto1"),
    EdictSlot(20),
    EdictSlot(21),
};

// The list ascends by level, so the first match is also the lowest level that fits.
int LevelOf(const auto& isWanted) {
    const auto& unlocks = CastleUnlocks::Unlocks();
    const auto found = std::ranges::find_if(unlocks, isWanted);
    return found == unlocks.end() ? -1 : found->Level;
}

}  // namespace

// Works on the set it is given and not on Data(), so that set need not be in use yet.
std::vector<Unlock> CastleUnlocks::TableFor(const BalanceData& data) {
    std::vector<Unlock> unlocks(std::begin(kUnlocks), std::end(kUnlocks));
    if (data.HasVillages()) {
        for (const int level : data.CastleRadiusIncreaseLevels) {
            unlocks.push_back({.Level = level, .What = Kind::GovEffectRangeIncrease});
        }
    }
    // Stable, so at a shared level the fixed unlock stays ahead of the radius step, and
    // GetUnlockAtLevel finds the fixed one. With a radius step at level 10, the Shaman still comes
    // first.
    std::ranges::stable_sort(unlocks, {}, &Unlock::Level);
    return unlocks;
}

const std::vector<Unlock>& CastleUnlocks::Unlocks() { return BalanceTools::Data().Unlocks; }

// The pointer leads into the list of the set in use, so it is valid only as long as that set is
// kept.
const Unlock* CastleUnlocks::GetUnlockAtLevel(int level) {
    const auto found = std::ranges::find(Unlocks(), level, &Unlock::Level);
    return found == Unlocks().end() ? nullptr : &*found;
}

int CastleUnlocks::GetLevelForBuildingUnlock(BuildingType type) {
    // The check of the kind matters when `type` is Count: unlocks of other kinds hold Count as
    // their building and would match.
    return LevelOf([type](const Unlock& unlock) { return unlock.What == Kind::Building && unlock.Building == type; });
}
int CastleUnlocks::GetLevelForTerrainUnlock(TerrainType type) {
    return LevelOf([type](const Unlock& unlock) { return unlock.What == Kind::Terrain && unlock.Terrain == type; });
}

int CastleUnlocks::GetLevelForRoyalEdict(std::string_view id) {
    // Reads the fixed table, so it gives an answer even on a thread without balance data.
    const auto found = std::ranges::find(kUnlocks, id, &Unlock::Edict);
    return found == std::end(kUnlocks) ? 0 : found->Level;
}

int CastleUnlocks::GetLastUnlockLevel(int level) {
    // Finds the first unlock above `level`; the one before it is the last that was reached. With
    // unlocks at 2, 3 and 4, level 3 stops at 4 and gives 3, while level 1 stops at the beginning
    // and gives -1.
    const auto after = std::ranges::upper_bound(Unlocks(), level, {}, &Unlock::Level);
    return after == Unlocks().begin() ? -1 : std::prev(after)->Level;
}

int CastleUnlocks::GetRoyalEdictFromCastleCount(int level) {
    // The level itself counts: at level 12 the slots of 6, 11 and 12 make 3.
    return static_cast<int>(std::ranges::count_if(Unlocks(), [level](const Unlock& unlock) {
        return unlock.What == Kind::RoyalEdictMaxCountIncrease && unlock.Level <= level;
    }));
}

// Both numbers are fixed here. 21 is the end of kUnlocks, and 100 does not follow
// CastleRadiusIncreaseLevels when those change.
int CastleUnlocks::LastUnlockLevel() { return BalanceTools::Data().HasVillages() ? 100 : 21; }

std::string CastleUnlocks::ShortText(const Unlock& unlock) {
    switch (unlock.What) {
        case Kind::Building:
            return BuildingTypeTools::GetName(unlock.Building);
        case Kind::Terrain:
            return TerrainTypeTools::GetName(unlock.Terrain);
        case Kind::RoyalEdict: {
            // The id must be one that GetBoostInfo knows, as the result is dereferenced at once.
            // An edict outside the group ProductionBoost1 is worded as a transport edict, with its
            // cart multiplier.
            const TimedBoosts::BoostInfo& edict = *TimedBoosts::GetBoostInfo(unlock.Edict);
            return edict.GroupId == BoostGroupId_Id::ProductionBoost1
                       ? T("Unlock/RoyalEdictProductionShort", edict.ProductionMultiplier)
                       : T("Unlock/RoyalEdictTransportShort", edict.CartCapacityMultiplier);
        }
        case Kind::RoyalEdictMaxCountIncrease:
            return T("Unlock/RoyalEdictMaxShort");
        case Kind::GovEffectRangeIncrease:
            return T("Unlock/GovEffectRangeIncreaseShort");
    }
    // The switch covers each kind, so only a value outside the enum gets here.
    return "";
}

std::string CastleUnlocks::PopupText(const Unlock& unlock) {
    switch (unlock.What) {
        case Kind::Building:
            return T("Unlock/Building", BuildingTypeTools::GetName(unlock.Building, true));
        case Kind::Terrain:
            return T("Unlock/Terrain", TerrainTypeTools::GetName(unlock.Terrain));
        case Kind::RoyalEdict: {
            const TimedBoosts::BoostInfo& edict = *TimedBoosts::GetBoostInfo(unlock.Edict);
            // The sentence about the effect differs by group; the description after it is the same
            // for both.
            return (edict.GroupId == BoostGroupId_Id::ProductionBoost1
                        ? T("Unlock/RoyalEdictProduction", edict.ProductionMultiplier)
                        : T("Unlock/RoyalEdictTransport", edict.CartCapacityMultiplier)) +
                   T("Unlock/RoyalEdictDesc");
        }
        case Kind::RoyalEdictMaxCountIncrease:
            return T("Unlock/RoyalEdictMax");
        case Kind::GovEffectRangeIncrease:
            return T("Unlock/GovEffectRangeIncrease");
    }
    return "";
}

}  // namespace game
