#pragma once
#include <cstdint>
#include <span>

#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;

/// The deliveries that a neutral village asks for, in exchange for its governor and itself.
namespace NeutralVillageQuestTools {

// The clock of the slots: how long each governor is on offer, and how long this one still is. In seconds.
int64_t GetSlotTimeInterval(GameMetaStateContext& meta, int mapId, int slotId);
/// -1 for what is no neutral village centre.
int64_t GetSlotTimeInterval(Contexts& contexts, const GameEntity& center);
int64_t GetSlotTimeLeft(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds);
/// 0 for what is no neutral village centre.
int64_t GetSlotTimeLeft(Contexts& contexts, const GameEntity& center);

/// The share of the demand that has been delivered, 0 to 1; 0 for what is no neutral village centre.
float QuestPercentDone(Contexts& contexts, const GameEntity& center);
bool IsQuestComplete(Contexts& contexts, const GameEntity& center);
/// Whether carts deliver to it now.
bool IsQuestActive(const GameEntity& center);
/// Whether its time is over so many seconds from now. False for one that was never started.
bool IsQuestTimeover(Contexts& contexts, const GameEntity& center, double secondsFromNow);
/// Whether the player has the governor already.
bool IsGovernorLooted(Contexts& contexts, const GameEntity& center);

/// Seconds until the demand is met as things go now; infinity when it never will be.
double GetQuestTimeNeededWithCurrentRateSeconds(Contexts& contexts, const GameEntity& center);
/// Seconds until the next governor comes; the largest number for what is no neutral village centre.
double GetQuestFailTimeLeftSeconds(Contexts& contexts, const GameEntity& center);
/// Of one category; empty for what has no quest.
ResourceList GetQuestDemand(Contexts& contexts, const GameEntity& center);

// What the booster items of each resource add up to; the villages remember the most while their quests run.
void RecordProdBoostInGovernorQuests(Contexts& contexts, std::span<const double> byResource);
void RecordTransBoostInGovernorQuests(Contexts& contexts, std::span<const double> byResource);

}  // namespace NeutralVillageQuestTools
}  // namespace game
