#pragma once

namespace game {

class Contexts;
class GameEntity;
class GameMetaStateEntity;

/// Where governors are.
namespace GovernorTools {

/// None for a cell without one, and for what is no academy.
GameMetaStateEntity* GetGovernorInTraining(Contexts& contexts, const GameEntity& academy);

}  // namespace GovernorTools
}  // namespace game
