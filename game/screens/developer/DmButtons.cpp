// Buttons and texts for developers that may stand anywhere.
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/View.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/rules/devtools/DeveloperTools.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/services/DeveloperMode.h"

namespace game {

/// The game catches up with so many minutes.
class DmTimeWarpButton final : public engine::View {
public:
    // Set from the scene under the name registered below. Left at 0, the button skips no time.
    int Minutes = 0;

    void OnCreated() override {
        constexpr double kMinute = 60;
        // The minutes are read at the click, so a later change of the field counts. They are
        // passed on as seconds: 30 minutes become 1800, multiplied as a double.
        Listen(btn_->Clicked(), [this] { DeveloperTools::SkipTime(Contexts::sharedInstance(), Minutes * kMinute); });
    }

private:
    engine::Ref<engine::Button> btn_{this};
};
const engine::Registered<DmTimeWarpButton> kDmTimeWarpButton{"DmTimeWarpButton",
                                                             {{"minutes", &DmTimeWarpButton::Minutes}}};

/// The player has learned all that there is to learn.
class DmFinishTutButton final : public engine::View {
public:
    void OnCreated() override {
        // Acts on the contexts that are shared at the moment of the click.
        Listen(btn_->Clicked(), [] { CreateNewQuestsSystem::EndQuests(Contexts::sharedInstance(), true); });
    }

private:
    engine::Ref<engine::Button> btn_{this};
};
const engine::Registered<DmFinishTutButton> kDmFinishTutButton{"DmFinishTutButton"};

/// Among the settings; nobody else finds it.
class DmButton final : public engine::View {
public:
    // Asked once, at creation. Switching the mode later does not bring this button up or take it
    // away.
    void OnCreated() override { Object().SetActive(DeveloperMode::IsOn()); }
};
const engine::Registered<DmButton> kDmButton{"DmButton"};

/// What the map editor writes over a cell.
class MapEditCellInfoView final : public engine::View {
public:
    // Filled from the scene through the registration below. This view has no behaviour of its own;
    // label, panel and size are public for whoever writes into it.
    float fontSize = 0;
    engine::Ref<engine::Label> text{this, "text"};
    engine::Ref<engine::SceneObject> panel{this, "panel"};
};
const engine::Registered<MapEditCellInfoView> kMapEditCellInfoView{"MapEditCellInfoView",
                                                                   {{"fontSize", &MapEditCellInfoView::fontSize}}};

/// Where the selected cell is.
class SelectedCellCoordinateView final : public engine::View {
public:
    // The text is written when the view is enabled and does not follow a later selection; it has
    // to be enabled again for that.
    void OnEnabled() override {
        const GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        // Without a selection there is no position to ask for, so a plain sentence takes its
        // place.
        if (!cell) return coordText_->SetText("No cell is selected");
        const HexCoord place = GridEntityExt::GetCellPosition(*cell);
        coordText_->SetText(Format("Cell {0}, {1}", place.x, place.y));
    }

private:
    engine::Ref<engine::Label> coordText_{this, "coordText"};
};
const engine::Registered<SelectedCellCoordinateView> kSelectedCellCoordinateView{"SelectedCellCoordinateView"};

}  // namespace game
