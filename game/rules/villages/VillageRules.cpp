#include "game/rules/villages/VillageRules.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

namespace {

const NeutralVillageData::NeutralVillage* VillagesOf(int mapNumber) {
    const auto& maps = BalanceTools::Data().NeutralVillageData.NeutralVillageByMapTier;
    const bool isThere = mapNumber >= 1 && static_cast<size_t>(mapNumber) <= maps.size();
    return isThere ? &maps[static_cast<size_t>(mapNumber) - 1] : nullptr;
}

}  // namespace

int BalanceTools::NeutralVillageCenterLevel(int mapNumber) {
    const NeutralVillageData::NeutralVillage* const villages = VillagesOf(mapNumber);
    return villages ? villages->VillageCenterLevel : 0;
}

int BalanceTools::NeutralVillageBuildingLevel(int mapNumber, BuildingType type) {
    if (type == BuildingType::VillageCenter) return NeutralVillageCenterLevel(mapNumber);
    const NeutralVillageData::NeutralVillage* const villages = VillagesOf(mapNumber);
    const int tier = TechStateTools::GetBuildingTechTier(type);
    if (!villages || tier < 1 || tier > villages->BuildingMaxTier) return 0;
    const std::vector<int>& levels = villages->BuildingLevelByTier;
    return static_cast<size_t>(tier) <= levels.size() ? levels[static_cast<size_t>(tier) - 1] : 0;
}

int BalanceTools::NeutralVillageCenterTileCount(int mapId, const GameEntity& center) {
    const MapCampaign::Entry* const map = Data().GetMap(mapId);
    return map && center.hasPosition() ? map->VillageTileCount.ValueOr(GridEntityExt::GetCellPosition(center), 0) : 0;
}

int BalanceTools::VillageCenterMaxFreeTiles() { return 18; }

int BalanceTools::VillageCenterMaxFreeTiles(int level) { return std::min(level / 5 + 1, VillageCenterMaxFreeTiles()); }

int BalanceTools::VillageCenterMaxFreeTiles(const GameEntity& center) {
    const bool isOwned = center.isPlayerOwned() && center.hasLevel();
    const bool isVillage = GridEntityExt::GetBuildingType(&center) == BuildingType::VillageCenter;
    return isOwned && isVillage ? VillageCenterMaxFreeTiles(center.level().Data) : 0;
}

int BalanceTools::PlayerBuiltVillageCentersMax() { return Data().HasVillages() ? 6 : 0; }

}  // namespace game
