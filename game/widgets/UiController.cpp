#include "game/widgets/UiController.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/input/Input.h"
#include "engine/time/Routines.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Template.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/GridExt.h"
#include "game/lib/Notices.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/widgets/UiScreenActiveConditionSystem.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {
namespace {

bool IsOneOf(const UiViewBehaviour* view, std::initializer_list<const UiViewBehaviour*> others) {
    return view && std::ranges::find(others, view) != others.end();
}

/// Seen from what is selected, or from the castle. Its panel opens by itself.
bool SelectNearest(Contexts& contexts, const std::vector<HexCoord>& places) {
    if (places.empty()) return false;
    const GameEntity* from = GridEntityExt::GetSelectedCellEntity(contexts);
    if (!from) from = GridEntityExt::GetCastleCell(*contexts.game);
    const HexCoord middle = from ? GridEntityExt::GetCellPosition(*from) : places[0];
    contexts.input->ReplaceSelectedGridCell(*std::ranges::min_element(
        places, {}, [middle](HexCoord place) { return GridExt::DistanceToPoint(middle, place); }));
    return true;
}

/// On the way out of what stands over the views: the back key presses it before it closes one of them. On what is no
/// button it only keeps the key from them.
class TakesBackKey final : public engine::View {};
const engine::Registered<TakesBackKey> kTakesBackKey{"TakesBackKey"};

/// Whether one waits for its OK over everything else.
bool IsMessageOpen() {
    const auto* tutorial = engine::Scenes::FindFirst<TutorialHighlight>();
    return Notices::IsAnnouncing() || (tutorial && tutorial->IsBeingRead());
}

bool IsTutorialComplete() { return CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance()); }

}  // namespace

UiController::UiController() = default;
UiController::~UiController() = default;

void UiController::OnCreated() {
    SceneSingleton::OnCreated();
    // The main controller comes first: a press of the back key that closes a view does not leave the game too.
    engine::Scenes::SetFrameOrder<UiController>(1);
    MakeViews();
    Listen(engine::Template::Changed(), [this] { FollowTemplates(); });
}

void UiController::MakeViews() {
    if (!views_) return;
    const std::vector<std::string> templates = engine::Template::Names();
    for (Screen* screen : Screens()) {
        if (*screen) continue;
        if (!std::ranges::binary_search(templates, screen->Name())) {
            engine::Log::Error("UiController.h lists " + std::string(screen->Name()) +
                               ", but no template is called so");
            continue;
        }
        screen->Take(*engine::Template::Instantiate(screen->Name(), views_));
        made_.push_back(screen);
    }
}

std::vector<UiController::Screen*> UiController::Screens() const {
    std::vector<Screen*> screens;
    for (engine::Field* field : Fields())
        if (auto* screen = dynamic_cast<Screen*>(field)) screens.push_back(screen);
    return screens;
}

void UiController::PrepareViews() {
    all_.clear();
    for (const Screen* screen : Screens())
        if (*screen) all_.emplace_back(screen->Get());
    for (const auto& view : all_) {
        view->ListenToClose();
        if (view != currentView_) view->Object().SetActive(false);
        view->OnGameInitializing();
    }
}

void UiController::FollowTemplates() {
    const std::string shown = currentView_ ? currentView_->Object().Name() : sample_ ? sampleName_ : "";
    if (currentView_) HideView(CurrentView(), nullptr, false);
    for (const Screen* screen : std::exchange(made_, {}))
        if (*screen) (*screen)->Object().DestroyNow();
    MakeViews();
    PrepareViews();
    if (!shown.empty()) ShowByName(shown);
}

void UiController::OnStarted() {
    PrepareViews();
    auto* loaded = Contexts::sharedInstance().gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent);
    Listen(loaded->OnEntityAdded, [this](auto&&...) { HideCurrent(); });
}

void UiController::OnFrame() {
    if (!engine::Input::WasPressed(engine::Key::Back)) return;
    if (const auto* first = engine::Scenes::FindFirst<TakesBackKey>()) {
        if (engine::EventSystem::Main().CanBeTouched(first->Object())) engine::EventSystem::Submit(first->Object());
        return;
    }
    if (currentView_ && !IsMessageOpen() && currentView_->OnBackButtonPressed()) Close(*currentView_);
}

void UiController::Close(UiViewBehaviour& view) {
    view.Hide();
    InputContext& input = *Contexts::sharedInstance().input;
    if (!currentView_ && !Interrupts(&view) && input.hasSelectedGridCell()) input.RemoveSelectedGridCell();
}

bool UiController::NoEscapeKeyHandlers() const {
    if (IsMessageOpen() || engine::Scenes::FindFirst<TakesBackKey>()) return false;
    const auto* welcome = dynamic_cast<const ShowsFastForwardResult*>(CurrentView());
    return !currentView_ || (welcome && !welcome->IsAsking());
}

// One view at a time

