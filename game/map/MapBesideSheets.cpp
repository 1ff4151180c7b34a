#include <algorithm>
#include <array>
#include <vector>

#include "engine/input/Input.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/map/CameraController.h"
#include "game/widgets/RoomBesideSheet.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

using engine::Rect;

/// What a thing that stands over the parts leaves of them, in pieces as large as possible.
std::vector<Rect> Without(const Rect& thing, const std::vector<Rect>& parts) {
    std::vector<Rect> left;
    for (const Rect& part : parts) {
        const bool isApart = thing.x >= part.Right() || thing.Right() <= part.x || thing.y >= part.Top() ||
                             thing.Top() <= part.y || thing.height <= 0;
        const Rect around[] = {{part.x, part.y, thing.x - part.x, part.height},
                               {thing.Right(), part.y, part.Right() - thing.Right(), part.height},
                               {part.x, part.y, part.width, thing.y - part.y},
                               {part.x, thing.Top(), part.width, part.Top() - thing.Top()}};
        if (isApart) {
            left.push_back(part);
        } else {
            std::ranges::copy_if(around, std::back_inserter(left), [](Rect r) { return r.width > 0 && r.height > 0; });
        }
    }
    return left;
}

}  // namespace

/// Keeps the selected tile in sight while a sheet opens or grows over it: beside the sheet and its tools, below the
/// counters, and clear of the goals. The player may drag it away again; if he doesn't, the map goes back once no sheet
/// follows. He still sees the tile then, if a button has brought him there.
class MapBesideSheets final : public engine::View {
public:
    void OnStarted() override {
        auto* touches = Contexts::sharedInstance().input->GetGroup(InputMatcher::GridTouchInput);
        Keep(touches->Listen(GroupEvent::Added, [this](const InputEntity& touch, auto&&...) {
            const HexCoord place = touch.gridTouchInput().Gridpoint;
            const bool closesItsPanel = shown_ && place == GridEntityExt::GetCellPosition(*shown_);
            if (!closesItsPanel) tapped_ = place;
        }));
    }
    /// Before the map moves on.
    void OnFrame() override {
        constexpr float kUntilItsPanelOpens = 0.7f, kUntilTheScreenIsWhole = 0.01f;
        CameraController* camera = isAside_ || goesBack_ ? CameraController::Instance() : nullptr;
        if (!camera) return;
        if (shown_ && IsTouched()) hasChanged_ |= camera->Halt();
        if (IsPointedAt()) return Stay(*camera);
        if (!isAside_) return;
        if (ui_->CurrentView()) {
            waits_ = kUntilTheScreenIsWhole;
        } else if (IsBecomingNew()) {
            waits_ = kUntilItsPanelOpens;
        } else if (waits_ > 0) {
            waits_ -= engine::Clock::Main().UnscaledDelta();
        } else {
            isAside_ = false;
            goesBack_ = true;
            camera->StepBack(brought_.Get(), selected_.Get());
            selected_ = brought_ = nullptr;
        }
    }
    void OnLateFrame() override {
        if (!Contexts::sharedInstance().input->hasSelectedGridCell()) tapped_.reset();  // it has selected nothing
        const UiViewBehaviour* view = ui_->CurrentView();
        GameEntity* cell = nullptr;
        bool isToChoose = false;
        std::array<Rect, 3> places;
        if (const RoomBesideSheet room(Transform().Size(), view); room.hasSheet) {
            cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
            const bool isOther = cell && selected_ != cell;
            if (isOther && std::exchange(tapped_, std::nullopt) != GridEntityExt::GetCellPosition(*cell))
                brought_ = cell;
            selected_ = cell;
            // Whoever opens the list of buildings without a tile has to choose one.
            isToChoose = !cell && view && view == ui_->GlobalBuildListView.Get();
            if (isToChoose) cell = GridEntityExt::GetCastleCell(*Contexts::sharedInstance().game);
            places = {BelowCounters(room), room.tools, Goals(room)};
        }
        const bool isNew = shown_ != cell || view_ != view;
        hasChanged_ |= isNew || places_ != places;
        shown_ = cell;
        view_ = view;
        places_ = places;
        CameraController* camera = cell && std::exchange(hasChanged_, false) ? CameraController::Instance() : nullptr;
        if (!camera) return;
        if (isNew) moves_ = camera->Moves();
        Stay(*camera);
        isAside_ = true;
        const bool looksElsewhere = moves_ != camera->Moves() || (isToChoose && !camera->Shows(*cell, {0, 0, 1, 1}));
        if (looksElsewhere) return;
        const std::vector<Rect> parts = ClearParts();
        const auto part = std::ranges::find_if(parts, [&](Rect one) { return camera->Shows(*cell, one); });
        const bool isShown = part != parts.end();
        hasChanged_ = isShown && camera->IsMoving();  // to where it may be hidden
        if (hasChanged_) return;
        camera->StepAside(*cell, isShown ? *part : Roomiest(parts, *camera));
    }

