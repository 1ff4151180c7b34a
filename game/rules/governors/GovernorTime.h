#pragma once
#include <cstdint>

namespace game {

class Contexts;
class GameMetaStateContext;

/// The clock of the village quests and of the governors on offer, in Unix seconds. It runs with the game clock and
/// never goes back.
namespace GovernorTime {

/// What the game clock is added to: the player's own or the backend's, whichever is later. 0 before the first.
int64_t GetGovernorGameTimeAnchor(GameMetaStateContext& meta);
int64_t GetGovernorGameTimeSeconds(Contexts& contexts);
/// Whole seconds that the game clock does not count: it is about to begin anew, or they were time away. Never beyond
/// the trusted time.
void SafeAdvanceGovernorTimer(Contexts& contexts, float seconds);

}  // namespace GovernorTime
}  // namespace game
