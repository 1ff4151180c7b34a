// The royal edicts in the panel of the selected building.

#include <algorithm>
#include <functional>

#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"
#include "game/entities/InputContext.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/boosts/RunningBoosts.h"
#include "game/widgets/EntityTimeRemainingView.h"
#include "game/widgets/MyConfirmButton.h"

namespace game {
namespace {

using State = FsmData_FsmState;

// The grid position makes a boost an edict of one building. Members of the group have all three
// components, so code that walks the group may read them without asking.
Group<GameEntity>* Edicts() {
    return Contexts::sharedInstance().game->GetGroup(
        GameMatcher::AllOf(GameMatcher::BoostId, GameMatcher::FsmData, GameMatcher::GridPosition));
}

// Without a selected cell this is false for every edict, which is how the buttons vanish when
// nothing is selected.
bool IsOnSelectedCell(const GameEntity& boost) {
    InputContext& input = *Contexts::sharedInstance().input;
    return input.hasSelectedGridCell() && boost.gridPosition().Data == input.selectedGridCell().CellPos;
}

/// Also while the view is switched off.
void ListenToSelection(engine::View& view, std::function<void()> call) {
    view.Keep(Contexts::sharedInstance()
                  .input->GetGroup(InputMatcher::SelectedGridCell)
                  ->Listen(GroupEvent::AddedOrRemoved, std::move(call)));
}

std::string Duration(float seconds) {
    return TimeSpanExtension::ToNiceShortTimeString(engine::TimeSpan::FromSeconds(seconds));
}

}  // namespace

/// One edict of the selected building: the button that starts it, or the time that it still runs or rests. There only
/// where the building has it.
class BuildingBoostButtonView final : public engine::View {
public:
    // The template's "boost" attribute fills this, so each button stands for one kind of edict and
    // looks for it on whichever cell is selected.
    std::string boostId;

    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            if (edict_) BoostActivation::Request(Contexts::sharedInstance(), *edict_);
        });
        Listen(boostEntityObserver_.OnChanged, [this](const GameEntity& edict, int index, void*) {
            if (!edict.isEnabled()) return Attach(nullptr);
            // A new timestamp alone changes nothing that Update shows; the timer views are given
            // the edict itself to observe.
            if (index != GameComponentsLookup::Timestamp) Update();
        });
        // An edict can appear on the cell that is already selected, and then no change of
        // selection would bring it here. Edicts that do not fit are ignored and leave the present
        // one attached.
        Listen(Edicts()->OnEntityAdded, [this](GameEntity& edict, int, void*) {
            if (IsShown(edict)) Attach(&edict);
        });
        ListenToSelection(*this, [this] { FollowSelection(); });
        // The listener reports only later changes, so a selection that already exists is looked up
        // here.
        FollowSelection();
    }

private:
    // An edict marked for destruction can still be in the group, so it is treated as gone.
    bool IsShown(const GameEntity& edict) const {
        return edict.boostId().Data == boostId && !edict.isDestroy() && IsOnSelectedCell(edict);
    }

    void FollowSelection() {
        const auto edicts = Edicts()->GetEntities();
        const auto found = std::ranges::find_if(edicts, [this](const GameEntity* edict) { return IsShown(*edict); });
        Attach(found == edicts.end() ? nullptr : *found);
    }

    // Compares before edict_ is overwritten: a confirmation begun for one edict must not carry
    // over to another, while attaching the same edict again leaves it alone. The durations are
    // written here and not in Update, so they change only when an edict is attached.
    void Attach(GameEntity* edict) {
        if (edict_ != edict) button_->ResetConfirm();
        edict_ = edict;
        boostEntityObserver_.SetObservationTarget(edict);
        Object().SetActive(edict != nullptr);
        if (!edict) return;
        activeTime_->SetText(Duration(TimedBoosts::BoostActiveTime(*edict)));
        const float rest = TimedBoosts::BoostCooldownTime(*edict);
        rest_->SetActive(rest >= 1);  // a moment is not worth a word
        cooldownTime_->SetText(Duration(rest));
        Update();
    }

    // Needs an attached edict; Attach returns before this call when there is none. The state may
    // be missing here even so, because the edict can lose a component after it was attached.
    void Update() {
        if (!edict_->hasFsmData()) return;
        ShowEffect();
        const State state = edict_->fsmData().State;
        button_->SetInteractable(state == State::Ready);
        blockedStatusRow_->SetActive(state == State::Blocked);
        atLimitStatusRow_->SetActive(state == State::AtLimit);
        ShowTimer(activeTimerView_, state == State::Active);
        ShowTimer(cooldownTimerView_, state == State::Cooldown);
        // The full durations give way to the timer while one runs. A blocked edict, for example,
        // shows its durations and the blocked row, with the button off and both timers hidden.
        timeInfoRow_->SetActive(state != State::Active && state != State::Cooldown);
    }
    // The first boost component found in this order gives the number, and 1 stands in if there is
    // none. Whatever is not for production gets the transport text.
    void ShowEffect() {
        const bool isForProduction = edict_->hasProductionBoost();
        const double multiplier = isForProduction                    ? edict_->productionBoost().Multiplier
                                  : edict_->hasCartCapacityBoost()   ? edict_->cartCapacityBoost().Multiplier
                                  : edict_->hasAutoCartAmountBoost() ? edict_->autoCartAmountBoost().Multiplier
                                                                     : 1;
        header_->SetText(T(isForProduction ? "Label/ProductionEffectShort" : "Label/TransportEffectShort", multiplier));
    }
    // A timer that does not run also lets go of the edict, so it does not go on observing it while
    // hidden.
    void ShowTimer(EntityTimeRemainingView* timer, bool runs) {
        timer->Object().SetActive(runs);
        timer->SetObservationTarget(runs ? edict_.Get() : nullptr);
    }

    engine::Ref<MyConfirmButton> button_{this, "activate"};
    engine::Ref<engine::Label> header_{this, "header"}, activeTime_{this, "activeTime"};
    engine::Ref<engine::Label> cooldownTime_{this, "cooldownTime"};
    engine::Ref<EntityTimeRemainingView> activeTimerView_{this, "active"}, cooldownTimerView_{this, "cooldown"};
    engine::Ref<engine::SceneObject> timeInfoRow_{this, "times"}, rest_{this, "rest"};
    engine::Ref<engine::SceneObject> blockedStatusRow_{this, "blocked"};
    engine::Ref<engine::SceneObject> atLimitStatusRow_{this, "atLimit"};
    EntityChangeObserver<GameEntity> boostEntityObserver_;
    EntityRef<GameEntity> edict_;
};
const engine::Registered<BuildingBoostButtonView> kBuildingBoostButtonView{
    "BuildingBoostButtonView", {{"boost", &BuildingBoostButtonView::boostId}}};

