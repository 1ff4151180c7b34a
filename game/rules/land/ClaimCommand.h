#pragma once

namespace game {

class Contexts;
class GameEntity;

/// Asks for the cell to become the player's, with the bridge or tunnel that it takes. None asks for nothing.
void CreateClaimCommand(Contexts& contexts, const GameEntity* targetCell);
/// Whether that would begin now: it is allowed, and all of it can be paid.
bool CanClaim(Contexts& contexts, const GameEntity& cell);

}  // namespace game