void UiController::ShowView(UiViewBehaviour* view, bool fromDelayed) {
    if (!fromDelayed) StopDelayedView();
    if (!view) return;
    // These two are never what one returns to.
    if (!IsOneOf(CurrentView(), {FastForwardResultView, SettingsView})) lastView_ = currentView_;
    if (currentView_) HideView(CurrentView(), view, false);

    view->OnPreShow();
    view->InternalPerformShow();
    view->OnPostShow();
    currentView_ = view;

    CacheContext& cache = *Contexts::sharedInstance().cache;
    auto* conditions = cache.hasSystemsRefs() ? cache.systemsRefs().UiScreenActiveConditionSystem : nullptr;
    if (conditions) conditions->CheckConditions();
}

void UiController::HideView(UiViewBehaviour* view, UiViewBehaviour* nextView, bool reactivePreviousView) {
    if (!currentView_) return;
    if (currentView_ != view) return engine::Log::Error("Tried to hide inactive view");

    // A view that fails to close must not keep the next one away, least of all the crash view.
    engine::Guarded("closing " + view->Object().Name(), [&] {
        view->OnPreHide();
        view->InternalPerformHide(nextView);
        view->OnPostHide();
    });
    currentView_ = nullptr;
    if (reactivePreviousView && ComesBack(lastView_.Get(), view)) ShowView(lastView_.Get());
}

bool UiController::Interrupts(const UiViewBehaviour* view) const {
    return IsOneOf(view, {SettingsView, SaveSlotListView, GameUpdatedView, FastForwardResultView});
}

bool UiController::ComesBack(const UiViewBehaviour* last, const UiViewBehaviour* hidden) const {
    if (!last) return false;
    if (Interrupts(hidden)) return !IsOneOf(last, {SettingsView, FastForwardResultView});
    if (hidden == AdBoostView) return !IsOneOf(last, {AdBoostView, SettingsView, FastForwardResultView});
    if (hidden == GuideQuestOverviewUiView) {
        return !IsOneOf(last, {GuideQuestOverviewUiView, SettingsView, FastForwardResultView, AdBoostView});
    }
    if (hidden == GovernorSubSelectorView) return last == GovernorInventoryView;

    // From these one returns to the panel of a cell, as long as the cell is selected.
    return IsOneOf(hidden,
                   {ResetGameUiView, TechTreeView, ShopAndStashView, GlobalBuildListView, ClaimLandEffectPopupView,
                    ResourceProductionListView, GovernorInventoryView, GovernorUserTimeOffsetView}) &&
           IsPanelOfTile(last) && GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
}

bool UiController::IsPanelOfTile(const UiViewBehaviour* view) const {
    return IsOneOf(view, {EmptyLandView, UpgradeView, ReallyClaimLandView, NeutralVillageQuestView, VillageTileSwapView,
                          AddToTradeRouteView});
}

void UiController::HideCurrent() {
    if (currentView_) HideView(CurrentView(), nullptr, true);
}

bool UiController::ShowByName(std::string_view name) {
    if (Contexts::sharedInstance().appState->isLoading()) return false;
    if (sample_) sample_->Destroy();
    for (const Screen* screen : Screens()) {
        if (!*screen || screen->Name() != name) continue;
        ShowView(screen->Get());
        return true;
    }
    if (!views_ || !std::ranges::binary_search(engine::Template::Names(), name)) return false;
    HideCurrent();
    sample_ = engine::Template::Instantiate(name, views_);
    sample_->SetActive(true);
    sampleName_ = name;
    return true;
}

void UiController::ShowUnlessCurrent(UiViewBehaviour* view) {
    StopDelayedView();
    if (view != CurrentView()) ShowView(view);
}

void UiController::HideIfCurrent(UiViewBehaviour* view) {
    if (view && view == CurrentView()) HideCurrent();
}

engine::Routine UiController::ShowAllOnce() {
    isPrewarming_ = true;
    for (const auto& view : all_) {
        ShowView(view.Get());
        co_await engine::Frames(2);
    }
    isPrewarming_ = false;
    HideCurrent();
}

// After a delay

void UiController::StopDelayedView() {
    if (delayedShow_) StopRoutine(std::exchange(delayedShow_, {}));
}

void UiController::ShowUpgradeView(float delay) {
    if (delay > 0 && engine::Routines::IsRunning(delayedShow_)) return;
    StopDelayedView();
    if (CurrentView() == UpgradeView) return;
    if (delay == 0) return ShowView(UpgradeView);
    delayedShow_ = StartRoutine(DelayedShow(UpgradeView.Get(), delay));
}

engine::Routine UiController::DelayedShow(engine::Handle<UiViewBehaviour> view, float delay) {
    const engine::Handle<UiViewBehaviour> before = currentView_;
    co_await engine::Seconds(delay);
    if (currentView_ != before || currentView_ == view) co_return;
    co_await engine::NextFrame();
    ShowView(view.Get(), true);
}

