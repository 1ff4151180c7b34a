#include "engine/ui/Registered.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/map/CameraController.h"
#include "game/widgets/UiController.h"

namespace game {

/// Keeps the selected tile in sight while a sheet opens or grows over it. The player may drag it away again.
class MapBesideSheets final : public engine::View {
public:
    void OnLateFrame() override {
        const engine::SheetPlace* sheet = ui_->CurrentView() ? ui_->CurrentView()->Object().Get<engine::SheetPlace>()
                                                             : nullptr;
        GameEntity* cell = sheet ? GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()) : nullptr;
        const engine::Rect part = cell ? BelowCounters(sheet->FreePart()) : engine::Rect{};
        const bool hasChanged = shown_ != cell || free_ != part;
        shown_ = cell;
        free_ = part;
        CameraController* camera = cell && hasChanged ? CameraController::Instance() : nullptr;
        if (camera) camera->ShowWithin(*cell, part);
    }

private:
    engine::Rect BelowCounters(engine::Rect part) const {
        constexpr float kCounters = 108;
        part.height -= kCounters / Transform().Height();
        return part;
    }

    engine::Ref<UiController> ui_{this};
    EntityRef<GameEntity> shown_;
    engine::Rect free_;
};
const engine::Registered<MapBesideSheets> kMapBesideSheets{"MapBesideSheets"};

}  // namespace game
