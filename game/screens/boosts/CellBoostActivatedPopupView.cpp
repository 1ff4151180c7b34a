/*
 * Queues each boost level that a building unlocks and lets one coroutine show them in turn on a
 * single banner. The listener puts cell and level into the queue and starts the coroutine only if
 * none is running; the coroutine takes entries until the queue is empty and then hides the banner.
 * showingBoost_ is the flag that both sides share, and enabling the view resets it together with
 * the queue.
 */
#include <deque>

#include "engine/audio/Audio.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/LevelTierBoosts.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Text.h"
#include "game/rules/building/LevelTierBoostText.h"
#include "game/screens/quests/TutorialHighlightController.h"

namespace game {

/// A banner that slides in when a building reaches a level that brings a boost, one after another. While others wait
/// they hurry; the last one stays for a while.
class CellBoostActivatedPopupView final : public engine::View {
public:
    void OnCreated() override {
        // The place from the template, read before any slide moves the banner, since every slide
        // is an offset from it.
        shown_ = banner_->AnchoredPosition();
        auto* levels = Contexts::sharedInstance().gameEvents->GetGroup(GameEventsMatcher::BoostLevelChangedEvent);
        Listen(levels->OnEntityAdded, [this](const GameEventsEntity& event, int, void*) {
            // Levels reached during loading or while the view is off are dropped, not shown later.
            if (!IsActiveAndEnabled() || Contexts::sharedInstance().appState->isLoading()) return;
            queue_.push_back({event.boostLevelChangedEvent().Cell, event.boostLevelChangedEvent().BoostLevelUnlocked});
            if (!showingBoost_) StartRoutine(ShowNextBoost());
        });
    }
    // A showingBoost_ left true by a show that was cut short would keep the listener from starting
    // another one.
    void OnEnabled() override {
        SetSlide(1);
        banner_->Object().SetActive(false);
        showingBoost_ = false;
        queue_.clear();
    }

private:
    struct BoostQueueEntry {
        EntityRef<GameEntity> Cell;
        int Level;
    };

    float Slide() const { return slide_; }
    /// From 0, in its place, to 1, above the window.
    void SetSlide(float share) {
        slide_ = share;
        banner_->SetAnchoredPosition(shown_ + engine::Vector2{0, share * kWay});
    }

    engine::Routine ShowNextBoost() {
        const engine::Handle<TutorialHighlightController> hand =
            engine::Scenes::FindFirst<TutorialHighlightController>();
        showingBoost_ = true;
        banner_->Object().SetActive(true);
        // Levels reached in the same frame can all join the queue before the first one decides
        // whether it hurries.
        co_await engine::NextFrame();
        while (!queue_.empty()) {
            const BoostQueueEntry next = queue_.front();
            queue_.pop_front();
            // The building may have gone while others were shown.
            if (!next.Cell || !next.Cell->hasBuilding()) continue;
            header_->SetText(T("Label/BoostTierUnlocked", next.Level));
            content_->SetText(LevelTierBoosts::GetLevelTierBoostText(next.Cell->building().Data, next.Level));
            engine::Audio::Play("building_tier_reached");
            // Decided once, after the entry has left the queue. Of three waiting, the first two
            // take 0.1 + 0.2 + 0.1 = 0.4 seconds each and the last 4.45; one that arrives during
            // those 4.45 waits for their end.
            const bool hurries = !queue_.empty();
            const float in = hurries ? 0.1f : 0.3f, stay = hurries ? 0.2f : 4.0f, out = hurries ? 0.1f : 0.15f;
            Move(0, in, engine::Ease::OutBack);
            co_await engine::Seconds(in);
            const float end = engine::Clock::Main().Time() + stay;
            // The tile that the hand points at may lie behind the banner.
            co_await engine::Until([end, &hand] {
                return engine::Clock::Main().Time() >= end || (hand && hand->IsHighLightingSomething());
            });
            Move(1, out, engine::Ease::InBack);
            co_await engine::Seconds(out);
        }
        banner_->Object().SetActive(false);
        showingBoost_ = false;
    }
    // Only starts the slide, so the caller waits for the same time itself. The Back eases
    // overshoot, so SetSlide also gets shares outside 0 to 1.
    void Move(float slide, float time, engine::Ease ease) {
        engine::Tween::To(this, &CellBoostActivatedPopupView::Slide, &CellBoostActivatedPopupView::SetSlide, slide,
                          time)
            .Ease(ease);
    }

    static constexpr float kWay = 300;

    engine::Ref<engine::Label> header_{this, "header"}, content_{this, "content"};
    engine::Ref<engine::RectTransform> banner_{this, "banner"};
    engine::Vector2 shown_;
    float slide_ = 0;
    std::deque<BoostQueueEntry> queue_;
    bool showingBoost_ = false;
};
const engine::Registered<CellBoostActivatedPopupView> kCellBoostActivatedPopupView{"CellBoostActivatedPopupView"};

}  // namespace game
