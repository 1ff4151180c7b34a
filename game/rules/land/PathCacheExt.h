#pragma once
#include "game/entities/CacheComponents.h"
#include "game/rules/land/PathFinder.h"

namespace game {

class CacheContext;
class Contexts;

/// All ways that were asked for since the land, a bridge, a tunnel or a trading post last changed, also those that do
/// not exist. Each set of contexts has its own.
namespace PathCacheExt {

/// Without options the way has at most five steps, all over the player's land.
HexPath GetPath(Contexts& contexts, HexCoord start, HexCoord end, const PathBlacklistAndOptions& options = {});

/// Paths that somebody holds stay as they are.
void ClearPathCache(CacheContext& cache);

}  // namespace PathCacheExt
}  // namespace game
