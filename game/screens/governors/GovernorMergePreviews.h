#pragma once
#include "game/screens/governors/GovernorItemView.h"

namespace game {

/// The place of a donor in a merge. An empty one asks for a governor.
class GovernorDonorView final : public engine::View {
public:
    engine::Event<>& Picked() { return pick_->Clicked(); }
    engine::Event<>& Removed() { return remove_->Clicked(); }
    /// None for an empty place; it has the colours of the target's class.
    void SetData(GameMetaStateEntity* donor, GameMetaStateEntity& target, bool canPick);

private:
    engine::Ref<engine::Button> pick_{this}, remove_{this, "remove"};
    engine::Ref<engine::SceneObject> nobody_{this, "nobody"}, wanted_{this, "wanted"};
    engine::Ref<GovernorItemView> card_{this, "card"};
};

/// Two donors pass something on to a target, and are gone then. The preview shows who they are and what comes of it. It
/// is always up to date with its target.
class GovernorDonorsPreview : public engine::View {
public:
    /// Follows the merge for which a donor is being chosen, and offers no choice of its own.
    bool autoUpdateInSubview = false;

    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override;

protected:
    void SetTarget(GameMetaStateEntity* target);
    GameMetaStateEntity* Target() const { return target_.Get(); }
    virtual void FollowSituation();
    /// Both donors once they are there, else none.
    std::array<GameMetaStateEntity*, 2> ShowDonors(GameMetaStateEntity& target);

    virtual void Refresh() = 0;
    virtual GameMetaStateEntity* DonorIn(GameMetaStateEntity& target, int slot) const = 0;
    virtual void RemoveDonor(GameMetaStateEntity& target, int slot) = 0;
    /// The situation in which the player chooses that donor.
    virtual void AskForDonor(GameMetaStateEntity& target, int slot) = 0;
    virtual void Merge(GameMetaStateEntity& target) = 0;

    engine::Ref<engine::Label> header_{this, "header"}, newTraitName_{this, "newTraitName"},
        newGovernorLevel_{this, "newGovernorLevel"};
    engine::Ref<GovernorTraitIconsView> newTraitIcons_{this, "newTraitIcons"};
    engine::Ref<engine::SceneObject> newTraitLine_{this, "newTraitLine"};
    engine::Ref<engine::Button> mergeButton_{this, "merge"};

private:
    engine::RefList<GovernorDonorView> donors_{this, "donors"};
    GovernorObserver observer_;
    EntityRef<GameMetaStateEntity> target_;
};

/// Gives the target a trait that both donors have.
class GovernorMergePreview final : public GovernorDonorsPreview {
public:
    void SetData(GameMetaStateEntity* target) { SetTarget(target); }
    void OnCreated() override;

private:
    void Refresh() override;
    GameMetaStateEntity* DonorIn(GameMetaStateEntity& target, int slot) const override;
    void RemoveDonor(GameMetaStateEntity& target, int slot) override;
    void AskForDonor(GameMetaStateEntity& target, int slot) override;
    void Merge(GameMetaStateEntity& target) override;

    /// The one that the target gets; another one when `step` is 1.
    std::string ChooseTrait(GameMetaStateEntity& target, const std::vector<std::string>& possible, size_t step);
    void ShowResult(GameMetaStateEntity& target, const std::array<GameMetaStateEntity*, 2>& donors,
                    const std::string& traitId);

    engine::Ref<engine::Button> traitSelectButton_{this, "otherTrait"};
    engine::Ref<engine::SceneObject> multipleTraitHint_{this, "severalTraits"};
};

/// Raises the degree of a trait that all three have in the same.
class GovernorTraitUpgradePreview final : public GovernorDonorsPreview {
public:
    void SetData(GameMetaStateEntity* target, const std::string& traitId);

private:
    void FollowSituation() override;
    void Refresh() override;
    GameMetaStateEntity* DonorIn(GameMetaStateEntity& target, int slot) const override;
    void RemoveDonor(GameMetaStateEntity& target, int slot) override;
    void AskForDonor(GameMetaStateEntity& target, int slot) override;
    void Merge(GameMetaStateEntity& target) override;

    std::string traitId_;
};

}  // namespace game