// Views that are told something before

void UiController::ShowContextForSelectedLandView() {
    const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
    if (!cell) return;
    if (GridEntityExt::GetBuildingType(cell) == BuildingType::Settlement) return ShowEmptyLandView();
    if (GameRules::IsNeutralVillageCenter(cell)) return ShowNeutralVillageQuestView();
    ShowUpgradeView(0);
}

void UiController::ShowPlaceToBuild() {
    Contexts& contexts = Contexts::sharedInstance();
    std::vector<HexCoord> free;
    for (const GameEntity* cell : GameContextExt::GetTotalLandGroup(*contexts.game)->GetEntities()) {
        if (GridEntityExt::GetBuildingType(cell) == BuildingType::Settlement && !cell->hasConstruction())
            free.push_back(GridEntityExt::GetCellPosition(*cell));
    }
    if (!SelectNearest(contexts, free)) return ShowGlobalBuildListView();
    ShowEmptyLandView();
}

void UiController::ShowLandToClaim() {
    if (!IsTutorialComplete()) return;  // it tells itself which tile comes next
    using State = IsBuildCommandExecutable_State;
    Contexts& contexts = Contexts::sharedInstance();
    std::vector<HexCoord> open, locked;
    for (const GameEntity* cell : contexts.game->GetEntitiesWithLockState(LockStates::Unlockable)) {
        if (GridEntityExt::IsBandit(*cell) || cell->hasConstruction()) continue;
        const State state = GameRules::IsBuildingAllowed(contexts, *cell, BuildingType::Settlement);
        (HasAll(state, State::Executable) ? open : locked).push_back(GridEntityExt::GetCellPosition(*cell));
    }
    SelectNearest(contexts, open.empty() ? locked : open);
}

void UiController::ShowGovernorInventoryViewNormalMode() {
    GovernorViewContextExt::ClearMode();
    ShowGovernorInventoryView();
}

void UiController::ShowGovernorSubselectorViewOverGovernorView() {
    StopDelayedView();
    if (currentView_ && CurrentView() == GovernorInventoryView) ShowView(GovernorSubSelectorView);
}

void UiController::ShowFAQ() {
    ShowSettingsView();
    if (auto* view = dynamic_cast<HasFAQ*>(SettingsView.Get())) view->ShowFAQ();
}

void UiController::ShowReallyClaimLandView(GameEntity& cell) {
    if (auto* view = dynamic_cast<ShowsCell*>(ReallyClaimLandView.Get())) view->SetData(cell);
    ShowUnlessCurrent(ReallyClaimLandView);
}

void UiController::ShowClaimLandEffectPopupView(GameEntity& cell) {
    if (auto* view = dynamic_cast<QueuesCells*>(ClaimLandEffectPopupView.Get())) view->Add(cell);
    ShowUnlessCurrent(ClaimLandEffectPopupView);
}

void UiController::ShowReallyReplaceExistingBuildingView(GameEntity& cell, BuildingType newBuilding) {
    auto* view = dynamic_cast<ShowsReplacement*>(ReallyReplaceExistingBuildingView.Get());
    if (view) view->SetData(cell, newBuilding);
    ShowView(ReallyReplaceExistingBuildingView);
}

void UiController::ShowGameResettedView(const ResetGameEvent& event) {
    if (auto* view = dynamic_cast<ShowsReset*>(GameResettedView.Get())) view->SetDataBeforeShow(event);
    ShowView(GameResettedView);
}

void UiController::ShowFastForwardResultView() {
    if (auto* view = dynamic_cast<ShowsFastForwardResult*>(FastForwardResultView.Get())) view->SetData();
    ShowView(FastForwardResultView);
}

void UiController::ShowCrashUiView(const std::string& message) {
    if (auto* view = dynamic_cast<ShowsMessage*>(CrashUiView.Get())) view->SetText(message);
    ShowUnlessCurrent(CrashUiView);
}

void UiController::ShowResetGameView() {
    if (IsTutorialComplete()) ShowView(ResetGameUiView);
}

void UiController::ShowShop() { ShowStashPage(StashPage::Shop); }
void UiController::ShowStash() { ShowStashPage(StashPage::Stash); }

void UiController::ShowStashPage(StashPage page) {
    if (!IsTutorialComplete()) return;
    ShowView(ShopAndStashView);
    if (auto* view = dynamic_cast<HasStashPages*>(ShopAndStashView.Get())) view->OpenPage(page);
}

void UiController::ShowResourceProductionList(ResourceType category) {
    if (!IsTutorialComplete()) return;
    ShowView(ResourceProductionListView);
    if (auto* view = dynamic_cast<HasCategories*>(ResourceProductionListView.Get())) view->ActivateCategory(category);
}

const engine::Registered<UiController> kUiController{"UiController"};

template class SceneSingleton<UiController, engine::View>;

}  // namespace game
