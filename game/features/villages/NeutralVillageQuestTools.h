#pragma once
#include <span>

namespace game {

class Contexts;
class GameEntity;

/// The deliveries that a neutral village asks for, in exchange for its governor and itself.
namespace NeutralVillageQuestTools {

/// The share of the demand that has been delivered, 0 to 1; 0 for what is no neutral village centre.
float QuestPercentDone(Contexts& contexts, const GameEntity& center);
bool IsQuestComplete(Contexts& contexts, const GameEntity& center);

// What the booster items of each resource add up to; the villages remember the most while their quests run.
void RecordProdBoostInGovernorQuests(Contexts& contexts, std::span<const double> byResource);
void RecordTransBoostInGovernorQuests(Contexts& contexts, std::span<const double> byResource);

}  // namespace NeutralVillageQuestTools
}  // namespace game
