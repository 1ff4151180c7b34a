#pragma once
#include "game/lib/Enums.h"

namespace game {

class Contexts;

/// A kingdom that is there from the start, for whoever wants to see, measure or test the later game: land around the
/// castle with every kind of building that the map can have, joined by bridges and tunnels, each converter beside its
/// suppliers and all of them near stores, with the research, prestige and stocks that go with it. The same world gives
/// the same kingdom.
namespace Kingdom {

/// Lets the castle of a new world own `tiles` tiles, or as many as it can reach. They stand after the next frame of the
/// systems.
void Found(Contexts& contexts, int tiles);

/// And what its player would have: gems, and items of each kind, one of them running.
void GiveBelongings(Contexts& contexts);

/// Selects the oldest building of that kind in the running game, which opens its panel. Answers false as long as there
/// is none.
bool Select(BuildingType kind);

/// What the player asked for on the command line; below 0 for nothing.
struct Wish {
    int tiles = -1;  // 0 for a new game behind the tutorial
    int mapId = -1;
};
Wish& Wanted();
/// Before the new world is made: chooses its map, and leaves out the tutorial and all explanations.
void Prepare(Contexts& contexts);

}  // namespace Kingdom
}  // namespace game
