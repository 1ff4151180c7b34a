#pragma once
#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameEntity;

/// What a BuildInputCommand may do. Whoever offers one asks here first.
namespace BuildCommand {

/// Whatever it costs. Another building is only replaced by force.
bool IsAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type, bool forceReplace);
/// Whether it would begin now.
bool CanBuild(Contexts& contexts, const GameEntity& cell, BuildingType type, bool forceReplace);

}  // namespace BuildCommand
}  // namespace game
