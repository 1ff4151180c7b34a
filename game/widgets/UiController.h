#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/SceneSingleton.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

class GameEntity;
enum class StashPage;
struct ResetGameEvent;

/// Shows at most one view at a time, and remembers the one underneath, which comes back when the view over it closes
/// and the two belong together. Only this class shows and hides views.
///
/// The views below stand under it by their names; what is missing is made from the template of that name. Without one
/// the log says so, and showing the view does nothing.
class UiController final : public SceneSingleton<UiController, engine::View> {
public:
    using Screen = engine::Ref<UiViewBehaviour>;

    UiController();
    ~UiController() override;

    // In the order in which they are registered.
    Screen UpgradeView{this, "UpgradeView", engine::kOptional};
    Screen EmptyLandView{this, "EmptyLandView", engine::kOptional};
    Screen DestroyBuildingView{this, "DestroyBuildingView", engine::kOptional};
    Screen ResourceLinkView{this, "ResourceLinkView", engine::kOptional};
    Screen GlobalBuildListView{this, "GlobalBuildListView", engine::kOptional};
    Screen FastForwardResultView{this, "FastForwardResultView", engine::kOptional};
    Screen ReallyReplaceExistingBuildingView{this, "ReallyReplaceExistingBuildingView", engine::kOptional};
    Screen ReallyClaimLandView{this, "ReallyClaimLandView", engine::kOptional};
    Screen ClaimLandEffectPopupView{this, "ClaimLandEffectPopupView", engine::kOptional};
    Screen CrashUiView{this, "CrashUiView", engine::kOptional};
    Screen DmView{this, "DmView", engine::kOptional};
    Screen SettingsView{this, "SettingsView", engine::kOptional};
    Screen SaveSlotListView{this, "SaveSlotListView", engine::kOptional};
    Screen ResetGameUiView{this, "ResetGameUiView", engine::kOptional};
    Screen GuideQuestOverviewUiView{this, "GuideQuestOverviewUiView", engine::kOptional};
    Screen AdBoostView{this, "AdBoostView", engine::kOptional};
    Screen GameResettedView{this, "GameResettedView", engine::kOptional};
    Screen GameUpdatedView{this, "GameUpdatedView", engine::kOptional};
    Screen ShopAndStashView{this, "ShopAndStashView", engine::kOptional};
    Screen DailyRewardView{this, "DailyRewardView", engine::kOptional};
    Screen ResourceProductionListView{this, "ResourceProductionListView", engine::kOptional};
    Screen TechTreeView{this, "TechTreeView", engine::kOptional};
    Screen NeutralVillageQuestView{this, "NeutralVillageQuestView", engine::kOptional};
    Screen GovernorUserTimeOffsetView{this, "GovernorUserTimeOffsetView", engine::kOptional};
    Screen VillageTileSwapView{this, "VillageTileSwapView", engine::kOptional};
    Screen GovernorInventoryView{this, "GovernorInventoryView", engine::kOptional};
    Screen GovernorSubSelectorView{this, "GovernorSubSelectorView", engine::kOptional};  // picks over the one above
    Screen AddToTradeRouteView{this, "AddToTradeRouteView", engine::kOptional};
    Screen AskForNotificationPermissionView{this, "AskForNotificationPermissionView", engine::kOptional};

    /// The main screen's button.
    engine::Ref<engine::SceneObject> SettingsButton{this, "MainScreen/SettingsButton", engine::kOptional};

    /// None while no view is shown, and inside the hooks of one that is about to be.
    UiViewBehaviour* CurrentView() const { return currentView_.Get(); }
    /// Whether all views are being shown once, which nobody sees.
    bool IsPrewarming() const { return isPrewarming_; }
    /// Whether the back key leaves the game.
    bool NoEscapeKeyHandlers() const;

    /// Takes the place of the current view, also when that is the same one.
    void ShowView(UiViewBehaviour* view, bool fromDelayed = false);
    /// Does nothing to a view that is not the current one.
    void HideView(UiViewBehaviour* view, UiViewBehaviour* nextView, bool reactivePreviousView);
    void HideCurrent();
    /// The player closes a view. With the last one the tile is selected no longer: the next tap opens its panel again.
    void Close(UiViewBehaviour& view);
    /// Each call that shows something else in the meantime cancels one with a delay. One more with a delay does not put
    /// it off.
    void ShowUpgradeView(float delay);
    void StopDelayedView();
    /// The panel that fits the selected cell.
    void ShowContextForSelectedLandView();
    /// For a look at any view, or at a template that is none. Answers false before the game runs, and for a name that
    /// nothing has.
    bool ShowByName(std::string_view name);
    /// Start it on the controller.
    engine::Routine ShowAllOnce();

