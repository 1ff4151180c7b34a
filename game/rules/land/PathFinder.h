#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "game/lib/AStarNode.h"
#include "game/lib/Grid2.h"

namespace game {

class GameContext;
class GameEntity;
struct PathBlacklistAndOptions;

/// The cells of a way, both ends included; none where no way leads. Many hold the same list, and nobody changes it.
using HexPath = std::shared_ptr<const std::vector<HexCoord>>;

/// Searches ways over the map of one game. A way has energy for a few steps, and trading posts can refill it, so one
/// cell may be crossed twice with different energy. The first arrival counts, which need not be the cheapest one.
/// Ask PathCacheExt, which remembers the answers.
class PathFinder {
public:
    explicit PathFinder(GameContext& game) : game_(game) {}

    /// The goal may be a cell that could not be crossed. Throws when the search grows out of bounds.
    HexPath Find(HexCoord start, HexCoord goal, const PathBlacklistAndOptions& options);

private:
    struct Step {
        AStarNode node;
        int32_t from;  // the step before it; kNone for the start
        float cost;    // since the start
    };
    /// A step whose neighbours have not been looked at yet. Of equal scores the lower slot goes first; a slot that has
    /// become free is the next to be taken.
    struct Open {
        float score;
        int32_t slot, step;
        bool operator<(const Open& other) const {  // the best one is the greatest
            return score != other.score ? score > other.score : slot > other.slot;
        }
    };

    static constexpr int32_t kNone = -1;
    static constexpr int16_t kNeverEntered = -32768;

    void Begin(HexCoord start, HexCoord goal, int energy);
    void Add(const Step& step);
    int32_t TakeBest();
    HexPath PathTo(int32_t step) const;

    bool MayCross(HexCoord place, const PathBlacklistAndOptions& options) const;
    /// Bridges and tunnels are entered and left along their axis.
    bool CanGo(HexCoord from, HexCoord direction) const;
    /// Water or a mountain without a bridge or tunnel: a way can begin or end there, at a price, but not cross it.
    bool IsWilderness(HexCoord place) const;

    GameContext& game_;
    HexCoord start_, goal_;
    std::vector<Step> steps_;
    std::vector<Open> open_;  // a heap
    std::vector<int32_t> freeSlots_;
    int32_t nextSlot_ = 0;
    Grid2<int16_t> energy_;  // the most with which each cell has been entered
};

}  // namespace game
