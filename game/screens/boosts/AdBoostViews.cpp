// The pop-up with the boosts that cost nothing, and the button of each of them.

#include <algorithm>
#include <cmath>

#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/frame/GameClock.h"
#include "game/widgets/EntityTimeRemainingView.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// Starts a film boost, or lets it run longer, and shows how long it still runs. There only while the boost exists.
class AdBoostButtonView final : public engine::View {
public:
    // The template's "boost" attribute fills this. The button stays hidden until a boost with the
    // same BoostId exists.
    std::string boostId;

    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            if (boost_) BoostActivation::Request(Contexts::sharedInstance(), *boost_);
        });
        Listen(boostEntityObserver_.OnChanged, [this](const GameEntity& boost, int index, void*) {
            if (!boost.isEnabled()) return Attach(nullptr);
            if (index == GameComponentsLookup::FsmData || index == GameComponentsLookup::Timestamp) Update();
        });
        auto* boosts = Contexts::sharedInstance().game->GetGroup(
            GameMatcher::AllOf(GameMatcher::BoostId, GameMatcher::FsmData, GameMatcher::GlobalBoost));
        // Catches a boost that enters the group after this view was created; the search below
        // finds one that is already there.
        Listen(boosts->OnEntityAdded, [this](GameEntity& boost, int, void*) {
            if (boost.boostId().Data == boostId) Attach(&boost);
        });
        const auto all = boosts->GetEntities();
        const auto found =
            std::ranges::find_if(all, [this](const GameEntity* boost) { return boost->boostId().Data == boostId; });
        Attach(found == all.end() ? nullptr : *found);
    }
    /// What another film brings changes with the time, not only with the boost.
    void OnEnabled() override {
        CallRepeatedly(0, 1, [this] { Update(); });
    }
    void OnDisabled() override { CancelCalls(); }

private:
    // A null boost hides the button, and Update then returns before it reads anything. boost_ has
    // to be set first because Update works from it.
    void Attach(GameEntity* boost) {
        boost_ = boost;
        boostEntityObserver_.SetObservationTarget(boost);
        Object().SetActive(boost != nullptr);
        Update();
    }

    void Update() {
        Contexts& contexts = Contexts::sharedInstance();
        if (!boost_ || !contexts.game->hasCurrentTime()) return;
        const bool isActive = boost_->fsmData().State == FsmData_FsmState::Active;
        // The rules are asked here instead of the state, so a running boost does not by itself
        // switch the button off.
        button_->SetInteractable(BoostActivation::IsPossible(contexts, *boost_));
        activeTimerView_->Object().SetActive(isActive);
        activeTimerView_->SetObservationTarget(isActive ? boost_.Get() : nullptr);
        resting_->SetActive(!isActive);

        // Without a timestamp the boost counts as having no time left, and SecondsAddedByAd starts
        // from 0.
        const float left =
            boost_->hasTimestamp() ? GameClock::TimeLeft(boost_->timestamp(), contexts.game->currentTime()) : 0;
        // Rounds to whole minutes before the split into hours, so the minutes cannot read 60: 7190
        // seconds are 119.8 minutes, become 120 and show as "+2:00h".
        const int minutes = static_cast<int>(std::nearbyint(BoostActivation::SecondsAddedByAd(left) / 60));
        // Update is called again and again while the view is enabled, so the text is set only when
        // the minute count differs from the one shown.
        if (std::exchange(shownMinutes_, minutes) != minutes)
            timeAddedText_->SetText(Format("+{0}:{1:00}h", minutes / 60, minutes % 60));
    }

    engine::Ref<engine::Button> button_{this, "activate"};
    engine::Ref<engine::Label> timeAddedText_{this, "activate/label"};
    engine::Ref<EntityTimeRemainingView> activeTimerView_{this, "timer"};
    engine::Ref<engine::SceneObject> resting_{this, "resting"};
    EntityChangeObserver<GameEntity> boostEntityObserver_;
    EntityRef<GameEntity> boost_;
    // Differs from every count that is not negative, so the first such count is written.
    int shownMinutes_ = -1;
};
const engine::Registered<AdBoostButtonView> kAdBoostButtonView{"AdBoostButtonView",
                                                               {{"boost", &AdBoostButtonView::boostId}}};

class AdBoostView final : public UiViewBehaviour {};
const engine::Registered<AdBoostView, UiViewBehaviour> kAdBoostView{"AdBoostView"};

}  // namespace game
