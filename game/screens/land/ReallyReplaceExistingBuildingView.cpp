#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Text.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/building/UpgradeTexts.h"
#include "game/screens/land/LandRemoval.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Asks before another building takes the place of one that stands, and names the whole price: that of the new building,
/// and for a village center that of the tiles which its village gave. It can be answered only while that can be paid.
class ReallyReplaceExistingBuildingView final : public UiViewBehaviour, public ShowsReplacement {
public:
    void OnCreated() override {
        Listen(ok_->Clicked(), [this] { Replace(); });
        Listen(no_->Clicked(), [this] { UiController::Instance()->Close(*this); });
    }
    void SetData(GameEntity& cell, BuildingType type) override {
        target_ = &cell;
        old_ = GridEntityExt::GetBuildingType(&cell);
        new_ = type;
        const std::string oldName = BuildingTypeTools::GetName(old_), newName = BuildingTypeTools::GetName(new_);
        const int level = cell.hasLevel() ? cell.level().Data : 0;
        question_->SetText(level > 0 ? T("Label/Replace/WithLevel", oldName, level, newName)
                                     : T("Label/Replace/NoLevel", oldName, newName));
        ShowPrice();
    }
    void OnFrame() override {
        if (engine::Clock::Main().RealTimeSinceStart() - lastLook_ > 1) ShowPrice();
    }

private:
    void ShowPrice() {
        lastLook_ = engine::Clock::Main().RealTimeSinceStart();
        const GameEntity* cell = target_.Get();
        if (!cell) return;
        Contexts& contexts = Contexts::sharedInstance();
        ResourceList price = EconomyUtils::BuildCost(*cell, new_, 1, 1, contexts).Copy();
        const auto land = old_ == BuildingType::VillageCenter ? VillageTools::PriceToRepayVillage(contexts, *cell)
                                                              : std::nullopt;
        const bool paysForLand = land && land->Sum() > 0;
        if (paysForLand) price.AddResources(*land);
        const ResourceList& available = contexts.viewModel->totalAvailableResources().NormalizedAmount;
        std::string text = price.Sum() > 0 ? UpgradeTexts::Price(price, available) : T("Label/FREE");
        if (paysForLand)
            text = T("Label/Remove/PayUp", VillageTools::VillageTilesUsed(contexts, *cell)) + "\n\n" + text;
        price_->SetText(text);
        ok_->SetInteractable(EconomyUtils::CanPayCostWithRes(price, available));
    }

    /// The old building goes first. Nothing happens when the cell has changed, or could not take the new one.
    void Replace() {
        Contexts& contexts = Contexts::sharedInstance();
        if (!IsActiveAndEnabled()) return;  // a second answer would take the land as well
        const GameEntity* cell = target_.Get();
        UiController* ui = UiController::Instance();
        if (GridEntityExt::GetBuildingType(cell) != old_ || !BuildCommand::CanPlace(contexts, cell, new_))
            return ui->Close(*this);
        const HexCoord place = GridEntityExt::GetCellPosition(*cell);
        contexts.input->ReplaceSelectedGridCell(place);
        LandRemoval::OrderDestruction(contexts, *cell, true);
        contexts.input->CreateEntity()->AddBuildInputCommand(place, new_, 1, true, 0);
        ui->ShowGlobalBuildListView();
    }

    Ref<Label> question_{this, "text"}, price_{this, "price"};
    Ref<Button> ok_{this, "ok"}, no_{this, "no"};
    EntityRef<GameEntity> target_;
    BuildingType old_ = BuildingType::Count, new_ = BuildingType::Count;
    double lastLook_ = 0;
};
const engine::Registered<ReallyReplaceExistingBuildingView, UiViewBehaviour> kReallyReplaceExistingBuildingView{
    "ReallyReplaceExistingBuildingView"};

/// The command itself does not replace anything unless it is told to.
class ShowReallyReplaceExistingBuildingViewSystem : public ReactiveSystem<InputEntity> {
public:
    explicit ShowReallyReplaceExistingBuildingViewSystem(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::BuildInputCommand)), contexts_(contexts) {}

private:
    bool Filter(InputEntity& entity) override { return entity.isEnabled() && entity.hasBuildInputCommand(); }

    void React(std::span<InputEntity* const> entities) override {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts_);
        const BuildingType present = GridEntityExt::GetBuildingType(cell);
        if (!cell || !cell->isPlayerOwned() || present == BuildingType::Count || present == BuildingType::Settlement)
            return;
        for (const InputEntity* entity : entities) {
            const BuildInputCommand& command = entity->buildInputCommand();
            if (command.ForceReplace || command.Type == present) continue;
            if (UiController* ui = UiController::Instance())
                ui->ShowReallyReplaceExistingBuildingView(*cell, command.Type);
        }
    }

    Contexts& contexts_;
};
SYSTEM(ShowReallyReplaceExistingBuildingViewSystem)

}  // namespace game
