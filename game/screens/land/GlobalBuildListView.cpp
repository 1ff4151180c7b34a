#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/ScrollView.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/land/TerrainTools.h"
#include "game/screens/land/GlobalBuildListElement.h"
#include "game/widgets/EnumValue.h"
#include "game/widgets/TabStrokes.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

constexpr ResourceType kCategories[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science,
                                        ResourceType::Count};

}  // namespace

/// All buildings that the player knows, by what they serve. Choosing one shows on the map where it can stand and what
/// it would reach; the list stays open until something is built.
class GlobalBuildListView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        for (size_t i = 0; i < categories_.size(); ++i) {
            Listen(categories_[i]->Changed(), [this, i](bool isOn) {
                if (isOn) SetCategory(kCategories[i]);
            });
        }
        rows_.OnMade = [this](GlobalBuildListElement& row) {
            row.Keep(row.Choice().Changed().Subscribe([this, &row](bool isOn) { Choose(row, isOn); }));
        };
        Listen(build_->Clicked(), [this] {
            if (OrderBuilding(Contexts::sharedInstance(), Chosen())) Hide();
        });
        // Food, material, science; the others have no neighbours.
        list_->Object().Add<TabStrokes>(std::vector(categories_.begin(), categories_.begin() + 3));
    }

    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Contexts& contexts = Contexts::sharedInstance();
        contexts.viewModel->isGlobalBuildInfoRequired(true);
        contexts.viewModel->ReplaceGameUiMode(GameUiMode_Mode::BuildLocationHighlight);
        const auto mark = [this] { isDirty_ = true; };
        listening_[0] =
            contexts.viewModel->GetGroup(ViewModelMatcher::GlobalBuildInfo)->Listen(GroupEvent::Added, mark);
        listening_[1] =
            contexts.input->GetGroup(InputMatcher::IsBuildCommandExecutable)->Listen(GroupEvent::Added, mark);
        // Whoever opens panels for another cell still sees in this frame that a place was being chosen.
        listening_[2] = contexts.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::Added, [this] {
            hasNewCell_ = true;
        });
        listening_[3] =
            contexts.viewModel->GetGroup(ViewModelMatcher::PossibleBuildLocationInfo)->Listen(GroupEvent::Added, mark);
        ChooseNothing();
        ChooseAgain(std::exchange(interruptedChoice_, BuildingType::Count));
    }
    /// The settings and what they lead to only interrupt a choice.
    void InternalPerformHide(UiViewBehaviour* nextView) override {
        const UiController* ui = UiController::Instance();
        const bool comesBack = ui && nextView && (nextView == ui->SettingsView || nextView == ui->GameUpdatedView);
        interruptedChoice_ = comesBack ? Chosen() : BuildingType::Count;
        UiViewBehaviour::InternalPerformHide(nextView);
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        listening_ = {};
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        models.isGlobalBuildInfoRequired(false);
        models.ReplaceGameUiMode(GameUiMode_Mode::Normal);
        if (models.hasSelectedBuildTypeForConstruction()) models.RemoveSelectedBuildTypeForConstruction();
    }
    void OnFrame() override {
        if (std::exchange(hasNewCell_, false)) ChooseNothing();
        if (std::exchange(isDirty_, false)) Refresh();
    }

