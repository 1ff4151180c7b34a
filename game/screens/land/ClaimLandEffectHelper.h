#pragma once
#include <string>

namespace game {

class GameEntity;

namespace ClaimLandEffectHelper {

/// Appends what the cell gives to the whole realm once it is claimed. `first` says that nothing stands before it in the
/// caller's list.
void DescribeEffects(std::string& text, const GameEntity& cell, bool first);

}  // namespace ClaimLandEffectHelper
}  // namespace game
