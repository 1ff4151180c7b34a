#include "game/screens/governors/GovernorItemAreaView.h"

#include <algorithm>
#include <cmath>

#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/governors/PossibleGovernorActions.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {
namespace {

using engine::Tween;
using ViewMode = GovernorItemView::ViewMode;

GameMetaStateContext& Meta() { return *Contexts::sharedInstance().gameMetaState; }

/// Lower ones stand first: a tier counts more than the trait, in whole percent of its range.
int ItemSortOrder(const GameMetaStateEntity& governor, const std::string& trait) {
    const GovernorTraits& traits = governor.governorTraits();
    const float fraction = trait.empty() ? 0 : GetTraitRollPercent(traits, trait);
    const auto tier = static_cast<float>(traits.GetTier());
    return static_cast<int>(tier * -10000 + (std::isfinite(fraction) ? fraction : 0) * -100);
}

}  // namespace

// A place in the grid

void GovernorInventorySlotView::SetData(ViewMode mode, GameMetaStateEntity* governor) {
    if (governor && (!governor->isEnabled() || governor->isItemConsumed())) governor = nullptr;
    governor_ = governor;
    card_->Object().SetActive(governor);
    emptyView_->SetActive(!governor);
    card_->SetData(mode, governor);
    toggle_->SetInteractable(governor);
}

void GovernorInventorySlotView::SetMode(ViewMode mode) { card_->SetData(mode, governor_.Get()); }

void GovernorInventorySlotView::ShowDetails(GovernorInventoryExpandedInfoView* details) {
    card_->Object().SetActive(!details && governor_);
    if (!details) return;
    details->Object().SetParent(&Object(), engine::SceneObject::Keep::LocalPlacement);
    details->Object().SetActive(true);
}

// The grid

void GovernorItemAreaView::OnCreated() {
    rows_.OnMade = [this](GridRow& row) { PrepareRow(row); };
    Listen(nextPageButton_->Clicked(), [this] { TurnTo(currentPage_ + 1); });
    Listen(prevPageButton_->Clicked(), [this] { TurnTo(currentPage_ - 1); });
    Listen(details_->Closed(), [this] { CloseExpandedItem(); });
    Listen(filterView_->LastFilterStep().OnFilterChanged, [this] {
        currentPage_ = 0;
        dirty_ = true;
    });
}

void GovernorItemAreaView::PrepareRow(GridRow& row) {
    auto* others = row.Object().Get<DisableOtherIfOneToggleActive>();
    for (const auto& slot : row.slots) {
        slots_.push_back(slot.Get());
        others->Add(slot->Toggle());
        Listen(slot->Toggle().Changed(), [this, slot](bool isOn) { Toggled(*slot, isOn); });
    }
}

void GovernorItemAreaView::OnEnabled() {
    using Match = GameMetaStateMatcher;
    const auto refresh = [this](auto&&...) { RefreshMergeUpgradePreview(); };
    auto* items = Meta().GetGroup(Match::AllOf(Match::ItemId).NoneOf(Match::ItemConsumed, Match::ItemLinkRuntime));
    listening_[0] = items->Listen(GroupEvent::Added, [this](GameMetaStateEntity& item, int, void*) {
        dirty_ |= item.hasGovernorTraits();
    });
    listening_[1] = items->Listen(GroupEvent::Removed, [this](GameMetaStateEntity& item, int, void*) {
        if (!item.isItemConsumed()) {
            dirty_ = true;
        } else if (std::erase(orderedAndFilteredGovernors_, &item) > 0) {
            // His place stays free: what the player looks at does not move.
            if (GovernorInventorySlotView* slot = SlotOf(&item)) slot->SetData(mode_, &item);
            ShowTotals(GovernorsOfThePlayer().size());
            OnFilteredGovernorListChanged.Raise();
            RefreshMergeUpgradePreview();
        }
    });
    listening_[2] = Meta().GetGroup(Match::AllOf(Match::GovernorTraits, Match::LockMark))
                        ->Listen(GroupEvent::AddedOrRemoved, refresh);
    listening_[3] = Meta().GetGroup(Match::GovernorUpgradePreselect)->Listen(GroupEvent::AddedOrRemoved, refresh);
    listening_[4] = Contexts::sharedInstance()
                        .viewModel->GetGroup(ViewModelMatcher::GovernorViewContext)
                        ->Listen(GroupEvent::AddedOrRemoved, refresh);
    dirty_ = true;
}

