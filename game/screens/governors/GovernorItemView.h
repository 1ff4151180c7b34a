#pragma once
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/screens/governors/GovernorTraitIcons.h"

namespace game {

using GovernorObserver = EntityChangeObserver<GameMetaStateEntity>;

/// A star for each trait beyond the first, so that every governor has one.
class GovernorTierStarView final : public engine::View {
public:
    void SetTier(int tier);

private:
    engine::RefList<engine::SceneObject> stars_{this};
};

/// The level, and how much of the next one is paid. It follows its governor while it is shown.
class GovernorLevelAndXpView final : public engine::View {
public:
    void SetData(GameMetaStateEntity* governor);

    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override { observer_.SetObservationTarget(nullptr); }

private:
    void UpdateData();

    engine::Ref<engine::ScrollBar> slider_{this, "bar"};
    engine::Ref<engine::Label> levelText_{this, "text", engine::kOptional};
    GovernorObserver observer_;
    EntityRef<GameMetaStateEntity> governor_;
};

/// Keeps a governor from being given away in a merge, or no longer.
class GovernorLockButton final : public engine::View {
public:
    void SetData(GameMetaStateEntity* governor);
    void OnCreated() override;

private:
    void ShowLock();

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Picture> lockImage_{this, "sign"};
    EntityRef<GameMetaStateEntity> governor_;
};

/// A governor's card. It follows its governor, and shows only what its template has.
class GovernorItemView final : public engine::View {
public:
    using ViewMode = GovernorViewContext_ViewMode;

    /// A sentence about the building where he is; without one its name alone stands there.
    std::string placeTerm;

    /// None shows an empty place.
    void SetData(ViewMode mode, GameMetaStateEntity* governor);
    /// After the merges have changed that are possible or prepared.
    void RefreshMergeState();
    // What a merge leaves open.
    void ClearPortraitAndTraits();
    void ClearForUpgradePreview();

    void OnCreated() override;

private:
    using Part = engine::Ref<engine::SceneObject>;

    void ShowGovernor(const GameMetaStateEntity& governor);
    void ShowEmptyPlace();
    void ShowPlace(const GameMetaStateEntity& governor);
    void UpdateOverlayState(GameMetaStateEntity* governor);

    engine::Ref<engine::Box> frame_{this, {}, engine::kOptional}, gradient_{this, "gradient", engine::kOptional},
        classIconBackground_{this, "class", engine::kOptional};
    engine::Ref<engine::Picture> classIcon_{this, "class/icon", engine::kOptional},
        portrait_{this, "portrait", engine::kOptional}, overlayIcon_{this, "overlay/icon", engine::kOptional},
        placePicture_{this, "place/picture", engine::kOptional};
    engine::Ref<engine::Label> deploymentText_{this, "place/text", engine::kOptional};
    Part deploymentRoot_{this, "place", engine::kOptional}, darkOverlay_{this, "overlay", engine::kOptional},
        lockIcon_{this, "locked", engine::kOptional}, canMerge_{this, "canMerge", engine::kOptional},
        canUpgrade_{this, "canUpgrade", engine::kOptional};
    engine::Ref<GovernorTraitIconsView> traitIcons_{this, {}, engine::kOptional};
    engine::Ref<GovernorTierStarView> tierView_{this, "stars", engine::kOptional};
    engine::Ref<GovernorLevelAndXpView> levelAndXpView_{this, "level", engine::kOptional};

    GovernorObserver observer_;
    EntityRef<GameMetaStateEntity> governor_;
    ViewMode mode_ = ViewMode::Normal;
};

}  // namespace game
