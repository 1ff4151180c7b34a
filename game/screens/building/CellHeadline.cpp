// The header of the panels of the selected cell.
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Values.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/widgets/Res.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// What stands on the selected cell and its level; land without a building goes by its terrain. The sheet takes the
/// colour of the goods that the building serves.
class SelectedCellNameHeadlineView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        const BuildingType type = GridEntityExt::GetBuildingType(cell);
        if (!cell) {
            title_->SetText(T("Label/NoSelection"));
        } else if (type == BuildingType::Count || type == BuildingType::Settlement) {
            if (!cell->hasTerrain()) return;
            title_->SetText(TerrainTypeTools::GetName(cell->terrain().Type));
            icon_->SetSprite(Res::TerrainTypeToSprite(cell->terrain().Type));
        } else {
            title_->SetText(BuildingTypeTools::GetName(type));
            icon_->SetSprite(Res::BuildingTypeToSprite(type));
        }
        ShowLevel(cell, type);
        ShowColor(type);
    }

    void ShowLevel(const GameEntity* cell, BuildingType type) {
        const bool hasLevel =
            type != BuildingType::Count && type != BuildingType::Settlement && type != BuildingType::TradingPost;
        level_->Object().SetActive(hasLevel);
        if (!hasLevel) return;
        level_->SetText(T("Label/Lvl") + " " + std::to_string(cell->hasLevel() ? cell->level().Data : 0));
    }

    void ShowColor(BuildingType type) {
        std::string_view name = "town";
        switch (BuildingTypeTools::GetResourceGroup(type)) {
            case ResourceType::Food:
                name = "food";
                break;
            case ResourceType::Wood:
                name = "material";
                break;
            case ResourceType::Science:
                name = "science";
                break;
            default:
                break;
        }
        engine::Color color;
        if (engine::FromText(name, color)) sheet_->SetAccent(color);
    }

    engine::Ref<engine::Box> sheet_{this};
    engine::Ref<engine::Label> title_{this, "header/title"}, level_{this, "header/note"};
    engine::Ref<engine::Picture> icon_{this, "header/icon"};
};
const engine::Registered<SelectedCellNameHeadlineView> kSelectedCellNameHeadlineView{"SelectedCellNameHeadlineView"};

}  // namespace game
