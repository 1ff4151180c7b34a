#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"

namespace game {

struct Techtree;
struct TechtreeEntry;

/// Where the technologies of a page stand: tier below tier, each below those that it needs and, where there is room,
/// in the column of the first of them.
namespace TechTreeLayout {

inline constexpr int kColumns = 3;

struct Place {
    std::string techId;
    int row, column;
};
/// Where a line turns: so many columns from the left edge, in the middle of a row or in the gap above it.
struct Bend {
    float column;
    int row;
    bool isAbove;
    int lane = 0;  // -1 to 1: lines of several technologies lie side by side
};
/// A technology that needs another of its page. The line between them leads along free places and gaps, never behind
/// another technology.
struct Link {
    int from, to;  // places
    std::vector<Bend> line;
};
struct Page {
    std::vector<Place> places;
    std::vector<Link> links;
    int rows = 0;
};
Page Arrange(const Techtree& tree, TechSubTree subtree);

struct Need {
    std::string techId;
    int level;
};
/// What a technology needs of other pages.
std::vector<Need> NeedsElsewhere(const Techtree& tree, const TechtreeEntry& tech);

}  // namespace TechTreeLayout
}  // namespace game
