#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/screens/building/UpgradeView.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// Offers the tabs of the panel that have something to show for the selected building.
class SelectedCellUnlockTabButtons final : public SelectedCellObserverView {
private:
    using Tab = UpgradeView::Tab;

    /// The edicts of a building come shortly after its level or its automation.
    void HandleChange(GameEntity*, int index, void*) override {
        using Lookup = GameComponentsLookup;
        constexpr int kCauses[] = {Lookup::Level, Lookup::ResourceCollectorTarget, Lookup::ResourceProducerAutoStart};
        if (std::ranges::find(kCauses, index) == std::end(kCauses)) return;
        CallLater(0.1f, [this] { OnSelectionChanged(SelectedCell(), SelectedCell()); });
    }

    void OnSelectionChanged(GameEntity*, GameEntity* cell) override {
        const bool isBuilding = cell && cell->hasBuilding() && cell->hasLevel();
        view_->Offer(Tab::Details, isBuilding && HasDetails(*cell));
        view_->Offer(Tab::Boosts, isBuilding && HasBoosts(*cell));
    }

    bool HasDetails(const GameEntity& cell) {
        if (cell.building().Data == BuildingType::VillageCenter) return false;
        return cell.hasResourceProducer() || cell.isGlobalResourceProvider() || GridEntityExt::IsLandConnector(cell) ||
               GridEntityExt::IsCastle(&cell) || HasBoosts(cell);
    }

    bool HasBoosts(const GameEntity& cell) {
        Contexts& contexts = Contexts::sharedInstance();
        questWasDone_ = questWasDone_ || CreateNewQuestsSystem::IsTutorialComplete(contexts);
        return questWasDone_ &&
               std::ranges::any_of(contexts.game->GetEntitiesWithGridPosition(GridEntityExt::GetCellPosition(cell)),
                                   [](const GameEntity* boost) {
                                       return boost->hasBoostId() && BoostIds::IsRoyalEdict(boost->boostId().Data);
                                   });
    }

    engine::Ref<UpgradeView> view_{this};
    bool questWasDone_ = false;  // and stays so, whatever becomes of the quests
};
const engine::Registered<SelectedCellUnlockTabButtons> kSelectedCellUnlockTabButtons{"SelectedCellUnlockTabButtons"};

}  // namespace game
