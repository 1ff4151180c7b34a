// What the player can buy for a building so that it needs no taps any more.
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Text.h"
#include "game/rules/building/CollectionAutomation.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/screens/building/UpgradeTexts.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// Sells production that starts by itself, or carts that fetch the output: the template says which.
class AutomateProductionButtonView final : public SelectedCellView {
public:
    // The template's "collection" attribute sets this. It decides the price, the condition for
    // buying and the command that a click sends.
    bool isCollection = false;

    void OnCreated() override {
        Listen(button_->Clicked(), [this] { Clicked(); });
    }
    void OnEnabled() override {
        SelectedCellView::OnEnabled();
        // What the player owns changes without a change of selection, so the price has to be shown
        // again then. The subscription is held only while the view is enabled; OnDisabled drops it
        // by assigning an empty one.
        available_ = Contexts::sharedInstance()
                         .viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources)
                         ->Listen(GroupEvent::Added, [this] { ShowSoon(); });
    }
    void OnDisabled() override {
        SelectedCellView::OnDisabled();
        available_ = {};
    }

private:
    void Show(GameEntity* cell) override {
        Contexts& contexts = Contexts::sharedInstance();
        // Everything read below must exist first: type, level and the player's resources. If one
        // is missing, the button is off and the price empty.
        if (!cell || !cell->hasBuilding() || !cell->hasLevel() || !contexts.viewModel->hasTotalAvailableResources()) {
            button_->SetInteractable(false);
            return cost_->SetText("");
        }
        const BuildingType type = cell->building().Data;
        BuildingType missingStore = BuildingType::Count;
        // Production passes without a question. For collection the call also names the building
        // that is missing, and missingStore is read only after it has said no.
        const bool canBuy =
            !isCollection || BalanceTools::BuildingCollectionAutomationAvailable(contexts, type, missingStore);
        payable_->Object().SetActive(canBuy);
        if (!canBuy) {
            button_->SetInteractable(false);
            return cost_->SetText(T("Label/Requires", BuildingTypeTools::GetName(missingStore)));
        }
        ShowPrice(isCollection ? BalanceTools::BuildingCollectionAutomationCost(contexts, type)
                               : BalanceTools::BuildingProductionAutomationPrice(type),
                  contexts.viewModel->totalAvailableResources().NormalizedAmount);
    }

    void ShowPrice(const ResourceList& price, const ResourceList& available) {
        constexpr double kTolerance = 0.01;
        payable_->SetSize(EconomyUtils::CanPayPercent(price, available));
        // Each entry of the price must be covered in full. With a price of 100 and 99.995
        // available the button stays off; the tolerance goes only to the text. An empty price
        // leaves the button on.
        button_->SetInteractable(
            std::ranges::all_of(price, [&](const auto& entry) { return available[entry.T] >= entry.V; }));
        cost_->SetText(UpgradeTexts::Price(price, available, kTolerance));
    }

    /// Whoever carries it out looks at the price again.
    void Clicked() {
        // Takes the cell that is selected at the moment of the click, which need not be the one
        // last shown. The command carries the position and not the entity.
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        if (!cell) return;
        InputEntity* command = contexts.input->CreateEntity();
        if (isCollection) {
            command->AddBuyCollectionAutomationInputCommand(GridEntityExt::GetCellPosition(*cell));
        } else {
            command->AddBuyProductionAutomationInputCommand(GridEntityExt::GetCellPosition(*cell));
        }
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Label> cost_{this, "cost"};
    engine::Ref<engine::ScrollBar> payable_{this, "payable"};
    engine::Subscription available_;
};
const engine::Registered<AutomateProductionButtonView> kAutomateProductionButtonView{
    "AutomateProductionButtonView", {{"collection", &AutomateProductionButtonView::isCollection}}};

/// Shows the part called "target" only for buildings that the conditions of the template fit.
class AutomateProductionButtonHiderView final : public SelectedCellView {
public:
    // All conditions that the template sets must hold together. If it sets none, any building with
    // a level passes.
    bool isProduction = false, isCollection = false;  // that automation is on offer, or being paid
    bool isAssignedTransport = false;                 // both are there
    bool isNotConverter = false;

private:
    // Switches the part and not the view's own object, so the view can stay on and show the part
    // again for another cell.
    void Show(GameEntity* cell) override { target_->SetActive(cell && IsWanted(*cell)); }

    bool IsWanted(const GameEntity& cell) const {
        if (!cell.hasBuilding() || !cell.hasLevel()) return false;
        if (isNotConverter && BalanceTools::IsConverter(cell.building().Data)) return false;
        const bool starts = cell.isResourceProducerAutoStart(), isServed = cell.isResourceCollectorTarget();
        if (isAssignedTransport && !(starts && isServed)) return false;
        const int level = cell.level().Data;
        const bool buysProduction = cell.hasConstruction() && cell.construction().TurnOnAutomation;
        const bool buysCollection = cell.hasConstruction() && cell.construction().TurnOnCollection;
        // Production is offered while the building neither starts by itself nor is served by
        // carts. A construction that turns the automation on keeps the part visible whatever those
        // two say.
        if (isProduction && !((!starts && !isServed) || buysProduction)) return false;
        if (isProduction && !BalanceTools::BuildingProductionAutomationVisible(level)) return false;
        // Collection comes second: a building that starts by itself but has no carts yet fails the
        // production test above and passes this one. The level test still applies to both, even
        // during the construction.
        if (isCollection && !((starts && !isServed) || buysCollection)) return false;
        return !isCollection || BalanceTools::BuildingCollectionAutomationVisible(level);
    }

    engine::Ref<engine::SceneObject> target_{this, "target"};
};
const engine::Registered<AutomateProductionButtonHiderView> kAutomateProductionButtonHiderView{
    "AutomateProductionButtonHiderView",
    {{"production", &AutomateProductionButtonHiderView::isProduction},
     {"collection", &AutomateProductionButtonHiderView::isCollection},
     {"assignedTransport", &AutomateProductionButtonHiderView::isAssignedTransport},
     {"notConverter", &AutomateProductionButtonHiderView::isNotConverter}}};

}  // namespace game
