#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "game/lib/Enums.h"

namespace game {

struct BalanceData;

/// What the castle brings with its levels.
namespace CastleUnlocks {

struct Unlock {
    enum class Kind {
        Building,
        Terrain,
        RoyalEdict,
        RoyalEdictMaxCountIncrease,  // one more edict at a time
        GovEffectRangeIncrease,      // the castle's governors reach a step further
    };
    int Level;
    Kind What;
    BuildingType Building = BuildingType::Count;
    TerrainType Terrain = TerrainType::Count;
    std::string_view Edict;

    friend bool operator==(const Unlock&, const Unlock&) = default;
};
/// For the castle's panel: "Forest".
std::string ShortText(const Unlock& unlock);
/// For the popup that tells of the new level.
std::string PopupText(const Unlock& unlock);

/// By ascending level.
std::vector<Unlock> TableFor(const BalanceData& data);
const std::vector<Unlock>& Unlocks();

/// The first of exactly that level, or none.
const Unlock* GetUnlockAtLevel(int level);
/// -1 for a building or terrain that the castle does not unlock.
int GetLevelForBuildingUnlock(BuildingType type);
int GetLevelForTerrainUnlock(TerrainType type);
/// 0 for every other boost.
int GetLevelForRoyalEdict(std::string_view id);
/// The level of the last unlock that has been reached; -1 before the first.
int GetLastUnlockLevel(int level);
int GetRoyalEdictFromCastleCount(int level);
/// The highest level that still brings something.
int LastUnlockLevel();

}  // namespace CastleUnlocks
}  // namespace game
