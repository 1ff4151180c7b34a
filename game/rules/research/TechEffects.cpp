// What the levels of technologies bring.
#include <algorithm>
#include <limits>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

namespace {

/// The list's element for a level, which begins at 1; 0 beyond its end.
int ForLevel(const std::vector<int>& byLevel, int level) {
    return level >= 1 && static_cast<size_t>(level) <= byLevel.size() ? byLevel[static_cast<size_t>(level) - 1] : 0;
}

int AmountUnlocked(Contexts& contexts, const std::string& techId, int (*amountAt)(const std::vector<int>&, int)) {
    const TechtreeEntry* const tech = TechStateTools::GetTech(techId);
    return tech ? amountAt(tech->AmountUnlock, TechStateTools::GetCurrentLevel(contexts, techId)) : 0;
}

}  // namespace

int TechStateTools::GetCurrentBuildingMaxLevel(Contexts& contexts, BuildingType type) {
    type = BuildingTypeTools::RemapBuildingVariants(type);
    const std::string* const techId = BalanceTools::Data().MaxLevelLimitedByTechCache.Find(type);
    if (!techId) return std::numeric_limits<int>::max();
    const int level = GetCurrentLevel(contexts, *techId);
    if (level > 0) return BalanceTools::GetAmountForResearchLevel(GetTech(*techId)->LevelUnlock, level);
    return type == BuildingType::Castle ? CastleUnlocks::LastUnlockLevel() : 0;
}

int TechStateTools::GetFreeLand(Contexts& contexts, TerrainType terrain) {
    return AmountUnlocked(contexts, Terrain2TechId(terrain), BalanceTools::GetAmountForResearchLevel);
}

int TechStateTools::GetMaxConnectorLength(Contexts& contexts, BuildingType type) {
    const BuildingType base = BuildingTypeTools::RemapBuildingVariants(type);
    if (base != BuildingType::Bridge && base != BuildingType::Tunnel) return 0;
    const bool isBridge = base == BuildingType::Bridge;
    return GetConnectorLengthAt(base,
                                GetCurrentLevel(contexts, isBridge ? "Tech.BridgeBuilding" : "Tech.TunnelBuilding"));
}

int TechStateTools::GetConnectorLengthAt(BuildingType base, int level) {
    const int levelForTwo = base == BuildingType::Bridge ? BalanceData::TECH_LEVEL_FOR_BRIDGE_LENGTH2
                                                         : BalanceData::TECH_LEVEL_FOR_TUNNEL_LENGTH2;
    return level > 75 ? 3 : level >= levelForTwo ? 2 : level >= 1 ? 1 : 0;
}

int TechStateTools::GetCastleGovernorSlots(Contexts& contexts) {
    return AmountUnlocked(contexts, "Tech.Castle", ForLevel);
}

std::pair<int, int> TechStateTools::GetCastleSlotUnlockLevels() {
    std::pair<int, int> levels{0, 0};
    const TechtreeEntry* const castle = GetTech("Tech.Castle");
    if (!castle) return levels;
    const std::vector<int>& slots = castle->AmountUnlock;
    for (size_t i = 1; i < slots.size() && levels.second == 0; ++i) {
        if (slots[i] > slots[i - 1]) (levels.first == 0 ? levels.first : levels.second) = static_cast<int>(i);
    }
    return levels;
}

int TechStateTools::GetMaximumRemoteVillageBoostAmount(Contexts& contexts) {
    return AmountUnlocked(contexts, TECH_TRADINGPOST_ID, ForLevel);
}

int TechStateTools::GetBuildingTechTier(BuildingType type) {
    const TechtreeEntry* const tech = GetTech(FindTechIdForBuilding(type));
    return tech ? tech->Tier : -1;
}

}  // namespace game
