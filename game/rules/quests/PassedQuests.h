#pragma once

namespace game {

class Contexts;

/// For players who were not led by quests so far.
namespace PassedQuests {

/// Nothing is explained any more; only the goals begin. For games that do not start with their first tile.
void CompleteAllButGoals(Contexts& contexts);

/// Games from before there were quests know three of them by name. Their players are told only what is new to them.
void CompleteThoseOfOldSaves(Contexts& contexts);

}  // namespace PassedQuests
}  // namespace game
