#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/rules/villages/VillageTools.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "game/widgets/UiController.h"

namespace game {

/// Gives one of the player's tiles to the village beside it, or takes it back in exchange for another one.
class ClaimVillageTileButton final : public SelectedCellView {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { Claim(); });
    }

private:
    static bool BelongsToVillage(const GameEntity& cell) {
        return CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage);
    }

    void Show(GameEntity* cell) override {
        const bool isOfVillage = cell && cell->hasBuilding() && BelongsToVillage(*cell);
        const GameEntity* center =
            isOfVillage ? VillageTools::FindNearestVillageCenter(Contexts::sharedInstance(), *cell) : nullptr;
        button_->SetInteractable(!center || center->isPlayerOwned());
    }

    void Claim() {
        GameEntity* cell = SelectedCell();
        if (!cell || !cell->hasBuilding() || !cell->isPlayerOwned()) return;
        if (!VillageTools::IsFreelyClaimableVillageTile(Contexts::sharedInstance(), cell, false)) {
            UiController* ui = VillageTools::IsVillageTile(*cell) ? UiController::Instance() : nullptr;
            if (ui) ui->ShowVillageTileSwapView();
            return;
        }
        ViewModelEntity* model = ViewModelTools::GetViewModel(*Contexts::sharedInstance().viewModel, *cell);
        if (model && model->hasActionableCellInfo()) {
            ActionableCellInfo& info = model->actionableCellInfo();
            info.CanClaimForFreeVillage = false;
            info.BelongsToVillage = true;
            model->ReplaceActionableCellInfo(info);
        }
        CellStateTools::AddCellStateFlags(*cell, CellStates::AffectedByVillage);
        ContextsExt::NotePlayersAct(Contexts::sharedInstance());
        button_->ShowAnew();
    }

    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<ClaimVillageTileButton> kClaimVillageTileButton{"ClaimVillageTileButton"};

}  // namespace game
