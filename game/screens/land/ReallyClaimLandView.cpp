#include "engine/time/Clock.h"
#include "engine/ui/Box.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Values.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/ClaimCommand.h"
#include "game/screens/land/ClaimLandEffectHelper.h"
#include "game/screens/land/ClaimTexts.h"
#include "game/screens/land/MultiClaim.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {
namespace {

std::string Headline(const GameEntity& cell) {
    if (cell.isHidden()) return T("Label/HiddenLand");
    const BuildingType type = GridEntityExt::GetBuildingType(&cell);
    if (type == BuildingType::Collectible || GridEntityExt::IsBandit(cell)) return BuildingTypeTools::GetName(type);
    if (GameRules::HasNeutralVillageBuilding(&cell) && !cell.isPlayerOwned()) {
        return Format("{0} <nobr><color=#9CFF56>{1} {2}</color></nobr>", BuildingTypeTools::GetName(type),
                      T("Label/Lvl"), cell.hasLevel() ? cell.level().Data : 0);
    }
    return TerrainTypeTools::GetName(cell.terrain().Type);
}

/// What stands there, where there is a picture of it.
const std::string& PictureOf(const GameEntity& cell) {
    const BuildingType type = GridEntityExt::GetBuildingType(&cell);
    const bool isBuilt = type != BuildingType::Count && type != BuildingType::Settlement;
    if (isBuilt && !Res::BuildingTypeToSprite(type).empty()) return Res::BuildingTypeToSprite(type);
    return Res::TerrainTypeToSprite(cell.terrain().Type);
}

/// What the player gets besides the land; empty for plain land.
std::string Gains(const GameEntity& cell) {
    if (cell.isHidden()) return "";
    if (cell.hasClaimLandEffect()) {
        std::string text = BuildingTypeTools::GetName(BuildingType::UnlockShrine) + "\n<size=-1>" +
                           (cell.isPlayerOwned() ? T("Label/Unlocked") + "\n" : T("Label/Unlocks", "")) +
                           "<style=attn_green>";
        std::string names;
        const ClaimLandEffect& effect = cell.claimLandEffect();
        for (const TerrainType terrain : effect.UnlocksTerrain)
            names += (names.empty() ? "" : ", ") + TerrainTypeTools::GetName(terrain);
        for (const BuildingType type : effect.UnlocksBuilding)
            names += (names.empty() ? "" : ", ") + BuildingTypeTools::GetName(type);
        text += names;
        ClaimLandEffectHelper::DescribeEffects(text, cell, names.empty());
        return text;
    }
    if (cell.hasRareResource()) {
        const ResourceType good = cell.rareResource().Type;
        return T(
            "Label/RareResourceEffect",
            "<style=attn_green>" + ResourceTypeTools::GetName(good) + "</style> (" + Res::ResTypeToRichText(good) + ")",
            "<style=attn_green>" + BuildingTypeTools::GetName(GameRules::BuildingForRareResource(good), true) +
                "</style>");
    }
    if (GridEntityExt::GetBuildingType(&cell) == BuildingType::Collectible) return T("Map/CollectibleDesc");
    return GridEntityExt::IsBandit(cell) ? T("Bandits/BanditsDesc") : "";
}

}  // namespace

/// Offers a tile: what it is, what it costs, and what still stands in the way. Prices and the button follow the stocks.
class ReallyClaimLandView final : public UiViewBehaviour, public ShowsCell {
public:
    void OnCreated() override {
        Listen(ok_->Clicked(), [this] { Claim(); });
    }
    void SetData(GameEntity& cell) override {
        target_ = &cell;
        Refresh();
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        lastUpdate_ = 0;
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Claim);
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    }
    void OnFrame() override {
        const double now = engine::Clock::Main().RealTimeSinceStart();
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        if (cell && cell == target_.Get() && bandits_->IsActiveSelf() && !GridEntityExt::IsBandit(*cell)) {
            // The camp is beaten. Selected anew, its land has a price.
            contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
        } else if (now - lastUpdate_ <= 1) {
            return;
        }
        lastUpdate_ = now;
        Refresh();
    }

private:
    void Refresh() {
        const GameEntity* cell = target_.Get();
        if (!cell || !cell->hasTerrain()) return;
        Contexts& contexts = Contexts::sharedInstance();
        const bool isCamp = GridEntityExt::IsBandit(*cell) && !cell->isHidden();
        bandits_->SetActive(isCamp);
        if (isCamp) MultiClaim::Stop(*contexts.viewModel);
        claimButtonRoot_->SetActive(!isCamp);
        ShowHead(*cell);
        const std::string gains = Gains(*cell);
        unlocksRoot_->SetActive(!gains.empty());
        unlocksText_->SetText(gains);

        const ResourceList& cost = contexts.viewModel->selectedGridCellClaimCost().Cost;
        costRoot_->SetActive(!isCamp && !cell->isPlayerOwned());
        land_->SetActive(GridEntityExt::IsUnlockable(*cell));
        price_->Object().SetActive(!cell->isHidden());
        messageText_->SetText(cell->isPlayerOwned() ? "" : ClaimTexts::Describe(contexts, *cell, cost));
        buttonText_->SetText(T(cell->isPlayerOwned() ? "Label/AlreadyClaimed" : "Button/Claim"));
        ok_->SetInteractable(CanClaim(contexts, *cell));
    }

    void ShowHead(const GameEntity& cell) {
        headline_->SetText(Headline(cell));
        note_->Object().SetActive(GridEntityExt::IsUnlockable(cell));
        icon_->Object().SetActive(!cell.isHidden());
        if (cell.isHidden()) return sheet_->SetAccent({});  // nothing tells what lies in the fog
        const TerrainType terrain = cell.terrain().Type;
        icon_->SetSprite(PictureOf(cell));
        std::string name = ToString(terrain);
        name[0] = static_cast<char>(std::tolower(name[0]));
        engine::Color color;
        if (engine::FromText(name, color)) sheet_->SetAccent(color);
    }

    void Claim() {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = target_.Get();
        if (!cell || !CanClaim(contexts, *cell)) return;  // it may have changed since it was shown
        contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
        CreateClaimCommand(contexts, cell);
        Hide();
    }

    Ref<engine::Box> sheet_{this};
    Ref<Label> note_{this, "header/note"}, price_{this, "price"};
    Ref<Label> headline_{this, "header/title"}, unlocksText_{this, "unlocksText"}, messageText_{this, "messageText"};
    Ref<Picture> icon_{this, "header/icon"};
    Ref<SceneObject> unlocksRoot_{this, "unlocks"}, bandits_{this, "bandits"}, costRoot_{this, "cost"},
        land_{this, "land"};
    Ref<SceneObject> claimButtonRoot_{this, "claim"};
    Ref<Button> ok_{this, "ok"};
    Ref<Label> buttonText_{this, "ok/label"};
    EntityRef<GameEntity> target_;
    double lastUpdate_ = 0;
};
const engine::Registered<ReallyClaimLandView, UiViewBehaviour> kReallyClaimLandView{"ReallyClaimLandView"};

}  // namespace game
