#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"

namespace game {

struct Techtree;

/// Where the technologies of a page stand: tier below tier, each below those that it needs and, where there is room,
/// in the column of the first of them.
namespace TechTreeLayout {

inline constexpr int kColumns = 3;

struct Place {
    std::string techId;
    int row, column;
};
/// A technology that needs another of its page.
struct Link {
    int from, to;  // places
};
struct Page {
    std::vector<Place> places;
    std::vector<Link> links;
    int rows = 0;
};
Page Arrange(const Techtree& tree, TechSubTree subtree);

}  // namespace TechTreeLayout
}  // namespace game
