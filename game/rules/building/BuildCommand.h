#pragma once
#include "game/lib/Enums.h"

namespace game {

class Contexts;
class GameEntity;

/// May this be built? All answers come from the rules:
/// - the rules, `GameRules::IsBuildingAllowed`, name all that is in the way. Texts that tell why ask them.
/// - the command does what IsAllowed says, if that can be paid. Whoever sends a BuildInputCommand by himself asks it.
/// - a button for the selected cell asks one of the others whether it can be pressed.
namespace BuildCommand {

/// Whatever it costs. Another building is only replaced by force.
bool IsAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type, bool forceReplace);

/// Whether another building than the present one could stand there, whatever it costs. Before one is replaced the
/// player is asked.
bool CanOffer(Contexts& contexts, const GameEntity* cell, BuildingType type);
/// The same, and it can be paid.
bool CanPlace(Contexts& contexts, const GameEntity* cell, BuildingType type);
/// Whether the selected cell's panel found the building, or its next level, possible and payable when it last looked.
bool CanOrder(Contexts& contexts, BuildingType type);

}  // namespace BuildCommand
}  // namespace game
