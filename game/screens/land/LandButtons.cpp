// Buttons of the panels that are there only while they can do something with the selected tile.
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/Text.h"
#include "game/rules/building/CancelConstruction.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

/// Listens also while it is hidden, so that it comes back.
class SelectedTileButton : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            const GameEntity* cell = Selected();
            if (cell && CanPress(*cell)) Press(*cell);
            Show();
        });
    }
    void OnStarted() override {
        Contexts& contexts = Contexts::sharedInstance();
        const auto show = [this](auto&&...) { Show(); };
        Keep(contexts.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, show));
        for (const auto& matcher :
             {GameMatcher::Construction, GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned)})
            Keep(contexts.game->GetGroup(matcher)->Listen(GroupEvent::AddedOrRemoved, show));
        Show();
    }

protected:
    virtual bool CanPress(const GameEntity& cell) const = 0;
    virtual void Press(const GameEntity& cell) = 0;
    virtual void Describe(const GameEntity& /*cell*/) {}

private:
    static const GameEntity* Selected() { return GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()); }
    void Show() {
        const GameEntity* cell = Selected();
        const bool isThere = cell && CanPress(*cell);
        Object().SetActive(isThere);
        if (isThere) Describe(*cell);
    }

    engine::Ref<engine::Button> button_{this};
};

}  // namespace

/// Stops the construction on the selected tile. What was paid for it is lost.
class CancelConstructionCommandButton final : public SelectedTileButton {
private:
    bool CanPress(const GameEntity& cell) const override { return CanCancelConstruction(cell); }
    void Press(const GameEntity& cell) override {
        Contexts::sharedInstance().input->CreateEntity()->AddCancelConstructionInputCommand(
            GridEntityExt::GetCellPosition(cell));
    }
};
const engine::Registered<CancelConstructionCommandButton> kCancelConstructionCommandButton{
    "CancelConstructionCommandButton"};

/// Gathers a little of what grows on an empty tile.
class ScavengeButtonView final : public SelectedTileButton {
private:
    static ResourceType Growing(const GameEntity& cell) {
        return cell.hasTerrain() ? BalanceTools::TapResourceTypeForTerrain(cell.terrain().Type) : ResourceType::Count;
    }
    bool CanPress(const GameEntity& cell) const override {
        return cell.isPlayerOwned() && GameRules::IsResourceTapAllowed(&cell) && Growing(cell) != ResourceType::Count;
    }
    void Press(const GameEntity& cell) override {
        Contexts& contexts = Contexts::sharedInstance();
        EconomyUtils::GenerateTapResource(contexts, GridEntityExt::GetCellPosition(cell));
        ContextsExt::NotePlayersAct(contexts);
    }
    void Describe(const GameEntity& cell) override {
        label_->SetText(T("Button/Gather", Res::ResTypeToRichText(Growing(cell))));
    }

    engine::Ref<engine::Label> label_{this, "label"};
};
const engine::Registered<ScavengeButtonView> kScavengeButtonView{"ScavengeButtonView"};

}  // namespace game
