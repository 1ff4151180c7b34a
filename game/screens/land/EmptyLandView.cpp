#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/land/GlobalBuildListElement.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiController.h"

namespace game {

/// A tile of the player's with nothing on it: what was built on such land before is one tap away, everything else in
/// the list.
class EmptyLandView final : public UiViewBehaviour {
public:
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Contexts& contexts = Contexts::sharedInstance();
        ViewModelContext& models = *contexts.viewModel;
        models.isGlobalBuildInfoRequired(true);
        const auto mark = [this] { isDirty_ = true; };
        listening_ = {
            models.GetGroup(ViewModelMatcher::GlobalBuildInfo)->Listen(GroupEvent::AddedOrRemoved, mark),
            contexts.input->GetGroup(InputMatcher::IsBuildCommandExecutable)->Listen(GroupEvent::Added, mark)};
        models.ReplaceGameUiMode(GameUiMode_Mode::Upgrade);
        isDirty_ = true;
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        listening_ = {};
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        models.isGlobalBuildInfoRequired(false);
        models.ReplaceGameUiMode(GameUiMode_Mode::Normal);
    }
    void OnFrame() override {
        if (!std::exchange(isDirty_, false)) return;
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        if (!cell || !cell->hasTerrain()) return;
        if (!cell->isPlayerOwned()) return Hide();
        if (GridEntityExt::GetBuildingType(cell) != BuildingType::Settlement) {  // built upon meanwhile
            constexpr float kTimeToLook = 0.5f;
            return UiController::Instance()->ShowUpgradeView(kTimeToLook);
        }
        const TerrainType terrain = cell->terrain().Type;
        const ResourceType resource = cell->hasRareResource() ? cell->rareResource().Type : ResourceType::Count;
        title_->SetText(TerrainTypeTools::GetName(terrain) +
                        (resource == ResourceType::Count ? "" : " " + Res::ResTypeToRichText(resource)));
        icon_->SetSprite(Res::TerrainTypeToSprite(terrain));
        ShowVillageButton(*cell);
        ShowQuickBuilds(terrain, resource);
    }

private:
    void ShowVillageButton(const GameEntity& cell) {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* center =
            cell.isPlayerOwned() ? VillageTools::FindNearestVillageCenter(contexts, cell) : nullptr;
        const bool canClaim = center && VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false) &&
                              VillageTools::VillageCenterFreeTiles(contexts, center) > 0;
        const UiController* ui = UiController::Instance();
        village_->SetActive(canClaim || (center && ui->VillageTileSwapView && VillageTools::IsVillageTile(cell)));
        claimSign_->SetActive(canClaim);
        moveSign_->SetActive(!canClaim);
    }

    /// None when nothing was built on such land.
    static const std::vector<BuildingType>* GetQuickBuildHistory(TerrainType terrain, ResourceType resource) {
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        if (!meta.hasQuickBuildHistory()) return nullptr;
        const auto& history = meta.quickBuildHistory().Data;
        const auto* found = history.Find({terrain, resource});
        return found ? found : history.Find({terrain, ResourceType::Count});
    }

    void ShowQuickBuilds(TerrainType terrain, ResourceType resource) {
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        std::vector<const GlobalBuildInfo::Entry*> shown;
        const std::vector<BuildingType>* history = GetQuickBuildHistory(terrain, resource);
        if (history && models.hasGlobalBuildInfo()) {
            std::vector<BuildingType> types = *history;
            std::ranges::stable_sort(types, {}, [](BuildingType type) { return BuildingTypeTools::GetName(type); });
            for (const BuildingType type : types) {
                for (const GlobalBuildInfo::Entry& entry : models.globalBuildInfo().BuildInfos) {
                    if (entry.Type == type && entry.LockState == ContentLock::Unlocked) shown.push_back(&entry);
                }
            }
        }
        last_.Show(shown, [](GlobalBuildListElement& row, const GlobalBuildInfo::Entry* entry) {
            row.SetBuildInfoEntity(*entry);
        });
    }

    Ref<Label> title_{this, "header/title"};
    Ref<Picture> icon_{this, "header/icon"};
    Ref<SceneObject> village_{this, "village"}, claimSign_{this, "village/claim"}, moveSign_{this, "village/move"};
    engine::Rows<GlobalBuildListElement> last_{this, "row"};
    std::array<engine::Subscription, 2> listening_;
    bool isDirty_ = false;
};
const engine::Registered<EmptyLandView, UiViewBehaviour> kEmptyLandView{"EmptyLandView"};

}  // namespace game
