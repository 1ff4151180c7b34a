#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/widgets/DisabledDuringTutButton.h"
#include "game/widgets/UiController.h"

namespace game {

/// Brings back the panel of the selected tile after it was closed. Empty land has none to inspect.
class InspectButton final : public DisabledDuringTutButton {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] {
            GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
            UiController* ui = UiController::Instance();
            if (!cell || !ui) return;
            const BuildingType type = GridEntityExt::GetBuildingType(cell);
            const bool isOfMap = type == BuildingType::UnlockShrine || type == BuildingType::PortalTower;
            if (!cell->isPlayerOwned() || isOfMap) return ui->ShowReallyClaimLandView(*cell);
            ui->ShowUpgradeView(0);
        });
    }
    void OnStarted() override {
        DisabledDuringTutButton::OnStarted();
        Keep(Contexts::sharedInstance()
                 .input->GetGroup(InputMatcher::SelectedGridCell)
                 ->Listen(GroupEvent::AddedOrRemoved, [this](auto&&...) { DoUpdate(); }));
        DoUpdate();
    }

private:
    void DoUpdate() override {
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        Object().SetActive(TutorialFinished && cell && GridEntityExt::GetBuildingType(cell) != BuildingType::Settlement);
    }

    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<InspectButton> kInspectButton{"InspectButton"};

}  // namespace game
