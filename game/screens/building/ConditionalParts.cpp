// Parts of the panels of the selected cell that only some cells have.
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Toggle.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorBoosts.h"
#include "game/widgets/Res.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// The sign of a rare resource that the building on it does not use.
class SelectedCellRareResourceIndicatorView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        const bool isUnused = cell && cell->hasRareResource() && cell->hasBuilding() &&
                              BalanceTools::ProducedResource(cell->building().Data) != cell->rareResource().Type;
        label_->SetText(isUnused ? Res::ResTypeToRichText(cell->rareResource().Type) : "");
    }
    engine::Ref<engine::Label> label_{this};
};
const engine::Registered<SelectedCellRareResourceIndicatorView> kSelectedCellRareResourceIndicatorView{
    "SelectedCellRareResourceIndicatorView"};

/// The castle's governors would help here, but for a free village.
class SelectedCellGovernorBoostBlockedByVillageBadgeView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        badge_->SetActive(cell && cell->hasBuilding() && cell->building().Data != BuildingType::VillageCenter &&
                          cell->isPlayerOwned() &&
                          GovernorTools::GetCastleGovEffect(Contexts::sharedInstance(),
                                                            GridEntityExt::GetCellPosition(*cell)) ==
                              CastleGovernorEffectTier::Blocked);
    }
    engine::Ref<engine::SceneObject> badge_{this, "blocked"};
};
const engine::Registered<SelectedCellGovernorBoostBlockedByVillageBadgeView> kBlockedBadge{
    "SelectedCellGovernorBoostBlockedByVillageBadgeView"};

/// The way to put another building in the place of this one. A village centre stays, and so does the castle.
class SelectedCellConditionalBuildButtonView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        buildButton_->Object().SetActive(cell && GridEntityExt::GetBuildingType(cell) != BuildingType::VillageCenter);
        buildButton_->SetInteractable(!GridEntityExt::IsCastle(cell));
    }
    engine::Ref<engine::Button> buildButton_{this, "build"};
};
const engine::Registered<SelectedCellConditionalBuildButtonView> kSelectedCellConditionalBuildButtonView{
    "SelectedCellConditionalBuildButtonView"};

/// Explains the player's own village centres: "helpButton" is there only for them, and opens "help".
class SelectedCellConditionalHelpView final : public SelectedCellView {
public:
    void OnCreated() override {
        Listen(button_->Changed(), [this](bool isOn) { help_->SetActive(isOn); });
    }

private:
    void Show(GameEntity* cell) override {
        const bool hasHelp =
            GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter && cell->isPlayerOwned();
        text_->SetText(hasHelp ? T("Help/Building/VillageCenter") : "");
        if (!hasHelp) button_->SetOn(false);
        button_->Object().SetActive(hasHelp);
    }
    engine::Ref<engine::Toggle> button_{this, "helpButton"};
    engine::Ref<engine::SceneObject> help_{this, "help"};
    engine::Ref<engine::Label> text_{this, "help/text"};
};
const engine::Registered<SelectedCellConditionalHelpView> kSelectedCellConditionalHelpView{
    "SelectedCellConditionalHelpView"};

/// Takes the building out of the trade network of the village that boosts it from afar.
class SelectedCellConditionalRemoveTradepostBoostButtonView final : public SelectedCellView {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            GameEntity* cell = SelectedCell();
            if (!IsBoosted(cell)) return;
            GridEntityExt::RemoveRemoteVillageBoost(*cell);
            ContextsExt::NotePlayersAct(Contexts::sharedInstance());
        });
    }

private:
    void Show(GameEntity* cell) override { button_->Object().SetActive(IsBoosted(cell)); }
    static bool IsBoosted(const GameEntity* cell) {
        return cell && GridEntityExt::GetRemoteVillageBoostSourcePosition(*cell) != HexCoord::Invalid;
    }
    engine::Ref<engine::Button> button_{this, "unlink"};
};
const engine::Registered<SelectedCellConditionalRemoveTradepostBoostButtonView>
    kSelectedCellConditionalRemoveTradepostBoostButtonView{"SelectedCellConditionalRemoveTradepostBoostButtonView"};

}  // namespace game