private:
    void Refresh() {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        const bool isLand = cell && cell->isPlayerOwned() && cell->hasTerrain();
        title_->SetText(isLand ? T("Build/On", TerrainTypeTools::GetName(cell->terrain().Type)) : T("Hud/Build"));
        ShowChoice();
        const std::vector<GlobalBuildInfo::Entry> none;
        const auto& offers =
            contexts.viewModel->hasGlobalBuildInfo() ? contexts.viewModel->globalBuildInfo().BuildInfos : none;

        std::vector<const GlobalBuildInfo::Entry*> shown;
        bool hasOthers = false;
        for (const GlobalBuildInfo::Entry& entry : offers) {
            const ResourceType group = BuildingTypeTools::GetResourceGroup(entry.Type);
            hasOthers |= group == ResourceType::Count;
            if (group == category_) shown.push_back(&entry);
        }
        categories_[3]->Object().SetActive(hasOthers);
        rows_.Show(shown, [](GlobalBuildListElement& row, const GlobalBuildInfo::Entry* entry) {
            row.SetBuildInfoEntity(*entry);
        });
    }

    void SetCategory(ResourceType chosenCategory) {
        category_ = chosenCategory;
        ChooseNothing();
        list_->SetVerticalPosition(1);
    }

    void Choose(const GlobalBuildListElement& row, bool isOn) {
        isDirty_ = true;
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        if (isOn) {
            models.ReplaceSelectedBuildTypeForConstruction(row.Type());
        } else if (Chosen() == row.Type()) {
            models.ReplaceSelectedBuildTypeForConstruction(BuildingType::Count);
        }
    }
    void ChooseNothing() {
        for (size_t i = 0; i < rows_.Count(); ++i) rows_.At(i).Choice().SetOn(false);
        Contexts::sharedInstance().viewModel->ReplaceSelectedBuildTypeForConstruction(BuildingType::Count);
        isDirty_ = true;
    }
    void ChooseAgain(BuildingType type) {
        for (size_t i = 0; i < rows_.Count(); ++i)
            if (rows_.At(i).Type() == type) rows_.At(i).Choice().SetOn(true);
    }
    static BuildingType Chosen() {
        return ViewModelContextExt::GetBuildingToPlace(*Contexts::sharedInstance().viewModel);
    }

    void ShowChoice() {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        const BuildingType type = Chosen();
        status_->SetText(StatusOf(contexts, cell, type));
        build_->SetInteractable(BuildCommand::CanPlace(contexts, cell, type));
        description_->SetText(type == BuildingType::Count ? "" : BuildingDesc::Description(type));
    }
    /// What the player does next, or why he cannot; empty when it is plain.
    static std::string StatusOf(Contexts& contexts, const GameEntity* cell, BuildingType type) {
        if (!cell || !cell->isPlayerOwned()) return T("Build/SelectTile");
        if (GridEntityExt::GetBuildingType(cell) == BuildingType::Castle) return T("Build/CastleStays");
        if (TerrainTools::IsOnlyWay(*contexts.game, *cell)) return T("Build/OnlyWay");
        if (cell->hasConstruction()) return T("Label/Remove/BeingBuilt");
        if (type == BuildingType::Count) return T("Build/SelectBuilding");
        ViewModelContext& models = *contexts.viewModel;
        const bool isKnown = models.hasPossibleBuildLocationInfo() && models.possibleBuildLocationInfo().Type == type;
        return isKnown && models.possibleBuildLocationInfo().PossibleTiles.empty() ? T("Build/NoFreeLand") : "";
    }

    RefList<Toggle> categories_{this, "categories"};
    engine::Rows<GlobalBuildListElement> rows_{this, "row"};
    Ref<engine::ScrollView> list_{this, "list"};
    Ref<Label> title_{this, "header/title"}, status_{this, "status"}, description_{this, "description"};
    Ref<Button> build_{this, "buildChosen"};
    std::array<engine::Subscription, 4> listening_;
    ResourceType category_ = ResourceType::Food;
    BuildingType interruptedChoice_ = BuildingType::Count;
    bool isDirty_ = false, hasNewCell_ = false;
};
const engine::Registered<GlobalBuildListView, UiViewBehaviour> kGlobalBuildListView{"GlobalBuildListView"};

/// A badge while the category has a new building that the player has not looked at.
class NewBuildingToUnlockHint final : public engine::View {
public:
    ResourceType resourceGroup = ResourceType::Food;

    void OnEnabled() override {
        seen_ = Contexts::sharedInstance()
                    .gameMetaState->GetGroup(GameMetaStateMatcher::ContentNotYetSeenState)
                    ->Listen(GroupEvent::Added, [this] { Show(); });
        Show();
    }
    void OnDisabled() override { seen_.End(); }

private:
    void Show() {
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        int count = 0;
        if (meta.hasContentNotYetSeenState()) {
            for (const auto& [type, isNew] : meta.contentNotYetSeenState().BuildingState)
                count += isNew && BuildingTypeTools::GetResourceGroup(type) == resourceGroup;
        }
        badge_->SetActive(count > 0);
        number_->SetText(std::to_string(count));
    }
    engine::Ref<engine::SceneObject> badge_{this, "badge"};
    engine::Ref<engine::Label> number_{this, "badge/label"};
    engine::Subscription seen_;
};
const engine::Registered<NewBuildingToUnlockHint> kNewBuildingToUnlockHint{
    "NewBuildingToUnlockHint", {{"category", &NewBuildingToUnlockHint::resourceGroup}}};

}  // namespace game