    /// To where it always comes, unless something stands there.
    void ShowSelected() {
        constexpr engine::Vector2 kUsual{0.5f, 0.75f};
        CameraController* camera = shown_ ? CameraController::Instance() : nullptr;
        if (!camera) return;
        const std::vector<Rect> parts = ClearParts();
        const bool isFree = std::ranges::any_of(parts, [&](Rect part) { return camera->WouldShow(kUsual, part); });
        isFree ? camera->ZoomToSelectedCellWithVOffset() : camera->StepAside(*shown_, Roomiest(parts, *camera));
        if (moves_ != camera->Moves()) brought_ = shown_;  // he had dragged the map away
    }

private:
    /// Ends the way back, wherever it has come to.
    void Stay(CameraController& camera) {
        if (std::exchange(goesBack_, false)) isAside_ = camera.StayAside();
    }
    /// No tile slides away from under a finger, or while a tutorial shows it.
    static bool IsPointedAt() {
        return Contexts::sharedInstance().input->isGridInputScrollDisabled() ||
               std::ranges::any_of(engine::Input::Pointers(), &engine::Pointer::isDown);
    }
    /// By a finger that may tap or drag the map.
    static bool IsTouched() {
        return !Contexts::sharedInstance().input->isGridInputScrollDisabled() &&
               std::ranges::any_of(engine::Input::Pointers(),
                                   [](const engine::Pointer& one) { return one.isDown && one.isOnMap; });
    }
    /// Land that is being claimed, or built on: its panel opens by itself when that is done.
    static bool IsBecomingNew() {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        return cell && cell->hasConstruction() && (!cell->hasLevel() || cell->level().Data == 0);
    }

    Rect BelowCounters(const RoomBesideSheet& room) const {
        Rect part = room.free;
        if (room.hasCounters) part.height -= room.kCountersHeight / Transform().Height();
        return part;
    }
    /// Only a wide window shows them beside a sheet, with the arrow that sways beside them at first.
    Rect Goals(const RoomBesideSheet& room) const {
        constexpr float kArrow = 106;
        if (!room.isWide || !room.hasGoals || !goals_ || !goals_->Object().IsActive()) return {};
        const engine::Vector3 screen = Transform().WorldCorners()[2];
        const auto corners = goals_->WorldCorners();
        const float arrow = arrow_ && arrow_->IsActive() ? kArrow / Transform().Width() : 0;
        return {corners[0].x / screen.x, corners[0].y / screen.y, (corners[2].x - corners[0].x) / screen.x + arrow,
                (corners[2].y - corners[0].y) / screen.y};
    }
    std::vector<Rect> ClearParts() const {
        const auto& [free, tools, goals] = places_;
        return Without(goals, Without(tools, {free}));
    }
    static Rect Roomiest(const std::vector<Rect>& parts, const CameraController& camera) {
        const auto room = [&](Rect part) {
            return std::pair(camera.WouldShow(part.Center(), part), part.width * part.height);
        };
        const auto most = std::ranges::max_element(parts, {}, room);
        return most == parts.end() ? Rect{0, 0, 1, 1} : *most;
    }

    engine::Ref<UiController> ui_{this};
    engine::Ref<engine::RectTransform> goals_{this, "goals"};
    engine::Ref<engine::SceneObject> arrow_{this, "MainScreen/goals/arrow", engine::kOptional};
    EntityRef<GameEntity> shown_;
    EntityRef<GameEntity> selected_, brought_;  // until the map goes back; the latter by a button
    std::optional<HexCoord> tapped_;            // and not selected yet
    const UiViewBehaviour* view_ = nullptr;
    std::array<Rect, 3> places_;  // what sheet and counters leave; the sheet's tools, and the goals
    int moves_ = 0;               // of the map, when the sheet opened
    bool hasChanged_ = false, isAside_ = false, goesBack_ = false;
    float waits_ = 0;  // seconds until the map goes back
};
const engine::Registered<MapBesideSheets> kMapBesideSheets{"MapBesideSheets"};

/// Brings the selected cell back.
class ZoomToSelectedCellButtonView final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            if (auto* map = Object().GetInParents<MapBesideSheets>()) map->ShowSelected();
        });
    }

private:
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<ZoomToSelectedCellButtonView> kZoomToSelectedCellButtonView{"ZoomToSelectedCellButtonView"};

}  // namespace game
