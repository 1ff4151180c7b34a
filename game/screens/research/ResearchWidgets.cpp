// Small parts that show research on other screens.

#include <algorithm>

#include "engine/tween/Tween.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/content/CastleUnlocks.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Text.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/research/ResearchProgressView.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiController.h"

namespace game {

/// Binds a progress bar to whatever is researched.
class ActiveResearchProgressView final : public engine::View {
public:
    bool toggleActive = false;  // there only while something is researched

    void OnStarted() override {
        Keep(Contexts::sharedInstance()
                 .gameMetaState->GetGroup(GameMetaStateMatcher::TechResearchActive)
                 ->Listen(GroupEvent::AddedOrRemoved, [this] { Show(); }));
        // The listener reports later changes only, so the state at the start has to be drawn by
        // hand.
        Show();
    }

private:
    void Show() {
        const GameMetaStateEntity* const research =
            TechStateTools::GetActiveResearch(*Contexts::sharedInstance().gameMetaState);
        // Switches this view's own object and not just the bar, so everything placed under it goes
        // too.
        if (toggleActive) Object().SetActive(research != nullptr);
        // With no research the id is empty, for which the inner view shows its text for no active
        // research.
        view_->SetData(research ? research->techStateInfo().Id : "");
    }

    engine::Ref<ResearchProgressView> view_{this, "progress"};
};
const engine::Registered<ActiveResearchProgressView> kActiveResearchProgressView{
    "ActiveResearchProgressView", {{"toggleActive", &ActiveResearchProgressView::toggleActive}}};

/// Pauses research and goes on with it. Before the first research it opens the tree.
class ResearchPauseButton final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { ResearchClicked(); });
    }
    // The sign does not listen to the research state, so it is read anew each time the button
    // appears.
    void OnEnabled() override { UpdateSign(); }

private:
    void ResearchClicked() {
        Contexts& contexts = Contexts::sharedInstance();
        GameMetaStateContext& meta = *contexts.gameMetaState;
        // Going on needs a remembered research that still has levels left; the has-check comes
        // first because the component may not exist.
        const bool canGoOn =
            meta.hasTechResearchLastActive() && !TechStateTools::IsComplete(contexts, meta.techResearchLastActive().Id);
        // The order matters: running research is paused even if it could also be resumed, and the
        // tree opens only when there is nothing to pause or resume.
        if (TechStateTools::IsTechResearchActive(meta)) {
            TechStateTools::PauseResearch(contexts);
            ContextsExt::NotePlayersAct(contexts);
        } else if (canGoOn) {
            // The id is copied out of the component, so it stays valid even if starting the
            // research replaces that component.
            TechStateTools::StartResearch(contexts, std::string(meta.techResearchLastActive().Id));
        } else if (UiController* ui = UiController::Instance()) {
            ui->ShowTechTreeView();
        }
        button_->ShowAnew();
        UpdateSign();
    }
    void UpdateSign() {
        const bool isActive = TechStateTools::IsTechResearchActive(*Contexts::sharedInstance().gameMetaState);
        // The sign shows what a click will do, not the present state: pause while research runs,
        // play otherwise.
        sign_->SetSprite(isActive ? "pause" : "play");
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Picture> sign_{this, "sign"};
};
const engine::Registered<ResearchPauseButton> kResearchPauseButton{"ResearchPauseButton"};

/// Counts the levels that were finished since the player last looked. It beats while there are any.
class ResearchFinishedNotificationBadgeView final : public engine::View {
public:
    void OnStarted() override {
        // The queue is watched for removal as well, so the badge also goes away when the queue is
        // emptied by taking its component off.
        Keep(Contexts::sharedInstance()
                 .gameMetaState->GetGroup(GameMetaStateMatcher::TechResearchFinishedQueue)
                 ->Listen(GroupEvent::AddedOrRemoved, [this] { RefreshLabel(); }));
        RefreshLabel();
    }

private:
    void RefreshLabel() {
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        size_t count = 0;
        if (meta.hasTechResearchFinishedQueue())
            for (const auto& [id, levels] : meta.techResearchFinishedQueue().Data) count += levels.size();
        // The beat below never ends by itself, so the old one must be stopped before the scale is
        // reset. Otherwise it would go on changing the scale, and each refresh would add another
        // beat.
        engine::Tween::Kill(badge_.Get());
        badge_->SetLocalScale({1, 1, 1});
        badge_->SetActive(count > 0);
        // Must come after the reset and the hiding, so that an empty badge is left still and at
        // its normal size.
        if (count == 0) return;
        label_->SetText(std::to_string(count));
        // Loops of -1 repeat without end, and Yoyo runs every second pass backwards, so the badge
        // grows to 1.3 and shrinks back.
        engine::Tween::Scale(badge_, {1.3f, 1.3f, 1}, 1).Delay(2).Loops(-1, engine::Loop::Yoyo);
    }

    engine::Ref<engine::SceneObject> badge_{this, "badge"};
    engine::Ref<engine::Label> label_{this, "badge/label"};
};
const engine::Registered<ResearchFinishedNotificationBadgeView> kResearchFinishedNotificationBadgeView{
    "ResearchFinishedNotificationBadgeView"};

/// Says what it takes to research, or to do it faster.
class UnlockResearchHintView final : public engine::View {
public:
    // Everything is worked out when the hint appears and not followed afterwards; a university
    // built while it is open shows up the next time.
    void OnEnabled() override {
        Contexts& contexts = Contexts::sharedInstance();
        // Without a lock state nothing is locked, so the university counts as unlocked.
        const bool isUnlocked = !contexts.gameMetaState->hasContentLockState() ||
                                ContentUnlockTools::IsUnlocked(*contexts.gameMetaState, BuildingType::University);
        // One university anywhere on the map is enough, whatever its level.
        const bool isBuilt = std::ranges::any_of(
            contexts.game->GetGroup(GameMatcher::Building)->GetEntities(),
            [](const GameEntity* cell) { return cell->building().Data == BuildingType::University; });
        const bool isPossible = isUnlocked && isBuilt;
        // Exactly one of the two roots is shown, and only the header under that one is written.
        root_->SetActive(!isPossible);
        altRoot_->SetActive(isPossible);
        if (isPossible) return altHeader_->SetText(T("Research/Hint3", Res::PrestigeToRichText()));
        // Two things can be missing here. If the university is unlocked, it just has to be built;
        // if not, the text names the castle level that unlocks it.
        header_->SetText(isUnlocked
                             ? T("Research/Hint2")
                             : T("Research/Hint1", CastleUnlocks::GetLevelForBuildingUnlock(BuildingType::University)));
    }

private:
    engine::Ref<engine::SceneObject> root_{this, "locked"}, altRoot_{this, "faster"};
    engine::Ref<engine::Label> header_{this, "locked/text"}, altHeader_{this, "faster/text"};
};
const engine::Registered<UnlockResearchHintView> kUnlockResearchHintView{"UnlockResearchHintView"};

}  // namespace game
