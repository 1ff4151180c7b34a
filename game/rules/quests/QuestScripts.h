#pragma once
#include <string>

#include "game/content/CastleUnlocks.h"

namespace game {

class Contexts;

/// Every quest of the game, from its first step to its last. Each function leaves out what the player has completed.
namespace QuestScripts {

/// "CQ_5" tells what the castle brings at level 5; empty for what is not told.
std::string CastlePopupId(const CastleUnlocks::Unlock& unlock);
/// Answers the one of level 2, whether or not it is complete.
std::string CreateCastleUnlockPopupQuests(Contexts& contexts);

/// The quest that leads through the tutorial, and the last step that waits for the player; those after it only speak.
inline constexpr const char *kTutorial = "NQQ_1", *kLastGuidedStep = "NQQ_1.12_X";
/// The first minutes of a new player, the mark that they are over, and what is hidden until then.
void CreateTutorial(Contexts& contexts, const std::string& castleLevel2Quest);

/// What is told the first time that it matters.
void CreateExplanations(Contexts& contexts);

/// The goals with their rewards. What is there already stays as it is.
void CreateGuideQuests(Contexts& contexts);

/// The news of a large update. With `force` also for those who have read them.
void CreateVersionUpgradeInfoQuest(Contexts& contexts, bool force);
/// Shows the free boosts to whoever owns that much land.
void CreateAdHintQuest(Contexts& contexts, int landAmount);

}  // namespace QuestScripts
}  // namespace game
