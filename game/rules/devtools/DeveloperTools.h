#pragma once

namespace game {

class Contexts;

/// What the developers' menu does to a running game.
namespace DeveloperTools {

void ClearFog(Contexts& contexts);
/// All stocks everywhere.
void ClearResources(Contexts& contexts);
/// Enough land on the first four maps to choose the fifth.
void CompleteMaps(Contexts& contexts);
/// Nobody owns the shrines; they can be claimed again.
void ResetShrines(Contexts& contexts);
/// Nor the neutral villages of this map, or land in them.
void ResetVillages(Contexts& contexts);
/// The player keeps his run and gets the prestige for it.
void GrantPrestigeOfNextReset(Contexts& contexts);
/// The trusted clock stands a day behind what rewards go by.
void ClampWalltime(Contexts& contexts);
/// The game catches up with so many seconds as if the player had been away. It is saved before.
void SkipTime(Contexts& contexts, double seconds);

}  // namespace DeveloperTools
}  // namespace game
