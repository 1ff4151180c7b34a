#pragma once
#include "game/screens/governors/GovernorItemView.h"
#include "game/widgets/MyConfirmButton.h"

namespace game {

/// A tool for traits as a card: its name, for which class it is, and how often it rolls.
class GovernorToolCard final : public engine::View {
public:
    /// An empty id shows an empty place.
    void SetItem(const std::string& productId, int count);

private:
    using Text = engine::Ref<engine::Label>;

    engine::Ref<engine::SceneObject> card_{this, "card"}, count_{this, "count"};
    engine::Ref<engine::Box> face_{this, "card"}, strip_{this, "strip"}, class_{this, "class"};
    engine::Ref<engine::Picture> picture_{this, "picture"}, classIcon_{this, "class/icon"};
    Text name_{this, "name"}, value_{this, "value"}, number_{this, "count/label"};
};

/// A tool of one kind is applied to a trait. The player goes through those that he has; at first none is chosen.
class GovernorToolPreview : public engine::View {
public:
    void SetData(GameMetaStateEntity* target, const std::string& traitId);
    void OnCreated() override;
    void OnEnabled() override { SelectionChanged(0); }

protected:
    virtual bool IsTool(const std::string& productId) const = 0;
    /// Whether the target bears it.
    virtual bool CanApply(const GameMetaStateEntity& target, const std::string& productId) = 0;
    virtual bool AsksFirst(const std::string& productId) const = 0;
    virtual void Apply(GameMetaStateEntity& target, const std::string& traitId, GameMetaStateEntity& item) = 0;

private:
    struct Stack {
        std::string productId;
        int count = 0;
    };
    /// The cheapest first.
    std::vector<Stack> ViableItems(const GameMetaStateEntity& target) const;
    /// So many places further; before the first one nothing is chosen.
    void SelectionChanged(int step);
    void Use();

    engine::Ref<GovernorToolCard> selectedItemView_{this, "tool"};
    engine::Ref<engine::Button> prevButton_{this, "previous"}, nextButton_{this, "next"};
    engine::Ref<MyConfirmButton> activateButton_{this, "use"};
    engine::Ref<engine::Label> description_{this, "description"};
    engine::Ref<engine::SceneObject> noItemIndicator_{this, "noItem"};
    EntityRef<GameMetaStateEntity> target_;
    std::string traitId_, selected_;
};

/// Whether the player has such a tool for the governor's class.
bool HasToolFor(const GameMetaStateEntity& governor, bool (*isTool)(std::string_view productId));

}  // namespace game
