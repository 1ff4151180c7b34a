#include "game/screens/research/TechTreeLayout.h"

#include <algorithm>

#include "game/content/Techtree.h"

namespace game {

using TechTreeLayout::Link;
using TechTreeLayout::Page;
using TechTreeLayout::Place;

namespace {

bool IsFree(const Page& page, int row, int column) {
    return std::ranges::none_of(page.places, [&](const Place& p) { return p.row == row && p.column == column; });
}

/// The first place from a row on: in the wanted column if there is one, else in any.
Place FindPlace(const Page& page, const std::string& techId, int row, int wanted) {
    for (;; ++row) {
        if (wanted >= 0 && IsFree(page, row, wanted)) return {techId, row, wanted};
        for (int column = 0; column < TechTreeLayout::kColumns; ++column)
            if (IsFree(page, row, column)) return {techId, row, column};
    }
}

void Add(Page& page, const std::string& techId, const TechtreeEntry& tech, int firstRow) {
    const int added = static_cast<int>(page.places.size());
    int row = firstRow, wanted = -1;
    for (const std::string& needed : tech.Prereq) {
        const auto place = std::ranges::find(page.places, needed, &Place::techId);
        if (place == page.places.end()) continue;
        row = std::max(row, place->row + 1);
        if (wanted < 0) wanted = place->column;
        page.links.push_back({static_cast<int>(place - page.places.begin()), added});
    }
    page.places.push_back(FindPlace(page, techId, row, wanted));
    page.rows = std::max(page.rows, page.places.back().row + 1);
}

}  // namespace

Page TechTreeLayout::Arrange(const Techtree& tree, TechSubTree subtree) {
    std::vector<const std::pair<std::string, TechtreeEntry>*> techs;
    for (const auto& tech : tree.Data)
        if (tech.second.Subtree == subtree) techs.push_back(&tech);
    std::ranges::stable_sort(techs, {}, [](const auto* tech) { return tech->second.Tier; });

    Page page;
    int tier = 0, firstRow = 0;
    for (const auto* tech : techs) {
        if (tech->second.Tier != tier) firstRow = page.rows;
        tier = tech->second.Tier;
        Add(page, tech->first, tech->second, firstRow);
    }
    return page;
}

}  // namespace game
