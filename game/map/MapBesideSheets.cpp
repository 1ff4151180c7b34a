#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/map/CameraController.h"
#include "game/widgets/RoomBesideSheet.h"
#include "game/widgets/UiController.h"

namespace game {

/// Keeps the selected tile in sight while a sheet opens or grows over it. The player may drag it away again; if he
/// doesn't, the map goes back once no sheet follows.
class MapBesideSheets final : public engine::View {
public:
    void OnLateFrame() override {
        GoBackWhenClosed();
        const RoomBesideSheet room(Transform().Size(), ui_->CurrentView());
        Contexts& contexts = Contexts::sharedInstance();
        GameEntity* cell = room.hasSheet ? GridEntityExt::GetSelectedCellEntity(contexts) : nullptr;
        // Whoever opens the list of buildings without a tile has to choose one.
        const bool isToChoose = !cell && ui_->CurrentView() && ui_->CurrentView() == ui_->GlobalBuildListView.Get();
        if (isToChoose) cell = GridEntityExt::GetCastleCell(*contexts.game);
        const engine::Rect part = cell ? BelowCounters(room) : engine::Rect{};
        const bool hasGoals =
            room.isWide && room.hasGoals && goals_ && goals_->Object().IsActive() && goals_->Height() > 0;
        const engine::Rect free = cell && hasGoals ? BelowGoals(part) : part;  // goals come and go
        const bool hasChanged = shown_ != cell || free_ != free;
        shown_ = cell;
        free_ = free;
        CameraController* camera = cell && hasChanged ? CameraController::Instance() : nullptr;
        if (!camera) return;
        if (std::exchange(goesBack_, false)) isAside_ = camera->StayAside();
        const bool looksElsewhere = isToChoose && !camera->Shows(*cell, {0, 0, 1, 1});
        if (looksElsewhere || camera->Shows(*cell, free)) return;
        camera->StepAside(*cell, hasGoals ? BesideGoals(part) : part);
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
        goesBack_ = true;
        if (CameraController* camera = CameraController::Instance()) camera->StepBack();
    }
    /// Land that is being claimed, or built on: its panel opens by itself when that is done.
    static bool IsBecomingNew() {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        return cell && cell->hasConstruction() && (!cell->hasLevel() || cell->level().Data == 0);
    }
    engine::Rect BelowCounters(const RoomBesideSheet& room) const {
        engine::Rect part = room.free;
        if (room.hasCounters) part.height -= room.kCountersHeight / Transform().Height();
        return part;
    }

    // Only a wide window shows goals beside a sheet. They stand in the upper left corner of what it leaves free.

    engine::Rect BelowGoals(engine::Rect part) const {
        part.height = goals_->WorldCorners()[0].y / Screen().y - part.y;
        return part;
    }
    engine::Rect BesideGoals(engine::Rect part) const {
        const float right = part.Right();
        part.x = goals_->WorldCorners()[2].x / Screen().x;
        part.width = right - part.x;
        return part;
    }
    engine::Vector3 Screen() const { return Transform().WorldCorners()[2]; }

    engine::Ref<UiController> ui_{this};
    engine::Ref<engine::RectTransform> goals_{this, "goals"};
    EntityRef<GameEntity> shown_;
    engine::Rect free_;
    bool isAside_ = false, goesBack_ = false;
    float waits_ = 0;  // seconds until the map goes back
};
const engine::Registered<MapBesideSheets> kMapBesideSheets{"MapBesideSheets"};

}  // namespace game