void GovernorItemAreaView::OnFrame() {
    if (dirty_) RefreshList();
}

// Who is shown

/// The merge that is being prepared says who can be a donor at all.
Governors GovernorItemAreaView::FilteredGovernors() {
    Governors governors = GovernorsOfThePlayer();
    GameMetaStateEntity* const target = isSubView ? GovernorViewContextExt::GetTargetGovernor() : nullptr;
    if (!target) return governors;
    const std::string trait = GovernorViewContextExt::GetTargetTrait();
    const GovernorTraits& wanted = target->governorTraits();
    const auto classOf = [](const GameMetaStateEntity& one) {
        return TxProductIdExt::GetGovernorClass(one.txProductId().Data);
    };
    const auto fits = [&](const GameMetaStateEntity& governor) {
        const GovernorTraits& traits = governor.governorTraits();
        if (&governor == target || classOf(governor) != classOf(*target)) return false;
        return trait.empty() ? traits.GetTier() == wanted.GetTier()
                             : traits.Degree.ValueOr(trait, -1) == wanted.Degree.ValueOr(trait, -2);
    };
    std::erase_if(governors, [&](const GameMetaStateEntity* governor) { return !fits(*governor); });
    return governors;
}

void GovernorItemAreaView::Sort(Governors& governors) const {
    std::string trait = isSubView ? GovernorViewContextExt::GetTargetTrait() : "";
    const std::vector<std::string> sorting = filterView_->GetTraitsForSorting();
    if (trait.empty() && !sorting.empty()) trait = sorting.front();
    std::vector<std::pair<int, GameMetaStateEntity*>> keys;
    keys.reserve(governors.size());
    for (GameMetaStateEntity* governor : governors) keys.emplace_back(ItemSortOrder(*governor, trait), governor);
    std::ranges::stable_sort(keys, {}, &std::pair<int, GameMetaStateEntity*>::first);
    std::ranges::transform(keys, governors.begin(), &std::pair<int, GameMetaStateEntity*>::second);
}

void GovernorItemAreaView::RefreshList() {
    dirty_ = false;
    const EntityRef<GameMetaStateEntity> opened = GetPreviousSelection();
    const bool hasGovernors = BalanceTools::Data().HasVillages();
    notice_->SetActive(!hasGovernors);
    if (!hasGovernors) return ShowPage({});

    orderedAndFilteredGovernors_ = filterView_->LastFilterStep().FilteredGovernors();
    Sort(orderedAndFilteredGovernors_);
    OnFilteredGovernorListChanged.Raise();
    GovernorMergeUpgradeCacheBuilder::BuildCache(Contexts::sharedInstance());

    const Governors& all = orderedAndFilteredGovernors_;
    const int count = static_cast<int>(all.size());
    numPages_ = (count + kMaxItemsPerPage - 1) / kMaxItemsPerPage;
    currentPage_ = std::clamp(currentPage_, 0, std::max(numPages_ - 1, 0));
    const auto first = all.begin() + std::min(count, currentPage_ * kMaxItemsPerPage);
    const Governors page(first, first + std::min<std::ptrdiff_t>(kMaxItemsPerPage, all.end() - first));
    ShowPage(page);
    ShowTotals(GovernorsOfThePlayer().size());
    if (opened) ActivateSlotWithGovernor(opened.Get());
    RememberSeen(page);
}

void GovernorItemAreaView::ShowPage(const Governors& governors) {
    Governors places = governors;
    if (GameMetaStateEntity* offered = OfferedGovernor()) places.push_back(offered);
    const size_t rows = std::max<size_t>(kMinRows, (places.size() + kInRow - 1) / kInRow);
    places.resize(rows * kInRow);

    CloseExpandedItem();
    size_t row = 0;
    rows_.Show(std::vector<int>(rows), [&](GridRow& view, int) {
        for (size_t i = 0; i < kInRow; ++i) {
            GovernorInventorySlotView& slot = *view.slots[i];
            slot.SetData(mode_, places[row * kInRow + i]);
            Tween::Kill(&slot.Object());
            slot.Object().SetLocalScale({});
        }
        ++row;
    });
    if (scaling_) StopRoutine(scaling_);
    scaling_ = StartRoutine(ScaleIn());
}

