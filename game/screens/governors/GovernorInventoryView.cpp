#include "game/screens/governors/GovernorInventoryView.h"

#include <algorithm>

#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/widgets/UiController.h"

namespace game {

void GovernorInventoryView::OnCreated() {
    Listen(areaView_->OnExpansionChanged, [this] { ShowHeader(); });
    Listen(areaView_->OnFilteredGovernorListChanged, [this] { ShowHeader(); });
    if (filterButton_) Listen(filterButton_->Changed(), [this](bool isOn) { filters_->SetActive(isOn); });
}

// Coming and going

void GovernorInventoryView::OnPreShow() {
    UiViewBehaviour::OnPreShow();
    viewMode_ = GovernorViewContextExt::GetMode();
    if (traitAddMergePreview_) traitAddMergePreview_->Object().SetActive(viewMode_ == ViewMode::TraitAddMerge);
    if (traitUpgradeMergePreview_) {
        traitUpgradeMergePreview_->Object().SetActive(viewMode_ == ViewMode::TraitUpgradeMerge);
    }
}

void GovernorInventoryView::InternalPerformShow() {
    group_->SetAlpha(1);
    group_->SetBlocksTouches(true);
    if (!waitingForSubviewToReturn_) UiViewBehaviour::InternalPerformShow();
}

void GovernorInventoryView::OnPostShow() {
    if (std::exchange(waitingForSubviewToReturn_, false)) return areaView_->ReturnTo(viewMode_);
    areaView_->UpdateMode(viewMode_);
    if (!areaView_->HasExpandedItem()) areaView_->ScrollToTop();
    ShowHeader();
}

void GovernorInventoryView::InternalPerformHide(UiViewBehaviour* nextView) {
    const UiController* const ui = UiController::Instance();
    waitingForSubviewToReturn_ = !IsSubSelector() && nextView && ui && nextView == ui->GovernorSubSelectorView;
    if (!waitingForSubviewToReturn_) return UiViewBehaviour::InternalPerformHide(nextView);
    group_->SetAlpha(0);
    group_->SetBlocksTouches(false);
}

void GovernorInventoryView::OnPostHide() {
    if (viewMode_ == ViewMode::NeutralVillagePreview) areaView_->ClearEphemerals();
    if (viewMode_ == ViewMode::NeutralVillagePreview || IsSubSelector()) GovernorViewContextExt::ClearMode();
    UiViewBehaviour::OnPostHide();
}

bool GovernorInventoryView::OnBackButtonPressed() {
    return !CloseExpandedSelection() && UiViewBehaviour::OnBackButtonPressed();
}

void GovernorInventoryView::Hide() {
    if (!CloseExpandedSelection()) UiViewBehaviour::Hide();
}

void GovernorInventoryView::ForceHide() {
    CloseExpandedSelection();
    Hide();
}

// Looks

void GovernorInventoryView::Fit() {
    const engine::Vector2 size = Transform().Size();
    constexpr float kRoomBeside = 1.45f;  // width to height
    const bool isWide = size.x > kRoomBeside * size.y;
    SceneObject* const place = isWide ? besideTools_ : above_;
    if (tools_->Parent() != place) tools_->SetParent(place, SceneObject::Keep::LocalPlacement);
    details_->Fit(isWide);
    const bool isBeside = isWide && (filters_->IsActiveSelf() || IsSubSelector()) && !areaView_->HasExpandedItem();
    beside_->SetActive(isBeside);
    constexpr float kSides = 24, kCards = 840, kDetails = 1280;
    const float most = isWide && areaView_->HasExpandedItem() ? kDetails : kCards;
    engine::Edges padding = content_->Padding();
    padding.left = padding.right = std::max(kSides, (content_->Transform().Width() - most) / 2);
    content_->SetPadding(padding);
}

void GovernorInventoryView::ShowHeader() {
    const GameMetaStateEntity* const opened = areaView_->GetPreviousSelection();
    const bool isOpen = opened;
    header_->SetVariant(isOpen ? "open" : "");
    foot_->SetActive(!isOpen);
    if (filterButton_) filterButton_->Object().SetActive(!isOpen);
    std::string title = T(!IsSubSelector()                           ? "Governor/Governors"
                          : viewMode_ == ViewMode::TraitUpgradeMerge ? "Governor/ImproveTrait"
                                                                     : "Governor/AddTrait");
    const Governors& all = areaView_->OrderedAndFilteredGovernors();
    const auto place = std::ranges::find(all, opened);  // one on offer is not in the list
    if (isOpen && place != all.end()) {
        title += " <size=-10><color=quiet>" + T("Governor/PlaceInList", place - all.begin() + 1, all.size());
    }
    title_->SetText(title);
}

const engine::Registered<GovernorInventoryView, UiViewBehaviour> kGovernorInventoryView{"GovernorInventoryView"};

/// Says that a governor is safe now. It has begun to fade before it can be in the way.
class GovernorLockedMessage final : public engine::View {
public:
    void OnEnabled() override;
    void OnDisabled() override { locked_.End(); }

private:
    engine::Ref<engine::CanvasGroup> group_{this};
    engine::Subscription locked_;
};

void GovernorLockedMessage::OnEnabled() {
    group_->SetAlpha(0);
    using Match = GameMetaStateMatcher;
    Contexts& contexts = Contexts::sharedInstance();
    auto* locked = contexts.gameMetaState->GetGroup(Match::AllOf(Match::GovernorTraits, Match::LockMark));
    locked_ = locked->Listen(GroupEvent::Added, [this, &contexts](GameMetaStateEntity&, int index, void*) {
        if (index != GameMetaStateComponentsLookup::LockMark || contexts.appState->isLoading() ||
            contexts.appState->isGameIsSettingUp()) {
            return;
        }
        engine::Tween::Kill(group_.Get());
        group_->SetAlpha(1);
        engine::Tween::Fade(group_.Get(), 0, 1).Ease(engine::Ease::InQuint).Delay(3);
    });
}
const engine::Registered<GovernorLockedMessage> kGovernorLockedMessage{"GovernorLockedMessage"};

}  // namespace game
