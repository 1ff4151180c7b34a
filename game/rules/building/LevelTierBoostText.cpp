#include "game/rules/building/LevelTierBoostText.h"

#include "game/content/CastleUnlocks.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/economy/TransportCapacity.h"

namespace game {

namespace {

std::string CapacityText(double before, double after) {
    return T("Label/TransportEffectShort", NumberExt::ToIdleNumShort(after / before));
}

}  // namespace

std::string LevelTierBoosts::GetLevelTierBoostText(BuildingType type, int level) {
    using namespace BalanceTools;
    if (level == 0) return "";
    if (type == BuildingType::VillageCenter) return T("Unlock/VillageCenterTileIncreaseShort");
    if (type == BuildingType::Castle) {
        const CastleUnlocks::Unlock* unlock = CastleUnlocks::GetUnlockAtLevel(level);
        return unlock ? CastleUnlocks::ShortText(*unlock) : "???";
    }
    if (type == BuildingType::University || type == BuildingType::Academy) {
        return CapacityText(ResourceCollectorCapacity(nullptr, type, level - 1, nullptr),
                            ResourceCollectorCapacity(nullptr, type, level, nullptr));
    }
    if (IsCollectorBuilding(type)) {
        return CapacityText(TransportMultiplierWithLevelTierBoostsWithoutEdictsOrGlobal(type, level - 1),
                            TransportMultiplierWithLevelTierBoostsWithoutEdictsOrGlobal(type, level));
    }
    if (BuildingTypeTools::IsLandConnector(type)) {
        return CapacityText(LandConnectorCapacityMultiplierFromLevelTierBoosts(type, level - 1),
                            LandConnectorCapacityMultiplierFromLevelTierBoosts(type, level));
    }
    return T("Label/ProductionEffectShort", 2);
}

}  // namespace game