/// How many edicts run or rest on the whole map, and how many can.
class BuildingBoostListHeadlineView final : public engine::View {
public:
    void OnStarted() override {
        const auto refresh = [this] { RefreshSoon(); };
        Keep(Edicts()->Listen(GroupEvent::AddedOrRemoved, refresh));
        Keep(Contexts::sharedInstance()
                 .cache->GetGroup(CacheMatcher::MaximumBuildingBoosts)
                 ->Listen(GroupEvent::Added, refresh));
    }
    void OnEnabled() override { RefreshSoon(); }
    // The flag must fall together with the cancelled call. If it stayed true, RefreshSoon would
    // return at once from then on and the headline would not change again.
    void OnDisabled() override {
        CancelCalls();
        isWaiting_ = false;
    }

private:
    /// Once for all edicts that change together.
    void RefreshSoon() {
        // The order of the two tests matters: an inactive view returns before the flag is set, and
        // OnEnabled catches up later. If ten edicts change at once, the first call finds false and
        // plans the refresh, and the other nine find true and leave.
        if (!Object().IsActive() || std::exchange(isWaiting_, true)) return;
        CallLater(0.05f, [this] { Refresh(); });
    }
    void Refresh() {
        isWaiting_ = false;
        const auto edicts = Edicts()->GetEntities();
        // Resting edicts count as well as active ones: with two active, one resting and four ready
        // the number before the slash is 3. The count covers the whole map, not the selected cell.
        const auto running = std::ranges::count_if(edicts, [](const GameEntity* edict) {
            return edict->fsmData().State == State::Active || edict->fsmData().State == State::Cooldown;
        });
        text_->SetText("<size=-2>" + std::to_string(running) + "<size=-5><voffset=0.17em>/</voffset></size>" +
                       std::to_string(TimedBoosts::MaxAllowedBoostsExcludingAds(Contexts::sharedInstance())) +
                       " </size>" + T("Label/RoyalEdicts") + "<size=-2> " + T("Label/Active"));
    }

    engine::Ref<engine::Label> text_{this};
    bool isWaiting_ = false;
};
const engine::Registered<BuildingBoostListHeadlineView> kBuildingBoostListHeadlineView{"BuildingBoostListHeadlineView"};

/// A mark on the panel's tab: whether an edict runs, or could.
class SelectedCellBoostStatusView final : public engine::View {
public:
    engine::Color avail, blocked, active;

    void OnCreated() override {
        const auto recheck = [this] { Recheck(); };
        Keep(Edicts()->Listen(GroupEvent::AddedOrRemoved, recheck));
        ListenToSelection(*this, recheck);
        Recheck();
    }

private:
    void Recheck() {
        Contexts& contexts = Contexts::sharedInstance();
        // With nothing selected the mark keeps its last look.
        if (!contexts.input->hasSelectedGridCell()) return;
        bool isThere = false, isActive = false, isReady = false;
        const HexCoord place = contexts.input->selectedGridCell().CellPos;
        for (const GameEntity* edict : contexts.game->GetEntitiesWithGridPosition(place)) {
            // The cell's position leads to everything that stands there, the building included, so
            // whatever is not a boost with a state is passed over.
            if (!edict->hasBoostId() || !edict->hasFsmData()) continue;
            isThere = true;
            isActive |= edict->fsmData().State == State::Active;
            isReady |= edict->fsmData().State == State::Ready;
        }
        image_->Object().SetActive(isThere);
        // One active edict outweighs any that are ready, and one ready edict outweighs the rest.
        // Cooldown and AtLimit have no colour of their own and fall to blocked.
        image_->SetFace(isActive ? active : isReady ? avail : blocked);
    }

    engine::Ref<engine::Box> image_{this, "dot"};
};
const engine::Registered<SelectedCellBoostStatusView> kSelectedCellBoostStatusView{
    "SelectedCellBoostStatusView",
    {{"avail", &SelectedCellBoostStatusView::avail},
     {"blocked", &SelectedCellBoostStatusView::blocked},
     {"active", &SelectedCellBoostStatusView::active}}};

}  // namespace game
