#pragma once
#include <vector>

#include "engine/ui/Box.h"
#include "engine/ui/Layout.h"
#include "game/screens/research/TechTreeEntryView.h"
#include "game/screens/research/TechTreeLayout.h"

namespace game {

/// A page of the tree: the technologies of a category, and lines from each to those that need it. It is drawn from the
/// content, and anew when that changes.
class TechTreePage final : public engine::View {
public:
    TechSubTree subtree{};
    engine::Event<const std::string& /*techId*/> Chosen;

    void OnCreated() override;
    /// Lines to what can be researched are bright.
    void OnEnabled() override { ColorLines(); }

private:
    /// From the middle of one row to that of a lower one. Its two ends hide what lies behind them.
    struct Line {
        std::string to;
        std::vector<engine::Handle<engine::Box>> pieces;
    };

    void Build();
    void AddEntry(const TechTreeLayout::Place& place);
    void AddLine(const TechTreeLayout::Link& link, const std::string& to);
    void ColorLines();

    engine::Ref<engine::SceneObject> lines_{this, "lines"}, entries_{this, "entries"};
    engine::Ref<engine::LayoutElement> room_{this};
    std::vector<Line> links_;
};

}  // namespace game
