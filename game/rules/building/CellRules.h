#pragma once

namespace game {

class GameEntity;

// What the balance data says about the building on a cell. All are false without one.
namespace GridEntityExt {

bool IsResourceConverter(const GameEntity& cell);
bool IsCollectorBuilding(const GameEntity& cell);
bool IsProductionBuilding(const GameEntity& cell);
bool IsBandit(const GameEntity& cell);
/// Whether carts may bring it more than it can take in.
bool WantsOverloadTest(const GameEntity& cell);

}  // namespace GridEntityExt
}  // namespace game
