#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/villages/TradeNetworkTools.h"
#include "game/screens/villages/PickCellView.h"

namespace game {

/// The player picks the building that joins the trade network of the selected village. Only buildings that can join it
/// can be tapped.
class AddToTradeRouteView final : public PickCellView {
public:
    void OnPreShow() override {
        PickCellView::OnPreShow();
        village_ = HexCoord::Invalid;
        if (!contexts_.input->hasSelectedGridCell()) return;
        village_ = contexts_.input->selectedGridCell().CellPos;
        if (village_ == HexCoord::Invalid) return;
        const std::vector<HexCoord> cells = TradeNetworkTools::FindEligibleTradeRouteCells(contexts_, village_);
        nothing_->SetActive(cells.empty());
        Offer(cells, GameUiMode_Mode::TradeRouteSelect);
    }

private:
    void Pick() override {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        if (cell && TradeNetworkTools::IsEligibleForRemoteTradeBoost(contexts_, *cell)) {
            cell->ReplaceGridPosition(village_);
            ContextsExt::NotePlayersAct(contexts_);
        }
    }

    Ref<SceneObject> nothing_{this, "nothing"};

    HexCoord village_ = HexCoord::Invalid;
};
const engine::Registered<AddToTradeRouteView, UiViewBehaviour> kAddToTradeRouteView{"AddToTradeRouteView"};

}  // namespace game