    void ShowAddToTradeRouteView() { ShowView(AddToTradeRouteView); }
    void ShowNeutralVillageQuestView() { ShowView(NeutralVillageQuestView); }
    void ShowGovernorUserTimeOffsetView() { ShowView(GovernorUserTimeOffsetView); }
    void ShowEmptyLandView() { ShowView(EmptyLandView); }
    void ShowDestroyBuildingView() { ShowView(DestroyBuildingView); }
    void ShowResourceLinkView() { ShowView(ResourceLinkView); }
    void ShowDmView() { ShowView(DmView); }
    void ShowTechTreeView() { ShowView(TechTreeView); }
    void ShowDailyRewardView() { ShowView(DailyRewardView); }
    void ShowVillageTileSwapView() { ShowView(VillageTileSwapView); }
    void ShowAskForNotificationsPermissionView() { ShowView(AskForNotificationPermissionView); }
    void ShowSettingsView() { ShowView(SettingsView); }
    void ShowSaveSlotListView() { ShowView(SaveSlotListView); }
    void ShowGameUpdatedView() { ShowView(GameUpdatedView); }
    void ShowGuideQuestOverviewUiView() { ShowView(GuideQuestOverviewUiView); }
    void ShowAdBoostView() { ShowView(AdBoostView); }
    void ShowGovernorInventoryView() { ShowView(GovernorInventoryView); }
    /// To browse, whatever a governor was being chosen for.
    void ShowGovernorInventoryViewNormalMode();
    /// Only over the inventory.
    void ShowGovernorSubselectorViewOverGovernorView();
    void ShowGlobalBuildListView() { ShowUnlessCurrent(GlobalBuildListView); }
    /// The panel of the player's free land, or the build list when he has none.
    void ShowPlaceToBuild();
    /// The claim panel of the nearest tile; it tells what is missing.
    void ShowLandToClaim();
    void ShowFAQ();

    void ShowReallyClaimLandView(GameEntity& cell);
    void ShowClaimLandEffectPopupView(GameEntity& cell);
    void ShowReallyReplaceExistingBuildingView(GameEntity& cell, BuildingType newBuilding);
    void ShowGameResettedView(const ResetGameEvent& event);
    void ShowFastForwardResultView();
    void ShowCrashUiView(const std::string& message);

    // Nothing happens before the tutorial is complete.
    void ShowResetGameView();
    void ShowShop();
    void ShowStash();
    void ShowResourceProductionListFood() { ShowResourceProductionList(ResourceType::Food); }
    void ShowResourceProductionListMaterial() { ShowResourceProductionList(ResourceType::Wood); }
    void ShowResourceProductionListScience() { ShowResourceProductionList(ResourceType::Science); }

    void HideUpgradeViewIfActive() { HideIfCurrent(UpgradeView); }
    void HideNeutralVillageQuestViewIfActive() { HideIfCurrent(NeutralVillageQuestView); }
    void HideEmptyLandViewIfActive() { HideIfCurrent(EmptyLandView); }
    void HideGlobalBuildMenuIfActive() { HideIfCurrent(GlobalBuildListView); }

    void OnCreated() override;
    void OnStarted() override;
    void OnFrame() override;

private:
    std::vector<Screen*> Screens() const;
    /// Makes the views that the scene does not bring, once more if need be.
    void MakeViews();
    /// Those that are there wait for their turn.
    void PrepareViews();
    /// Somebody edits the templates beside the running game.
    void FollowTemplates();
    void ShowUnlessCurrent(UiViewBehaviour* view);
    void HideIfCurrent(UiViewBehaviour* view);
    void ShowResourceProductionList(ResourceType category);
    void ShowStashPage(StashPage page);
    /// Whether all goes on afterwards as it was: a tile may stay selected whose panel the tutorial is about to open.
    bool Interrupts(const UiViewBehaviour* view) const;
    /// Whether a view comes back when the one over it has closed.
    bool ComesBack(const UiViewBehaviour* last, const UiViewBehaviour* hidden) const;
    bool IsPanelOfTile(const UiViewBehaviour* view) const;
    engine::Routine DelayedShow(engine::Handle<UiViewBehaviour> view, float delay);

    engine::Ref<engine::SceneObject> views_{this, "views", engine::kOptional};
    std::vector<engine::Handle<UiViewBehaviour>> all_;
    std::vector<Screen*> made_;                   // by this class, from templates
    engine::Handle<engine::SceneObject> sample_;  // of a template that is no view
    std::string sampleName_;
    engine::Handle<UiViewBehaviour> currentView_, lastView_;
    engine::RoutineId delayedShow_;
    bool isPrewarming_ = false;
};

extern template class SceneSingleton<UiController, engine::View>;

}  // namespace game
