#pragma once
#include <array>

#include "engine/ui/Toggle.h"
#include "game/screens/governors/GovernorMergePreviews.h"
#include "game/screens/governors/GovernorToolPreviews.h"

namespace game {

/// A trait of a governor, and what it multiplies by. An empty id stands for a trait that he could get.
struct TraitValue {
    std::string id;
    float roll = 0;
    int degree = 0;
    double levelMultiplier = 1;

    double DegreeMultiplier() const;
    double Total() const { return levelMultiplier * roll * DegreeMultiplier(); }
};

/// What makes up the chosen trait's value, what it acts on, and what can be done with it. One of its three previews is
/// open at most.
class GovernorExpandedBottomInfoTraitLineView final : public engine::View {
public:
    void SetData(GovernorItemView::ViewMode mode, GameMetaStateEntity& governor, const TraitValue& trait);
    void OnCreated() override;

private:
    using Text = engine::Ref<engine::Label>;
    using Part = engine::Ref<engine::SceneObject>;

    void ShowValue(const TraitValue& trait);
    void ShowPreviews();
    engine::Routine BringIntoView();
    std::array<engine::Toggle*, 3> Buttons() const {
        return {upgradeButton_.Get(), rerollButton_.Get(), removeButton_.Get()};
    }

    Text name_{this, "name"}, text_{this, "description"}, baseVal_{this, "base/value"}, levelVal_{this, "level/value"},
        degreeHead_{this, "degree/head"}, degreeVal_{this, "degree/value"}, totalVal_{this, "total/value"},
        rolledVal_{this, "rerollPreview/trait/value"};
    Part info_{this, "info"}, actions_{this, "actions"}, canUpgrade_{this, "upgrade/hint"},
        canReroll_{this, "reroll/hint"}, canRemove_{this, "remove/hint"};
    engine::Ref<engine::Toggle> upgradeButton_{this, "upgrade"}, rerollButton_{this, "reroll"},
        removeButton_{this, "remove"};
    engine::Ref<GovernorTraitUpgradePreview> upgradePreview_{this, "upgradePreview"};
    engine::Ref<GovernorToolPreview> rerollPreview_{this, "rerollPreview"}, removePreview_{this, "removePreview"};
    std::string shown_;
};

/// A trait as a line that can be chosen.
class GovernorExpandedSideInfoTraitLineView final : public engine::View {
public:
    void SetData(GameMetaStateEntity& governor, const TraitValue& trait);

    const TraitValue& Trait() const { return trait_; }
    engine::Toggle& Choice() const { return *toggle_; }
    /// The merge that is being prepared has no use for it.
    bool IsStrikeoutLineVisible() const { return strikeoutLine_->IsActiveSelf(); }
    /// After the merges have changed that are possible or prepared.
    void RefreshMergeState();

private:
    engine::Ref<engine::Toggle> toggle_{this, "choice"};
    engine::Ref<engine::Box> card_{this};
    engine::Ref<engine::Label> text_{this, "text"}, degree_{this, "degree"}, value_{this, "value"};
    engine::Ref<engine::SceneObject> strikeoutLine_{this, "strikeout"}, upgradableArrow_{this, "arrow"};
    engine::Ref<GovernorTraitIconsView> traitIcons_{this, "traits"};
    EntityRef<GameMetaStateEntity> governor_;
    TraitValue trait_;

    friend class GovernorExpandedSideInfoView;
};

/// All traits of a governor, the best first. The details of the chosen one stand below it, or in a place of their own.
class GovernorExpandedSideInfoView final : public engine::View {
public:
    using ViewMode = GovernorItemView::ViewMode;
    using Line = GovernorExpandedSideInfoTraitLineView;

    engine::Event<> OnSelectionChanged;

    void SetData(ViewMode mode, GameMetaStateEntity* governor);
    /// None while nothing is chosen.
    const Line* SelectedTraitLineView() { return ChosenLine(); }
    std::string SelectedTraitId();
    void RefreshMergeState();
    /// None for the line itself.
    void ShowDetailsIn(engine::SceneObject* place);

    void OnCreated() override;

private:
    std::vector<TraitValue> TraitsOf(const GameMetaStateEntity& governor) const;
    /// What the player looks for; empty for nothing.
    std::string WantedTrait() const;
    void Select(Line* line);
    Line* ChosenLine();
    void UpdateHeader(const GameMetaStateEntity& governor);

    engine::Ref<engine::Label> header_{this, "headline"};
    engine::Rows<Line> lines_{this, "line"};
    engine::Ref<GovernorExpandedBottomInfoTraitLineView> details_{this, "details"};
    engine::Ref<GovernorMergePreview> addTrait_{this, "addTrait"};
    engine::Handle<engine::SceneObject> place_;
    EntityRef<GameMetaStateEntity> governor_;
    ViewMode mode_ = ViewMode::Normal;
};

/// What the governor's level multiplies his traits by.
double GovernorLevelMultiplier(const GameMetaStateEntity& governor);

}  // namespace game
