#include "game/screens/research/TechTreePage.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

constexpr float kRowHeight = 218, kEntryHeight = 180, kTop = 24;  // a mark stands over the edge of the first row
constexpr float kLine = 6, kGap = 12;                             // from one entry to its neighbour

float MiddleOf(int column) { return (static_cast<float>(column) + 0.5f) / TechTreeLayout::kColumns; }
float TopOf(int row) { return kTop + static_cast<float>(row) * kRowHeight; }

}  // namespace

void TechTreePage::OnCreated() {
    Build();
    Listen(BalanceTools::BalanceDataChanged, [this](int) { Build(); });
    Keep(Contexts::sharedInstance()
             .gameMetaState->GetGroup(GameMetaStateMatcher::Level)
             ->Listen(GroupEvent::Added, [this] {
                 if (Object().IsActive()) ColorLines();
             }));
}

void TechTreePage::Build() {
    for (engine::SceneObject* parent : {lines_.Get(), entries_.Get()})
        for (int i = parent->ChildCount() - 1; i >= 0; --i) parent->Child(i)->Destroy();
    links_.clear();
    const TechTreeLayout::Page page = TechTreeLayout::Arrange(BalanceTools::Data().Techtree, subtree);
    for (const TechTreeLayout::Link& link : page.links) AddLine(link, page.places[static_cast<size_t>(link.to)].techId);
    for (const TechTreeLayout::Place& place : page.places) AddEntry(place);
    room_->SetPreferredHeight(TopOf(page.rows));
    ColorLines();
}

void TechTreePage::AddEntry(const TechTreeLayout::Place& place) {
    auto* entry = engine::Template::Instantiate<TechTreeEntryView>("TechTreeEntry", entries_);
    engine::RectTransform& rect = entry->Transform();
    rect.SetAnchors({MiddleOf(place.column) - 0.5f / TechTreeLayout::kColumns, 1},
                    {MiddleOf(place.column) + 0.5f / TechTreeLayout::kColumns, 1});
    const float top = -TopOf(place.row);
    rect.SetOffsets({kGap, top - kEntryHeight}, {-kGap, top});
    entry->SetData(place.techId);
    Listen(entry->Clicked(), [this, id = place.techId] { Chosen.Raise(id); });
}

void TechTreePage::AddLine(const TechTreeLayout::Link& link, const std::string& to) {
    constexpr float kLaneWidth = 11;
    const auto heightOf = [](const TechTreeLayout::Bend& bend) {
        return TopOf(bend.row) + (bend.isAbove
                                      ? (kEntryHeight - kRowHeight) / 2 + static_cast<float>(bend.lane) * kLaneWidth
                                      : kEntryHeight / 2);
    };
    Line line{to, {}};
    for (size_t i = 1; i < link.line.size(); ++i) {
        const TechTreeLayout::Bend &from = link.line[i - 1], &end = link.line[i];
        const auto [left, right] =
            std::minmax({from.column / TechTreeLayout::kColumns, end.column / TechTreeLayout::kColumns});
        const auto [top, bottom] = std::minmax({heightOf(from), heightOf(end)});
        auto* box = engine::Template::Instantiate<engine::Box>("TechTreeLine", lines_);
        auto& rect = *box->Object().Get<engine::RectTransform>();
        rect.SetAnchors({left, 1}, {right, 1});
        rect.SetOffsets({-kLine / 2, -bottom - kLine / 2}, {kLine / 2, -top + kLine / 2});
        line.pieces.emplace_back(box);
    }
    links_.push_back(std::move(line));
}

void TechTreePage::ColorLines() {
    for (const Line& line : links_) {
        const bool isOpen = !TechStateTools::HasMissingDependencies(Contexts::sharedInstance(), line.to);
        for (const auto& piece : line.pieces) {
            piece->SetVariant(isOpen ? "open" : "");
            if (isOpen) piece->Object().SetSiblingIndex(lines_->ChildCount() - 1);  // over the dark ones
        }
    }
}

bool FromText(std::string_view text, TechSubTree& subtree) {
    const std::optional<TechSubTree> value = ParseEnum<TechSubTree>(text);
    if (value) subtree = *value;
    return value.has_value();
}

const engine::Registered<TechTreePage> kTechTreePage{"TechTreePage", {{"subtree", &TechTreePage::subtree}}};

}  // namespace game
