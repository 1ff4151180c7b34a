#pragma once

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;

/// Begins, pauses and ends the deliveries to a neutral village. While they run, its centre is a home of carts and
/// consumes what its governor wants. The record of them ends only with a new attempt, or with the village's claim.
namespace NeutralVillageQuestTools {

/// Goes on with what was delivered before. Answers false when nobody can be delivered to now. Deliveries whose time is
/// over are an error: they begin anew with `RestartQuest`.
bool StartQuest(Contexts& contexts, GameEntity& center);
/// What is delivered stays.
void StopQuest(Contexts& contexts, GameEntity& center);
/// Begins with nothing, for the governor who is on offer now.
void RestartQuest(Contexts& contexts, GameEntity& center);

/// Takes the reward of a complete delivery: the governor, unless the player has him already, and the village. Answers
/// false, and changes nothing, while a save is being written.
bool ClaimReward(Contexts& contexts, GameEntity& center);

/// Whether offers can be trusted. False without a trusted clock, or when the governor clock is ahead of it; what a
/// wrong clock has brought is gone then.
bool ValidateGovernorTimestampAndDestroyGovernorIfInvalid(Contexts& contexts, GameEntity& center);

// What is delivered outlives a reset, for who returns to the map in time; what was won waits for him. In this order:

/// Before the world goes.
void StoreAllQuestProgressToQuestState(Contexts& contexts);
/// Before another content version comes.
void StoreContentVersionInQuestStates(GameMetaStateContext& meta);
/// In the new world. Nothing is delivered until the player goes on.
void RestoreAllQuestProgressFromQuestState(Contexts& contexts);

}  // namespace NeutralVillageQuestTools
}  // namespace game
