#include <algorithm>
#include <limits>

#include "engine/render/Camera.h"
#include "engine/time/Clock.h"
#include "engine/ui/Interface.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/lib/GridExt.h"
#include "game/map/MapSight.h"
#include "game/map/ResourceCollectorView.h"
#include "game/map/signs/SignsOfCell.h"
#include "game/rules/frame/System.h"

namespace game {

/// No sign hangs half behind a button, and of two that would cover each other only one is seen: prices and gauges give
/// way to marks, gauges to the levels of other buildings too, the loads of carts to everything. A cart that stands
/// before a building is seen in place of its gauge.
class MakeRoomForSignsSystem : public IExecuteSystem {
public:
    explicit MakeRoomForSignsSystem(Contexts& contexts)
        : game_(*contexts.game),
          models_(*contexts.viewModel),
          seen_(models_.GetGroup(ViewModelMatcher::AllOf(ViewModelMatcher::Visible, ViewModelMatcher::GameEntityLink))),
          carts_(game_.GetGroup(
              GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::Position, GameMatcher::View))) {}

    void Execute() override {
        if (sight_.MayRest()) return;
        const engine::Clock& clock = engine::Clock::Main();
        seconds_ = clock.UnscaledDelta();
        turn_ = clock.Frame();
        LookAround();
    }

private:
    /// All signs at once, and none of them fades.
    void MakeGood() {
        constexpr int kRounds = 3;    // loads give way to gauges, and these to marks
        engine::Interface::Update();  // buttons that come back with the map take their places
        seconds_ = std::numeric_limits<float>::infinity();
        isEachDue_ = true;
        for (int i = 0; i < kRounds; ++i) LookAround();
        isEachDue_ = false;
    }

    void LookAround() {
        camera_ = engine::Camera::Main();
        if (!camera_) return;
        LookAtCarts();
        for (const ViewModelEntity* model : seen_->GetEntities()) {
            const GameEntity* cell = model->gameEntityLink().Entity.Get();
            if (!cell) continue;
            const HexCoord place = GridEntityExt::GetCellPosition(*cell);
            const bool isDue = IsDue();
            if (CellStateView* gauge = GaugeOf(*model)) {
                const bool isMark = gauge->CurrentHalt() != CellStateView::Halt::None;
                const auto hasRoom = [&] {
                    return isMark ||
                           !(IsCartAt(place) || TouchesMark(*gauge, place) || TouchesOtherLevel(*gauge, place));
                };
                Show(*gauge, isDue, hasRoom, isMark);
            }
            if (CellLevelView* badge = BadgeOf(*model)) Show(*badge, isDue, [] { return true; });
            if (ClaimButtonView* price = PriceOf(*model))
                Show(*price, isDue, [&] { return !TouchesMark(*price, place); });
        }
    }

    /// Each sign is looked at in every sixth frame, never all in the same one.
    bool IsDue() {
        constexpr int kTurns = 6;
        return ++turn_ % kTurns == 0 || isEachDue_;
    }

    void Show(MapSign& sign, bool isDue, auto&& hasRoom, bool isMark = false) {
        if (isDue && (isMark || !sightBesidePanels_.MayRest())) sign.SetRoom(hasRoom() && !sign.IsCut(*camera_));
        sign.Fade(seconds_);
    }

    void LookAtCarts() {
        standing_.clear();
        loads_.clear();
        for (const GameEntity* cart : carts_->GetEntities()) {
            const ResourceCollectorView* view = ResourceCollectorView::Of(*cart);
            if (!view) continue;
            const HexCoord place = GridEntityExt::GetCellPositionRounded(*cart);
            if (!cart->hasMover()) standing_.push_back(place);
            SignText* load = view->Amounts();
            if (!load) continue;
            Show(*load, IsDue(), [&] { return IsFreeForLoad(*load, place); });
            if (load->HasRoom()) loads_.push_back(load);
        }
    }

    bool IsCartAt(HexCoord place) const { return std::ranges::find(standing_, place) != standing_.end(); }

    bool IsFreeForLoad(SignText& load, HexCoord place) const {
        const auto isTouched = [&](MapSign* sign) { return sign && load.Touches(*sign, *camera_); };
        return std::ranges::none_of(loads_, isTouched) && !IsAnyAround(place, [&](const ViewModelEntity& model) {
                   return isTouched(PriceOf(model)) || isTouched(BadgeOf(model)) || isTouched(GaugeOf(model));
               });
    }

    bool TouchesMark(MapSign& sign, HexCoord place) const {
        return IsAnyAround(place, [&](const ViewModelEntity& model) {
            CellStateView* gauge = GaugeOf(model);
            return gauge && gauge != &sign && gauge->CurrentHalt() != CellStateView::Halt::None &&
                   sign.Touches(*gauge, *camera_);
        });
    }

    bool TouchesOtherLevel(MapSign& sign, HexCoord place) const {
        const GameEntity* own = GridEntityExt::GetGridEntitySafe(game_, place);
        const ViewModelEntity* ownModel = own ? ViewModelTools::GetViewModel(models_, *own) : nullptr;
        return IsAnyAround(place, [&](const ViewModelEntity& model) {
            CellLevelView* badge = &model == ownModel ? nullptr : BadgeOf(model);
            return badge && sign.Touches(*badge, *camera_);
        });
    }

    bool IsAnyAround(HexCoord place, auto&& is) const {
        return std::ranges::any_of(GridExt::SELF_AND_NEIGHBOURS, [&](HexCoord way) {
            const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game_, place + way);
            const ViewModelEntity* model = cell ? ViewModelTools::GetViewModel(models_, *cell) : nullptr;
            return model && model->isVisible() && is(*model);
        });
    }

    GameContext& game_;
    ViewModelContext& models_;
    Group<ViewModelEntity>* seen_;
    Group<GameEntity>* carts_;
    const engine::Camera* camera_ = nullptr;
    float seconds_ = 0;
    int64_t turn_ = 0;
    bool isEachDue_ = false;
    std::vector<HexCoord> standing_;  // where carts stand
    std::vector<SignText*> loads_;    // that are seen
    MapSight sight_{[this] { MakeGood(); }};
    /// Beside an open panel only marks are seen.
    MapSight sightBesidePanels_{[this] { MakeGood(); }, [] { return MapSign::IsPanelOpen; }};
};
SYSTEM(MakeRoomForSignsSystem)

}  // namespace game