engine::Routine GovernorItemAreaView::ScaleIn() {
    co_await engine::Frames(2);
    const float step = 0.6f / static_cast<float>(slots_.size());
    for (size_t i = 0; i < slots_.size(); ++i) {
        Tween::Scale(&slots_[i]->Object(), {1, 1, 1}, 0.2f).Delay(step * static_cast<float>(i));
    }
}

void GovernorItemAreaView::ShowTotals(size_t total) {
    const size_t shown = orderedAndFilteredGovernors_.size();
    if (helpRoot_) helpRoot_->SetActive(total == 0 && !isSubView);
    filterActiveText_->Object().SetActive(shown < total);
    if (shown < total) filterActiveText_->SetText(T("Label/FilterActive", shown, total));
    nextPageButton_->SetInteractable(currentPage_ < numPages_ - 1);
    prevPageButton_->SetInteractable(currentPage_ > 0);
    currentPageText_->SetText(Format("{0} / {1}", currentPage_ + 1, std::max(numPages_, 1)));
}

void GovernorItemAreaView::RememberSeen(const Governors& shown) {
    if (!Meta().hasShopState() || shown.empty()) return;
    int latest = 0;
    for (const GameMetaStateEntity* governor : shown) latest = std::max(latest, governor->itemId().Value);
    Meta().ReplaceShopState(Meta().shopState().LastItemSeen, latest);
}

void GovernorItemAreaView::TurnTo(int page) {
    currentPage_ = std::clamp(page, 0, std::max(numPages_ - 1, 0));
    RefreshList();
    ScrollToTop();
}

// The situation

void GovernorItemAreaView::UpdateMode(ViewMode mode) {
    mode_ = mode;
    RefreshList();
    Contexts& contexts = Contexts::sharedInstance();
    const GameEntity* const place =
        GridEntityExt::GetGridEntitySafe(*contexts.game, GovernorViewContextExt::GetTargetPosition());
    if (mode == ViewMode::AcademySelect && place) {
        PreselectGovernor(GovernorTools::GetGovernorInTraining(contexts, *place));
    } else if (mode == ViewMode::VillageCastleDeploy && place) {
        PreselectGovernor(
            GovernorTools::GetDeployedGovernor(contexts, *place, GovernorViewContextExt::GetTargetSlot()));
    } else if (mode == ViewMode::NeutralVillagePreview) {
        ActivateSlotWithGovernor(OfferedGovernor());
    }
}

void GovernorItemAreaView::ReturnTo(ViewMode mode) {
    if (mode != std::exchange(mode_, mode) && HasExpandedItem()) details_->SetData(mode, GetPreviousSelection());
    for (GovernorInventorySlotView* slot : slots_) slot->SetMode(mode);
    RefreshMergeUpgradePreview();
}

/// By the village for which the screen is open; none in any other situation.
GameMetaStateEntity* GovernorItemAreaView::OfferedGovernor() const {
    if (mode_ != ViewMode::NeutralVillagePreview) return nullptr;
    Contexts& contexts = Contexts::sharedInstance();
    const GameEntity* const center =
        GridEntityExt::GetGridEntitySafe(*contexts.game, GovernorViewContextExt::GetTargetPosition());
    return center ? NeutralVillageQuestTools::GetEphemeralGovernor(contexts, *center) : nullptr;
}

void GovernorItemAreaView::ClearEphemerals() {
    for (GovernorInventorySlotView* slot : slots_) {
        const GameMetaStateEntity* const governor = slot->GovernorEntity();
        if (governor && governor->hasGovernorEphemeral()) slot->SetData(ViewMode::Normal, nullptr);
    }
}

void GovernorItemAreaView::PreselectGovernor(GameMetaStateEntity* governor) {
    if (!governor || ActivateSlotWithGovernor(governor)) return;
    const auto place = [&] { return std::ranges::find(orderedAndFilteredGovernors_, governor); };
    if (place() == orderedAndFilteredGovernors_.end()) {
        filterView_->ClearFilters();
        RefreshList();
    }
    if (place() == orderedAndFilteredGovernors_.end()) return;
    currentPage_ = static_cast<int>(place() - orderedAndFilteredGovernors_.begin()) / kMaxItemsPerPage;
    RefreshList();
    ActivateSlotWithGovernor(governor);
}

