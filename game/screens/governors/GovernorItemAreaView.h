#pragma once
#include "engine/ui/ScrollView.h"
#include "game/screens/governors/GovernorFilters.h"
#include "game/screens/governors/GovernorInventoryExpandedInfoView.h"
#include "game/widgets/DisableOtherIfOneToggleActive.h"

namespace game {

/// A place in the grid, with or without a governor. While it is open his details take the place of his card.
class GovernorInventorySlotView final : public engine::View {
public:
    using ViewMode = GovernorItemView::ViewMode;

    void SetData(ViewMode mode, GameMetaStateEntity* governor);
    void SetMode(ViewMode mode);
    void RefreshMergeState() { card_->RefreshMergeState(); }
    GameMetaStateEntity* GovernorEntity() const { return governor_.Get(); }
    engine::Toggle& Toggle() const { return *toggle_; }
    /// None closes it.
    void ShowDetails(GovernorInventoryExpandedInfoView* details);

private:
    engine::Ref<engine::Toggle> toggle_{this, "toggle"};
    engine::Ref<GovernorItemView> card_{this, "card"};
    engine::Ref<engine::SceneObject> emptyView_{this, "empty"};
    EntityRef<GameMetaStateEntity> governor_;
};

/// The governors, three in a row and 24 on a page: those of the highest tier first, and among them the best in the trait
/// that the player looks for. It is the first step of its filters.
class GovernorItemAreaView final : public GovernorFilterStepBase {
public:
    using ViewMode = GovernorItemView::ViewMode;

    /// Chooses among those who can be donors of the merge that is being prepared.
    bool isSubView = false;
    /// After each new list.
    engine::Event<> OnFilteredGovernorListChanged;
    /// A governor was opened or closed.
    engine::Event<> OnExpansionChanged;

    const Governors& OrderedAndFilteredGovernors() const { return orderedAndFilteredGovernors_; }

    /// Opens the governor whom the situation is about.
    void UpdateMode(ViewMode mode);
    /// The same governors after something else was chosen in between; one that is open stays so.
    void ReturnTo(ViewMode mode);
    void RefreshList();
    void PreselectGovernor(GameMetaStateEntity* governor);
    bool ActivateSlotWithGovernor(const GameMetaStateEntity* governor);
    /// Forgets the governor that a village offers.
    void ClearEphemerals();
    GameMetaStateEntity* GetPreviousSelection() const;
    bool HasExpandedItem() const { return GetPreviousSelection(); }
    bool CloseExpandedItem();
    void RefreshMergeUpgradePreview();
    void ScrollToTop() { list_->SetVerticalPosition(1); }

    Governors FilteredGovernors() override;
    void ClearFilter() override {}

    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override { listening_ = {}; }
    void OnFrame() override;

private:
    static constexpr int kMaxItemsPerPage = 24, kMinRows = 8, kInRow = 3;
    struct GridRow : engine::View {
        engine::RefList<GovernorInventorySlotView> slots{this};
    };

    void PrepareRow(GridRow& row);
    void Sort(Governors& governors) const;
    void ShowPage(const Governors& governors);
    void ShowTotals(size_t total);
    void RememberSeen(const Governors& shown);
    GameMetaStateEntity* OfferedGovernor() const;
    void Toggled(GovernorInventorySlotView& slot, bool isOn);
    void TurnTo(int page);
    engine::Routine ScaleIn();
    engine::Routine ScrollTo(GovernorInventorySlotView& slot);
    engine::Routine ScrollBack();
    GovernorInventorySlotView* SlotOf(const GameMetaStateEntity* governor) const;

    engine::Rows<GridRow> rows_{this, "row"};
    std::vector<GovernorInventorySlotView*> slots_;  // all that there are
    engine::Ref<engine::ScrollView> list_{this, "list"};
    engine::Ref<engine::Button> nextPageButton_{this, "nextPage"}, prevPageButton_{this, "previousPage"};
    engine::Ref<engine::Label> currentPageText_{this, "page"}, filterActiveText_{this, "filterActive"};
    engine::Ref<engine::SceneObject> helpRoot_{this, "list/help", engine::kOptional}, notice_{this, "notice"};
    engine::Ref<GovernorInventoryExpandedInfoView> details_{this, "details"};
    engine::Ref<GovernorFilterView> filterView_{this};

    std::array<engine::Subscription, 5> listening_;
    Governors orderedAndFilteredGovernors_;
    engine::RoutineId scaling_, scrolling_;
    float placeInList_ = 1;  // before a governor was opened
    int currentPage_ = 0, numPages_ = 0;
    ViewMode mode_ = ViewMode::Normal;
    bool dirty_ = false;
};

}  // namespace game
