#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Localisation.h"
#include "game/map/CameraController.h"
#include "game/screens/quests/Goals.h"
#include "game/screens/quests/GuideQuestHint.h"
#include "game/widgets/RoomBesideSheet.h"
#include "game/widgets/UiController.h"

namespace game {

/// One goal of the list below.
class GuideQuestHudUiEntry final : public engine::View {
public:
    void Show(const QuestEntity& quest) {
        const bool isFinished = Goals::IsFinished(quest);
        shortDesc_->SetText(quest.description().Short());
        background_->SetVariant(isFinished ? "done" : "");
        checkmark_->SetActive(isFinished);
        bar_->Object().SetActive(quest.hasProgress() && !isFinished);
        bar_->SetSize(Goals::ShareOf(quest));
    }

private:
    engine::Ref<engine::Box> background_{this};
    engine::Ref<engine::Label> shortDesc_{this, "text"};
    engine::Ref<engine::SceneObject> checkmark_{this, "check"};
    engine::Ref<engine::ScrollBar> bar_{this, "bar"};
};
const engine::Registered<GuideQuestHudUiEntry> kGuideQuestHudUiEntry{"GuideQuestHudUiEntry"};

/// The goals that the player works on or may collect, on the main screen: as many as there are rows. All of it is one
/// button, which opens the whole list.
class GuideQuestHudUiView final : public engine::View, public GuideQuestHint {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { ShowOverview(); });
        Listen(Localisation::Main().onLanguageChanged, [this] { isDirty_ = true; });
        arrow_->SetActive(false);
    }

    void OnStarted() override {
        constexpr float kFirstUpdate = 1, kInterval = 0.1f;
        QuestContext& quests = *Contexts::sharedInstance().quest;
        relevantQuests_ = quests.GetGroup(
            QuestMatcher::AllOf(QuestMatcher::GuideQuest, QuestMatcher::State).NoneOf(QuestMatcher::Complete));
        const auto mark = [this] { isDirty_ = true; };
        Keep(relevantQuests_->Listen(GroupEvent::AddedOrRemoved, mark));
        Keep(quests.GetGroup(QuestMatcher::AllOf(QuestMatcher::GuideQuest, QuestMatcher::Progress))
                 ->Listen(GroupEvent::Added, mark));
        ShowQuests();
        CallRepeatedly(kFirstUpdate, kInterval, [this] {
            if (std::exchange(isDirty_, false)) ShowQuests();
            UncoverCastle();
        });
    }

    void ShowArrow() override { arrow_->SetActive(true); }

private:
    void ShowOverview() {
        seenOverview_ = true;
        arrow_->SetActive(false);
        if (UiController* ui = UiController::Instance()) ui->ShowGuideQuestOverviewUiView();
    }

    void ShowQuests() {
        size_t shown = 0;
        int finished = 0;
        bool showsFinished = false;
        for (const QuestEntity* quest : Goals::InOrder(*relevantQuests_)) {
            const bool isFinished = Goals::IsFinished(*quest);
            finished += isFinished;
            if (shown == items_.size() || (!isFinished && quest->state().Value != State_States::Active)) continue;
            items_[shown]->Object().SetActive(true);
            items_[shown++]->Show(*quest);
            showsFinished |= isFinished;
        }
        for (size_t i = shown; i < items_.size(); ++i) items_[i]->Object().SetActive(false);

        clickmeIndicator_->SetActive(showsFinished);
        finishedCount_->SetText(std::to_string(finished));
        // A player who has opened the list knows where it is.
        if (showsFinished && !seenOverview_) ShowArrow();
        if (shown == 0) arrow_->SetActive(false);
    }

    /// The first goals come before the player knows that he can drag the map, and speak of buildings beside the castle.
    /// So they do not lie on it. That is seen to once, after the map has gone back from the last panel.
    void UncoverCastle() {
        constexpr int kRest = 14, kHighestOfBeginners = 3;
        if (restedFor_ == kRest) return;
        const UiController* ui = UiController::Instance();
        restedFor_ = arrow_->IsActive() && ui && !ui->CurrentView() ? restedFor_ + 1 : 0;
        CameraController* camera = restedFor_ == kRest ? CameraController::Instance() : nullptr;
        const GameEntity* castle = camera ? GridEntityExt::GetCastleCell(*Contexts::sharedInstance().game) : nullptr;
        const bool isNew = castle && castle->hasLevel() && castle->level().Data <= kHighestOfBeginners;
        if (isNew && camera->Moves() == 0 && LieOnBuildings(*camera)) camera->ShowWithin(*castle, FreePart());
    }
    bool LieOnBuildings(const CameraController& camera) const {
        const engine::Rect below = Below(), beside = Beside();
        const auto isHidden = [&](const GameEntity* cell) {
            return camera.Shows(*cell, {0, 0, 1, 1}) && !camera.Shows(*cell, below) && !camera.Shows(*cell, beside);
        };
        return std::ranges::any_of(
            Contexts::sharedInstance()
                .game->GetGroup(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building))
                ->GetEntities(),
            isHidden);
    }
    /// Below the goals, or beside them in a window that is too low.
    engine::Rect FreePart() const {
        constexpr float kEnough = 200;  // in units of the canvas
        const engine::Rect below = Below();
        return below.height * Transform().FindCanvas()->Root().Transform().Height() < kEnough ? Beside() : below;
    }
    engine::Rect Below() const {
        const engine::Canvas& canvas = Transform().FindCanvas()->Root();
        const engine::Vector2 screen = canvas.Transform().Size();
        const float foot = Transform().WorldCorners()[0].y / canvas.Scale();
        const float bar = screen.x > screen.y ? 0 : RoomBesideSheet::kBarHeight;
        return {0, bar / screen.y, 1, (foot - bar) / screen.y};
    }
    engine::Rect Beside() const {
        const engine::Canvas& canvas = Transform().FindCanvas()->Root();
        const float side = Transform().WorldCorners()[2].x / canvas.Scale() / canvas.Transform().Width();
        return {side, 0, 1 - side, 1};
    }

    engine::Ref<engine::Button> button_{this};
    engine::RefList<GuideQuestHudUiEntry> items_{this, "rows"};
    engine::Ref<engine::SceneObject> clickmeIndicator_{this, "badge"}, arrow_{this, "arrow"};
    engine::Ref<engine::Label> finishedCount_{this, "badge/label"};
    Group<QuestEntity>* relevantQuests_ = nullptr;
    bool seenOverview_ = false, isDirty_ = false;
    int restedFor_ = 0;  // looks at the map without a panel, up to those that are enough
};
const engine::Registered<GuideQuestHudUiView> kGuideQuestHudUiView{"GuideQuestHudUiView"};

}  // namespace game
