#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/ui/Box.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Rows.h"

namespace game {

class GameMetaStateEntity;
struct GovernorTraits;

/// What a trait acts on, in a ring that tells its degree.
class GovernorTraitIconView final : public engine::View {
public:
    struct Icon {
        std::string sprite;
        int degree = 0;
        std::optional<engine::Color> color;
    };
    void SetIcon(const Icon& icon);

private:
    engine::Ref<engine::Box> ring_{this};
    engine::Ref<engine::Picture> sign_{this, "good"};
};

/// Icons beside or below one another. They become smaller where there is no room for them.
class GovernorTraitIconSubgroupView final : public engine::View {
public:
    /// Of the width of its place, for all of them.
    float share = 1;

    void Show(const std::vector<GovernorTraitIconView::Icon>& icons);

    void OnEnabled() override { Fit(); }
    void OnFrame() override { Fit(); }

private:
    void Fit();

    engine::Rows<GovernorTraitIconView> icons_{this, "icon"};
    float room_ = 0;  // for which they have their size
};

/// The icons of traits: six in a row, the others in turn on the left and on the right of the portrait, where there are
/// such places.
class GovernorTraitIconsView final : public engine::View {
public:
    /// All traits, the best first. None has no icons.
    void SetData(const GovernorTraits* traits);
    /// A single trait; for an empty id, whether the governor could get one more.
    void SetData(GameMetaStateEntity& governor, const std::string& traitId, int degree);

private:
    using Icons = std::vector<GovernorTraitIconView::Icon>;
    using Group = engine::Ref<GovernorTraitIconSubgroupView>;

    static void AddTrait(Icons& icons, const std::string& traitId, int degree);
    void Show(const Icons& icons);

    Group bottom_{this, "traitsBelow"}, left_{this, "traitsLeft", engine::kOptional},
        right_{this, "traitsRight", engine::kOptional};
};

/// The traits with their degrees, the highest degree first. Equal ones keep the order of the traits.
std::vector<std::pair<std::string, int>> TraitsByDegree(const GovernorTraits& traits);

}  // namespace game
