#include "game/screens/research/TechTreeLayout.h"

#include <algorithm>
#include <map>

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
        page.links.push_back({static_cast<int>(place - page.places.begin()), added, {}});
    }
    page.places.push_back(FindPlace(page, techId, row, wanted));
    page.rows = std::max(page.rows, page.places.back().row + 1);
}

/// Draws the lines once everything has its place.
class Drawer {
public:
    explicit Drawer(Page& page) : page_(page) {}

    void Draw(Link& link) {
        const Place &from = page_.places[static_cast<size_t>(link.from)],
                    &to = page_.places[static_cast<size_t>(link.to)];
        const float start = Middle(from.column), end = Middle(to.column);
        const float way = ChooseWay(from, to);
        link.line = {{start, from.row, false}};
        if (way != start) Cross(link, start, way, from.row + 1);
        if (way != end) Cross(link, way, end, to.row);
        link.line.push_back({end, to.row, false});
    }

private:
    static float Middle(int column) { return static_cast<float>(column) + 0.5f; }

    /// Down the column of either end where nothing stands between them, else between two columns.
    float ChooseWay(const Place& from, const Place& to) const {
        for (const int column : {from.column, to.column}) {
            bool isOpen = true;
            for (int row = from.row + 1; row < to.row; ++row) isOpen &= IsFree(page_, row, column);
            if (isOpen) return Middle(column);
        }
        const int beside =
            to.column < from.column || to.column == TechTreeLayout::kColumns - 1 ? from.column : from.column + 1;
        return static_cast<float>(std::max(beside, 1));
    }

    void Cross(Link& link, float from, float to, int row) {
        const int lane = LaneOf(link.from, row);
        link.line.push_back({from, row, true, lane});
        link.line.push_back({to, row, true, lane});
    }

    /// Each technology has a lane of its own in a gap, as long as there are any.
    int LaneOf(int source, int row) {
        constexpr int kLanes[] = {0, 1, -1};
        std::vector<int>& sources = gaps_[row];
        auto place = std::ranges::find(sources, source);
        if (place == sources.end()) place = sources.insert(place, source);
        return kLanes[static_cast<size_t>(place - sources.begin()) % std::size(kLanes)];
    }

    Page& page_;
    std::map<int, std::vector<int>> gaps_;  // by the row below
};

}  // namespace

std::vector<TechTreeLayout::Need> TechTreeLayout::NeedsElsewhere(const Techtree& tree, const TechtreeEntry& tech) {
    std::vector<Need> needs;
    for (size_t i = 0; i < tech.Prereq.size(); ++i) {
        const TechtreeEntry* needed = tree.Data.Find(tech.Prereq[i]);
        if (needed && needed->Subtree != tech.Subtree)
            needs.push_back({tech.Prereq[i], i < tech.PrereqLvl.size() ? tech.PrereqLvl[i] : 1});
    }
    return needs;
}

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
    Drawer drawer(page);
    for (Link& link : page.links) drawer.Draw(link);
    return page;
}

}  // namespace game
