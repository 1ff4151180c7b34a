#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/lib/Text.h"
#include "game/rules/building/DestroyBuilding.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/building/UpgradeTexts.h"
#include "game/screens/land/LandRemoval.h"
#include "game/widgets/DisabledDuringTutButton.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

std::string Refusal(std::string_view term) { return "<style=missingresource>" + T(term) + "</style>"; }

}  // namespace

/// Asks before it takes away a building or the land below it, and says what would be lost with it. What would not be
/// carried out cannot be pressed.
class DestroyBuildingView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(left_->Clicked(), [this] { RemoveBuildingOrLand(); });
        Listen(right_->Clicked(), [this] { RemoveBoth(); });
    }
    void OnPostShow() override {
        UiViewBehaviour::OnPostShow();
        Contexts& contexts = Contexts::sharedInstance();
        contexts.viewModel->ReplaceGameUiMode(GameUiMode_Mode::Destroy);
        SetData(GridEntityExt::GetSelectedCellEntity(contexts));
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    }
    /// Another cell, or another building on it, is another question.
    void OnFrame() override {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        if (!cell || !cell->isPlayerOwned()) return Hide();
        if (isRemoving_ && cell == target_.Get()) {
            if (GridEntityExt::GetBuildingType(cell) != building_) Hide();
            return;
        }
        if (cell != target_.Get() || GridEntityExt::GetBuildingType(cell) != building_ ||
            cell->hasConstruction() != isBeingBuilt_) {
            SetData(cell);
        }
    }

