#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateContext;
class GameMetaStateEntity;

/// Where governors are, and how they get there. One that was given away in a merge is nowhere.
namespace GovernorTools {

/// All that the player has.
std::vector<GameMetaStateEntity*> GetLivingGovernors(GameMetaStateContext& meta);

/// The category that trains him.
ResourceType GetGovernorResourceType(const GameMetaStateEntity& governor);
/// -1 for a trait that he does not have.
float GetTraitRoll(const GameMetaStateEntity& governor, const std::string& traitId);

/// Those at a place count from 0, in the order in which its slots are taken. A village's offer is not there.
GameMetaStateEntity* GetGovernorAt(Contexts& contexts, HexCoord place, int slot = 0);
/// None for a cell without one, and for what is no academy.
GameMetaStateEntity* GetGovernorInTraining(Contexts& contexts, const GameEntity& academy);
/// The slots of a castle or village centre count from 0. None for an empty one, and for every other building.
GameMetaStateEntity* GetDeployedGovernor(Contexts& contexts, const GameEntity& home, int slot);
/// The player's castle, village centre or academy where he is; none for one at leisure.
GameEntity* GetDeploymentCell(Contexts& contexts, const GameMetaStateEntity& governor);

/// Whoever has the slot makes room. He leaves what he did before.
void DeployGovernor(Contexts& contexts, GameMetaStateEntity& governor, GameEntity& home, int slot);
/// He takes the place of whoever was there, and carts bring what he learns from.
void StartTraining(Contexts& contexts, GameMetaStateEntity& governor, GameEntity& academy);
/// He stays, and so does what has been paid.
void PauseTraining(Contexts& contexts, GameEntity& academy);
/// False for none.
bool IsTrainingActive(const GameEntity* academy);
/// How much of his next level is paid, from 0 to 1; 0 for none.
float GetLevelupTrainingProgress(const GameMetaStateEntity* governor);

}  // namespace GovernorTools
}  // namespace game
