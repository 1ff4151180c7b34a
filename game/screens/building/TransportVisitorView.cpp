/*
 * Shows how many entities of a waiting group are loading at one grid cell, and how near the
 * earliest of them is to its end. HandleChange remembers the cell; OnFrame counts the matching
 * carts anew each frame, so nothing about them is kept between frames. The count switches the
 * pictures on or off, and the earliest end fills the arrow. A second view ties an animation
 * trigger to being enabled and disabled.
 */
#include <algorithm>

#include "engine/ui/Animator.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// The carts that are loading at the selected cell, and how far the first of them is.
class TransportVisitorView final : public SelectedCellObserverView {
public:
    void OnCreated() override {
        for (size_t i = 0; i < visitors_.size(); ++i) visitors_[i]->Object().SetActive(false);
    }

    void OnFrame() override {
        Contexts& contexts = Contexts::sharedInstance();
        size_t count = 0;
        float firstEnd = 0;
        for (const GameEntity* cart : collectorGroup_->GetEntities()) {
            // The group asks for a Timestamp but not for FsmData, so only the latter is tested
            // before it is read.
            if (!cart->hasFsmData() || cart->fsmData().State != FsmData_FsmState::Load) continue;
            if (GridEntityExt::GetCellPositionRounded(*cart) != cell_) continue;
            const float end = cart->timestamp().Time;
            // The first match sets the value and later ones can only lower it: ends of 12, 9 and
            // 15 leave 9.
            firstEnd = count++ == 0 ? end : std::min(firstEnd, end);
        }
        for (size_t i = 0; i < visitors_.size(); ++i) {
            engine::SceneObject& visitor = visitors_[i]->Object();
            if (visitor.IsActiveSelf() != (i < count)) visitor.SetActive(i < count);
        }
        // With a load time of 10 and 4 left, the arrow stands at 1 - 4 / 10 = 0.6.
        const float left = count > 0 ? firstEnd - contexts.game->currentTime().Time : 0;
        progressArrow_->SetFillAmount(count > 0 ? 1 - left / BalanceTools::ResourceCollectorLoadTime(contexts) : 0);
    }

private:
    void HandleChange(GameEntity* cell, int, void*) override {
        // A cell that is null, disabled or without a position leaves the last good one in place.
        if (cell && cell->isEnabled() && cell->hasPosition()) cell_ = GridEntityExt::GetCellPosition(*cell);
    }

    engine::RefList<engine::Picture> visitors_{this, "visitors"};
    engine::Ref<engine::Picture> progressArrow_{this, "visitors/arrow"};
    HexCoord cell_ = HexCoord::Invalid;
    /// Those that stand still for a time.
    Group<GameEntity>* const collectorGroup_ = Contexts::sharedInstance().game->GetGroup(
        GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::Waiting, GameMatcher::Timestamp,
                           GameMatcher::Position)
            .NoneOf(GameMatcher::GridMoverDestination));
};
const engine::Registered<TransportVisitorView> kTransportVisitorView{"TransportVisitorView"};

/// A cart that arrives is seen to do so.
class TransportVisitorIconView final : public engine::View {
public:
    void OnEnabled() override { anim_->SetTrigger("Arrive"); }
    void OnDisabled() override { anim_->ResetTrigger("Arrive"); }

private:
    engine::Ref<engine::Animator> anim_{this};
};
const engine::Registered<TransportVisitorIconView> kTransportVisitorIconView{"TransportVisitorIconView"};

}  // namespace game