private:
    void SetData(GameEntity* cell) {
        target_ = cell;
        isRemoving_ = false;
        if (!cell) return;
        Contexts& contexts = Contexts::sharedInstance();
        building_ = GridEntityExt::GetBuildingType(cell);
        isBeingBuilt_ = cell->hasConstruction();
        const bool splits = !TerrainTools::CheckConnectivity(*contexts.game, *cell);
        lost_ = splits ? LandRemoval::TilesLostWith(contexts, *cell) : LandRemoval::Tiles{};
        const bool isBare = building_ == BuildingType::Settlement;
        takesLand_ = splits && (isBare || GridEntityExt::IsLandConnector(*cell));

        const std::string refusal = WhyNot(contexts, *cell);
        left_->SetInteractable(refusal.empty());
        leftText_->SetText(T(isBare ? "Label/Land" : "Label/Building"));
        right_->Object().SetActive(!isBare && !splits);
        right_->SetInteractable(refusal.empty() && CanGiveBack(contexts, *cell));
        if (!refusal.empty()) return question_->SetText(refusal);

        std::string text = isBare ? T("Label/Remove/LandQuestion", TerrainTypeTools::GetName(cell->terrain().Type))
                                  : T("Label/Remove/BuildingQuestion", BuildingTypeTools::GetName(building_),
                                      cell->hasLevel() ? cell->level().Data : 0);
        if (takesLand_)
            text += "<br><style=missingresource>" + T("Label/Remove/AlsoRemoved", lost_.size()) + "</style>";
        question_->SetText(text);
        if (building_ == BuildingType::VillageCenter) ShowPriceOfVillage(contexts, *cell);
    }

    /// Empty when the left button would do what it says.
    std::string WhyNot(Contexts& contexts, const GameEntity& cell) const {
        const auto isPermanent = [](const auto& tile) {
            return tile.Get() && GameRules::IsPermanentMapBuilding(*tile);
        };
        const auto isHalfWon = [&](const auto& tile) {
            return tile.Get() && VillageTools::IsPartOfPartiallyCapturedNeutralVillage(contexts, *tile);
        };
        if (GameRules::IsPermanentMapBuilding(cell) || (takesLand_ && std::ranges::any_of(lost_, isPermanent)))
            return Refusal("Label/Remove/BlockedByShrine");
        if (VillageTools::IsPartOfPartiallyCapturedNeutralVillage(contexts, cell) ||
            (takesLand_ && std::ranges::any_of(lost_, isHalfWon))) {
            return Refusal("Label/Remove/BlockedByPartialVillage");
        }
        if (cell.hasConstruction()) return Refusal("Label/Remove/BeingBuilt");
        if (takesLand_) return LandRemoval::CanFinish(contexts, cell, lost_) ? "" : Refusal("Label/Remove/LandInUse");
        const bool isBare = building_ == BuildingType::Settlement;
        if (isBare && IsLastGrassland(*contexts.game, cell)) return Refusal("Label/Remove/LastGrassland");
        return "";
    }

    void ShowPriceOfVillage(Contexts& contexts, const GameEntity& cell) {
        const auto price = VillageTools::PriceToRepayVillage(contexts, cell);
        if (!price || !(price->Sum() > 0)) return;
        constexpr double kTolerance = 0.01;
        const int tiles = VillageTools::VillageTilesUsed(contexts, cell);
        question_->SetText(question_->Text() + "<br><br><size=-2>" + T("Label/Remove/PayUp", tiles));
        leftText_->SetText(
            T("Label/Building") + "<br>" +
            UpgradeTexts::Price(*price, contexts.viewModel->totalAvailableResources().NormalizedAmount, kTolerance));
        right_->Object().SetActive(false);
        left_->SetInteractable(CanTearDown(contexts, cell, true));
    }

    /// The cell as the player was asked about it; none when it has changed since, or was answered for.
    GameEntity* Confirmed() {
        GameEntity* cell = target_.Get();
        if (!cell || !cell->isPlayerOwned() || GridEntityExt::GetBuildingType(cell) != building_) return nullptr;
        Contexts::sharedInstance().input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*cell));
        SetData(cell);
        return left_->IsInteractable() ? cell : nullptr;
    }

    void RemoveBuildingOrLand() {
        GameEntity* cell = Confirmed();
        if (!cell) return;
        Contexts& contexts = Contexts::sharedInstance();
        if (takesLand_) {
            // It goes on when the view is closed.
            if (UiController* ui = UiController::Instance())
                ui->StartRoutine(LandRemoval::Remove(contexts, target_, lost_));
            left_->SetInteractable(false);
            right_->SetInteractable(false);
            isRemoving_ = true;
            return;
        }
        LandRemoval::OrderDestruction(contexts, *cell, true);
        Close();
    }

    /// The first order leaves bare land, the second takes that too.
    void RemoveBoth() {
        const GameEntity* cell = Confirmed();
        if (!cell || !right_->IsInteractable()) return;
        Contexts& contexts = Contexts::sharedInstance();
        LandRemoval::OrderDestruction(contexts, *cell, true);
        LandRemoval::OrderDestruction(contexts, *cell, false);
        Close();
    }

    /// A second answer in the same frame would take the land as well.
    void Close() {
        target_ = nullptr;
        Hide();
    }

    Ref<Label> question_{this, "question/text"}, leftText_{this, "left/label"};
    Ref<Button> left_{this, "left"}, right_{this, "right"};
    EntityRef<GameEntity> target_;
    LandRemoval::Tiles lost_;
    BuildingType building_ = BuildingType::Count;
    bool takesLand_ = false, isBeingBuilt_ = false;
    bool isRemoving_ = false;  // tile after tile
};
const engine::Registered<DestroyBuildingView, UiViewBehaviour> kDestroyBuildingView{"DestroyBuildingView"};

/// Opens the view above. Not before the player knows how to build.
class DestroyButton final : public DisabledDuringTutButton {
public:
    void OnStarted() override {
        DisabledDuringTutButton::OnStarted();
        Keep(Contexts::sharedInstance()
                 .input->GetGroup(InputMatcher::IsDestroyCommandExecutable)
                 ->Listen(GroupEvent::AddedOrRemoved, [this](auto&&...) { DoUpdate(); }));
        DoUpdate();
    }

private:
    void DoUpdate() override {
        button_->SetInteractable(TutorialFinished && Contexts::sharedInstance().input->isIsDestroyCommandExecutable());
    }
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<DestroyButton> kDestroyButton{"DestroyButton"};

}  // namespace game
