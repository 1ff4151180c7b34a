#pragma once
#include <string>
#include <utility>

#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameMetaStateContext;
class GameMetaStateEntity;
struct TechtreeEntry;

/// The state of research: an entity for each technology that was begun, one of them may be active. A technology counts
/// as unlocked from level 1 on. Technologies that the content does not know have level 0 and unlock nothing.
namespace TechStateTools {

inline const std::string TECH_TRADINGPOST_ID = "Tech.TradeNetwork";

bool IsTechResearchActive(GameMetaStateContext& meta);
GameMetaStateEntity* GetActiveResearch(GameMetaStateContext& meta);
const TechtreeEntry* GetActiveResearchTechTreeEntry(GameMetaStateContext& meta);
bool IsActiveResearch(GameMetaStateContext& meta, const std::string& techId);

const TechtreeEntry* GetTech(const std::string& techId);
int GetCurrentLevel(Contexts& contexts, const std::string& techId);
/// The level after which there is nothing more to research; 0 for an unknown technology.
int GetMaxLevel(const std::string& techId);
bool IsComplete(Contexts& contexts, const std::string& techId);
/// With `checkCastle`, what the castle unlocks too counts only once the castle has reached that level.
bool IsUnlocked(Contexts& contexts, const std::string& techId, bool checkCastle);
/// 0 where there is no castle.
int GetCastleLevel(Contexts& contexts);
/// The castle's level that unlocks the same; -1 for none.
int IsTechUnlockedFromCastle(const std::string& techId);
bool HasMissingDependencies(Contexts& contexts, const std::string& techId);
/// Whether the active version of the content is too old for it.
bool IsNotImplementedYet(Contexts& contexts, const std::string& techId);
bool IsBuildingNotImplementedYet(BuildingType type);
// Empty when there is none.
std::string FindTechIdForBuilding(BuildingType type);
std::string FindTechIdForTerrain(TerrainType terrain);
std::string Terrain2TechId(TerrainType terrain);

/// Research of another technology pauses, and keeps what has been paid.
void StartResearch(Contexts& contexts, const std::string& techId);
void PauseResearch(Contexts& contexts);
/// Gives level 1 to a technology that was never begun.
bool UnlockTechImmediate(Contexts& contexts, const std::string& techId);
/// Only one that was begun.
bool LevelupTechImmediate(Contexts& contexts, const std::string& techId);
void UnlockOrLevelupTechImmediate(Contexts& contexts, const std::string& techId);
void ResetTech(Contexts& contexts, const std::string& techId);

/// Lets the player use the building or terrain.
void ProcessUnlock(Contexts& contexts, const std::string& techId);
/// Of all unlocked technologies but those that the castle unlocks.
void ProcessAllUnlocks(Contexts& contexts);

// Levels that were reached since the player last looked.
void RecordResearchFinished(Contexts& contexts, const std::string& techId, int newLevel);
void ClearResearchFinishedQueue(Contexts& contexts);
bool HasFinishedResearchInQueue(Contexts& contexts);

// What levels bring.
/// The largest int for a building that no technology limits.
int GetCurrentBuildingMaxLevel(Contexts& contexts, BuildingType type);
int GetFreeLand(Contexts& contexts, TerrainType terrain);
/// In tiles.
int GetMaxConnectorLength(Contexts& contexts, BuildingType type);
/// Of a bridge or tunnel, at a level of its technology.
int GetConnectorLengthAt(BuildingType base, int level);
int GetCastleGovernorSlots(Contexts& contexts);
/// The first two levels after which the castle has more slots; 0 for none.
std::pair<int, int> GetCastleSlotUnlockLevels();
/// How many tiles may be linked to villages through trading posts.
int GetMaximumRemoteVillageBoostAmount(Contexts& contexts);
/// -1 for a building that no technology unlocks.
int GetBuildingTechTier(BuildingType type);

}  // namespace TechStateTools
}  // namespace game
