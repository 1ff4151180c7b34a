#pragma once
#include "game/entities/GameMetaStateContext.h"
#include "game/screens/governors/GovernorItemView.h"
#include "game/screens/villages/NeutralVillageQuestProgressView.h"
#include "game/widgets/MyConfirmButton.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// Pauses the deliveries or goes on with them, and says why it cannot, or what another try would cost.
class NeutralVillageQuestPauseResumeButton final : public engine::View {
public:
    void UpdateQuest(GameEntity& center);
    engine::Event<>& Clicked() { return button_->Clicked(); }

private:
    engine::Ref<engine::Button> button_{this, "pause"};
    engine::Ref<engine::Picture> mainImage_{this, "pause/sign"};
    engine::Ref<engine::Label> message_{this, "message"};
};

/// Whom the village offers. A tap shows all about him.
class GovernorQuestSlotView final : public engine::View {
public:
    void OnCreated() override;
    void UpdateQuest(const GameEntity& center);

private:
    engine::Ref<GovernorItemView> governorItemView_{this, "card"};
    engine::Ref<engine::SceneObject> noGovernorIndicator_{this, "nobody"};
    engine::Ref<engine::Button> button_{this};
};

/// What a neutral village wants, how much of it there is, and what the player gets for it.
class NeutralVillageQuestView final : public UiViewBehaviour {
public:
    /// Whether carts can come there from the castle. False for no cell.
    static bool IsVillageReachable(const GameEntity* center);

    void OnCreated() override;
    void OnPreShow() override;
    void OnPostHide() override;
    void OnFrame() override;

    /// Shows everything anew.
    void UpdateQuestViews(GameEntity& center);

private:
    void UpdateCompleteButton(GameEntity& center, bool isComplete);
    void QuestPauseResumeClicked();
    void QuestCompleteClicked();
    /// None when it is no neutral village centre, or no more.
    static GameEntity* Center();

    Ref<NeutralVillageQuestProgressView> progressView_{this, "quest"};
    Ref<NeutralVillageQuestPauseResumeButton> pauseResumeButton_{this, "foot"};
    Ref<MyConfirmButton> completeButton_{this, "complete"};
    Ref<Label> completeButtonText_{this, "complete/label"};
    Ref<GovernorQuestSlotView> governorQuestSlotView_{this, "offer"};
    Ref<SceneObject> pause_{this, "pause"}, foot_{this, "foot"}, timeShiftView_{this, "waiting"};
    EntityRef<GameMetaStateEntity> offered_;
    std::string problem_;  // why nothing can be delivered, as it was last shown
    float nextLook_ = 0;
};

}  // namespace game
