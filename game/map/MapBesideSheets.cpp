#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/map/CameraController.h"
#include "game/widgets/UiController.h"

namespace game {

/// Keeps the selected tile in sight while a sheet opens or grows over it. The player may drag it away again; if he
/// doesn't, the map goes back once no sheet follows.
class MapBesideSheets final : public engine::View {
public:
    void OnLateFrame() override {
        GoBackWhenClosed();
        const engine::SheetPlace* sheet =
            ui_->CurrentView() ? ui_->CurrentView()->Object().Get<engine::SheetPlace>() : nullptr;
        GameEntity* cell = sheet ? GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()) : nullptr;
        const engine::Rect part = cell ? BelowCounters(sheet->FreePart()) : engine::Rect{};
        const bool hasChanged = shown_ != cell || free_ != part;
        shown_ = cell;
        free_ = part;
        CameraController* camera = cell && hasChanged ? CameraController::Instance() : nullptr;
        if (!camera || camera->Shows(*cell, BelowGoals(part))) return;
        camera->StepAside(*cell, BesideGoals(part));
        isAside_ = true;
    }

private:
    void GoBackWhenClosed() {
        constexpr float kPatience = 0.7f;
        if (!isAside_) return;
        const bool mayFollow = ui_->CurrentView() || IsBecomingNew();
        waits_ = mayFollow ? kPatience : waits_ - engine::Clock::Main().UnscaledDelta();
        if (waits_ > 0) return;
        isAside_ = false;
        if (CameraController* camera = CameraController::Instance()) camera->StepBack();
    }
    /// Land that is being claimed, or built on: its panel opens by itself when that is done.
    static bool IsBecomingNew() {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        return cell && cell->hasConstruction() && (!cell->hasLevel() || cell->level().Data == 0);
    }
    engine::Rect BelowCounters(engine::Rect part) const {
        constexpr float kCounters = 108;
        part.height -= kCounters / Transform().Height();
        return part;
    }

    // Only a wide window shows goals beside a sheet. They stand in the upper left corner of what it leaves free.

    engine::Rect BelowGoals(engine::Rect part) const {
        if (HasGoals()) part.height = goals_->WorldCorners()[0].y / Screen().y - part.y;
        return part;
    }
    engine::Rect BesideGoals(engine::Rect part) const {
        if (!HasGoals()) return part;
        const float right = part.Right();
        part.x = goals_->WorldCorners()[2].x / Screen().x;
        part.width = right - part.x;
        return part;
    }
    bool HasGoals() const {
        return goals_ && goals_->Object().IsActive() && goals_->Height() > 0 &&
               Transform().Width() > Transform().Height();
    }
    engine::Vector3 Screen() const { return Transform().WorldCorners()[2]; }

    engine::Ref<UiController> ui_{this};
    engine::Ref<engine::RectTransform> goals_{this, "goals", engine::kOptional};
    EntityRef<GameEntity> shown_;
    engine::Rect free_;
    bool isAside_ = false;
    float waits_ = 0;  // seconds until the map goes back
};
const engine::Registered<MapBesideSheets> kMapBesideSheets{"MapBesideSheets"};

}  // namespace game