// The one that is open

GovernorInventorySlotView* GovernorItemAreaView::SlotOf(const GameMetaStateEntity* governor) const {
    if (!governor) return nullptr;
    const auto found = std::ranges::find(slots_, governor, &GovernorInventorySlotView::GovernorEntity);
    return found == slots_.end() ? nullptr : *found;
}

bool GovernorItemAreaView::ActivateSlotWithGovernor(const GameMetaStateEntity* governor) {
    GovernorInventorySlotView* const slot = SlotOf(governor);
    if (!slot) return false;
    slot->Object().SetLocalScale({1, 1, 1});
    slot->Toggle().SetOn(true);
    return true;
}

GameMetaStateEntity* GovernorItemAreaView::GetPreviousSelection() const {
    const auto opened = std::ranges::find_if(slots_, [](const auto* slot) { return slot->Toggle().IsOn(); });
    return opened == slots_.end() ? nullptr : (*opened)->GovernorEntity();
}

bool GovernorItemAreaView::CloseExpandedItem() {
    for (const GovernorInventorySlotView* slot : slots_) {
        if (!slot->Toggle().IsOn()) continue;
        slot->Toggle().SetOn(false);
        return true;
    }
    return false;
}

void GovernorItemAreaView::Toggled(GovernorInventorySlotView& slot, bool isOn) {
    if (isOn) {
        if (!details_->Object().IsActive()) placeInList_ = list_->VerticalPosition();
        for (GovernorInventorySlotView* other : slots_)
            if (other != &slot) other->Toggle().SetOn(false);
        if (scrolling_) StopRoutine(std::exchange(scrolling_, {}));  // back from the one before
        slot.ShowDetails(details_);
        details_->SetData(mode_, slot.GovernorEntity());
        scrolling_ = StartRoutine(ScrollTo(slot));
    } else {
        details_->Object().SetActive(false);
        slot.ShowDetails(nullptr);
        if (scrolling_) StopRoutine(scrolling_);
        scrolling_ = StartRoutine(ScrollBack());
    }
    OnExpansionChanged.Raise();
}

/// Once its details have found their height.
engine::Routine GovernorItemAreaView::ScrollTo(GovernorInventorySlotView& slot) {
    const engine::Handle<GovernorInventorySlotView> target(&slot);
    co_await engine::Frames(2);
    if (!target) co_return;
    const engine::RectTransform& content = *list_->Content();
    const auto topOf = [](const engine::RectTransform& rect) { return rect.WorldCorners()[1].y; };
    const auto heightOf = [](const engine::RectTransform& rect) {
        return rect.WorldCorners()[1].y - rect.WorldCorners()[0].y;
    };
    const float hidden = heightOf(content) - heightOf(list_->Transform());
    if (hidden <= 0) co_return;
    constexpr float kGap = 12;
    const float pixels = heightOf(content) / content.Height();
    const float above = topOf(content) - topOf(target->Transform()) - kGap * pixels;
    list_->SetVerticalPosition(1 - engine::Clamp01(above / hidden));
}

engine::Routine GovernorItemAreaView::ScrollBack() {
    co_await engine::Frames(2);
    list_->SetVerticalPosition(placeInList_);
}

void GovernorItemAreaView::RefreshMergeUpgradePreview() {
    if (!Object().IsActive()) return;
    GovernorMergeUpgradeCacheBuilder::BuildCache(Contexts::sharedInstance());
    for (GovernorInventorySlotView* slot : slots_) slot->RefreshMergeState();
    if (HasExpandedItem()) details_->RefreshMergeState();
}

const engine::Registered<GovernorInventorySlotView> kGovernorInventorySlotView{"GovernorInventorySlotView"};
const engine::Registered<GovernorItemAreaView> kGovernorItemAreaView{"GovernorItemAreaView",
                                                                     {{"donors", &GovernorItemAreaView::isSubView}}};

}  // namespace game
