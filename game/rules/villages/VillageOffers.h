#pragma once
#include <string_view>
#include <utility>

#include "game/entities/GameMetaStateComponents.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;
class GameMetaStateEntity;

// Every neutral village is a slot of its map. In each interval of the governor clock it offers one governor, for
// deliveries of the goods that he learns from. He is made from the slot's seed whenever somebody asks for him.

namespace GovernorTools {

/// None while the player's shift of the governor clock runs.
GameMetaStateEntity* GetEphemeralGovernor(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds);
/// The same, if somebody has asked for him before. One whose time is over goes, unless a delivery for him was begun.
GameMetaStateEntity* GetExistingEphemeralGovernor(GameMetaStateContext& meta, int mapId, int slotId,
                                                  float inGameSeconds);

}  // namespace GovernorTools

namespace NeutralVillageQuestTools {

/// The first governor of every player is always this one.
inline constexpr std::string_view FIRST_GOV_PRODUCT_ID = "Gov.F.1.1";

/// The slot of a neutral village centre on the current map; none for every other cell.
const int* FindSlot(Contexts& contexts, const GameEntity& center);
/// A place without a village is an error.
int GetSlotIdFromPosition(int mapId, HexCoord position);
/// Invalid for a slot that the map does not have.
HexCoord GetPositionFromSlotId(int mapId, int slotId);
/// What is on record of a slot's deliveries; none before the first was asked for.
GovernorQuestState::I* GetQuestState(GameMetaStateContext& meta, int mapId, int slotId);
/// None for what is no neutral village centre, too.
GovernorQuestState::I* GetQuestState(Contexts& contexts, const GameEntity& center);
bool IsQuestTimeover(Contexts& contexts, const GovernorQuestState::I& quest, double secondsFromNow);

/// None for what is no neutral village centre.
GameMetaStateEntity* GetEphemeralGovernor(Contexts& contexts, const GameEntity& center);
bool HasFirstGovernor(GameMetaStateContext& meta);
/// What his village wants; Count when nobody is on offer.
ResourceType QuestResourceType(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds);

// How much it wants, in worth of that category.

/// At the middle of the map's prestige, and how much more it becomes from the first to the last.
std::pair<double, double> UnscaledQuestResourceDemand(int mapId, int slotId, ResourceType type);
double ScaleQuestSlotPrice(int mapId, double prestige, double midPrestigePrice, double spread);
double QuestResourceDemandForVillage(int mapId, int slotId, double prestige, ResourceType type);
/// What a governor's degrees multiply it by.
double GetValueAdjustFactor(const GameMetaStateEntity& governor);
/// Once deliveries were begun, it stays.
double QuestResourceDemandForGovernor(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds);

/// Governors that cost more have learned more.
int GetLevelForSlot(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds, int seed);

}  // namespace NeutralVillageQuestTools
}  // namespace game
