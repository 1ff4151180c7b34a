#pragma once
#include <vector>

#include "game/lib/HexCoord.h"

namespace game {

class Contexts;
class GameEntity;

/// The player's trading posts, each in reach of the next, carry a village's reach to buildings far away. Such a
/// building is linked to the village by a GridPosition. Main thread only.
namespace TradeNetworkTools {

/// How many posts the village reaches, from post to post.
int GetReachableTradepostsAmount(Contexts& contexts, HexCoord village);
/// The cells beside these posts that could be linked. One that lies beside two posts comes twice.
std::vector<HexCoord> FindEligibleTradeRouteCells(Contexts& contexts, HexCoord village);
bool IsEligibleForRemoteTradeBoost(Contexts& contexts, const GameEntity& cell);

struct Links {
    int toVillage = 0, elsewhere = 0;
};
Links GetUtilizedRemoteBoostAmount(Contexts& contexts, HexCoord village);

}  // namespace TradeNetworkTools
}  // namespace game
