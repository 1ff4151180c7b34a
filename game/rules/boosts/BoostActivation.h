#pragma once

namespace game {

class Contexts;
class GameEntity;

/// Starting the boosts that run for a while. A film boost that runs already runs longer instead.
namespace BoostActivation {

/// The player's command; it is carried out in the next frame if the boost is still there and ready.
void Request(Contexts& contexts, GameEntity& boost);
/// Whether a button should offer it.
bool IsPossible(Contexts& contexts, const GameEntity& boost);

/// Seconds that one more film brings to a boost that ends in `timeLeft` seconds.
float SecondsAddedByAd(float timeLeft);

}  // namespace BoostActivation

namespace AdBoostHelper {
/// Seconds until the first film boost ends; 0 when none runs.
float GetNextAdBoostFinishedTimeSeconds(Contexts& contexts);
}  // namespace AdBoostHelper

}  // namespace game
