#pragma once
#include "game/content/Production.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;

/// What the buildings of this realm make, take in and hold: the rates of their level, then the boosts of the whole
/// realm, then those on the building's own cell.
namespace BalanceTools {

ResourceList BuildingProductionWithAllBoosts(Contexts& contexts, BuildingType type, int level, HexCoord cell);
ResourceList BuildingProductionPerCycle(Contexts& contexts, BuildingType type, int level, HexCoord cell);
void AdjustCellProductionWithGlobalBoosts(Contexts& contexts, BuildingType type, ResourceList& production);
void AdjustCellProductionWithRoyalEdictsAndGovs(Contexts& contexts, ResourceList& production, HexCoord cell);

ResourceList ConverterConsumptionWithAllBoosts(Contexts& contexts, BuildingType type, int level, HexCoord cell);
ResourceList ConverterResourcesRequiredPerCycle(Contexts& contexts, BuildingType type, int level, HexCoord cell);

/// How much of its product a building can hold. Count and 0 for those that hold nothing of their own.
struct Storage {
    double Capacity = 0;
    ResourceType Resource = ResourceType::Count;
};
Storage BuildingStorage(Contexts& contexts, HexCoord cell, BuildingType type, int level);

}  // namespace BalanceTools
}  // namespace game
