// The page of the stash: everything that the player holds, three cards to a row.

#include <algorithm>
#include <ranges>
#include <stdexcept>

#include "engine/audio/Audio.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/screens/stash/FlyingUiResourceController.h"
#include "game/screens/stash/InventoryItemView.h"
#include "game/screens/stash/OpenChestAnimationView.h"
#include "game/widgets/DisableOtherIfOneToggleActive.h"

namespace game {
namespace {

constexpr int kOldChests = 15;

GameMetaStateContext& Meta() { return *Contexts::sharedInstance().gameMetaState; }

int GetChestVersionGroup(const GameMetaStateEntity& item) {
    return GameMetaStateEntityExt::GetItemDataVersion(item) < LATEST_SHOP_ITEM_VERSION ? kOldChests
                                                                                       : LATEST_SHOP_ITEM_VERSION;
}

/// Items of one product and one generation share a card.
struct Stack {
    std::string productId;
    int version = 0;
    int order = 0, count = 0, newest = -1;
    GameEntity* boost = nullptr;  // of the one that runs
};

/// Kinds one after another, and in each the higher tiers first.
int ItemSortOrder(const std::string& productId) {
    const int tier = TxProductIdExt::GetTier(productId);
    const ItemInfo* const info = TransactionTools::FindItemInfo(productId);
    switch (TxProductIdExt::GetIdType(productId)) {
        case ProductIdType::DropTable:
            return 50;
        case ProductIdType::LootChest:
            return 100 - 10 * tier;
        case ProductIdType::PermaUpgrade:
            return 200 - 10 * tier;
        case ProductIdType::TraitRemove:
            return 250 - 10 * tier - TxProductIdExt::GetRerollLuck(productId);
        case ProductIdType::TraitReroll:
        case ProductIdType::TraitUproll:
            return 300 - 10 * tier - TxProductIdExt::GetRerollLuck(productId);
        case ProductIdType::TimedBooster:
            if (const auto* booster = dynamic_cast<const TimedBoosts::TimedBoostInfo*>(info))
                return 400 - 10 * tier + static_cast<int>(booster->Type);
            break;
        case ProductIdType::Coffer:
            if (const auto* coffer = dynamic_cast<const ItemInfoCoffer*>(info))
                return 500 - 10 * tier + static_cast<int>(coffer->Resource);
            break;
        default:
            break;
    }
    throw std::out_of_range("The stash has no place for " + productId);
}

/// What nothing knows comes last.
int ItemSortOrderOrLast(const std::string& productId) {
    try {
        return ItemSortOrder(productId);
    } catch (const std::out_of_range& error) {
        Logger::Error(error.what());
        return std::numeric_limits<int>::max();
    }
}

/// In the order in which they are shown.
std::vector<Stack> Stacks() {
    const auto* items = Meta().GetGroup(
        GameMetaStateMatcher::AllOf(GameMetaStateMatcher::ItemId).NoneOf(GameMetaStateMatcher::GovernorTraits));
    std::vector<Stack> stacks;
    for (const GameMetaStateEntity* item : items->GetEntities()) {
        if (item->isItemConsumed() && !item->hasItemLinkRuntime()) continue;
        const std::string productId = GameMetaStateEntityExt::GetProductId(*item);
        if (TxProductIdExt::GetIdType(productId) == ProductIdType::Misc) continue;

        const int version = GetChestVersionGroup(*item);
        auto stack = std::ranges::find_if(
            stacks, [&](const Stack& known) { return known.version == version && known.productId == productId; });
        if (stack == stacks.end()) {
            stacks.push_back({productId, version, ItemSortOrderOrLast(productId)});
            stack = stacks.end() - 1;
        }
        ++stack->count;
        stack->newest = std::max(stack->newest, item->itemId().Value);
        if (!stack->boost && item->hasItemLinkRuntime()) stack->boost = item->itemLinkRuntime().Link.Get();
    }
    std::ranges::stable_sort(stacks, {}, &Stack::order);
    return stacks;
}

}  // namespace

/// A place of the grid. Its card opens across the row, and its button uses an item.
class StashItemView final : public engine::View {
public:
    void OnCreated() override {
        if (auto* const row = Object().GetInParents<DisableOtherIfOneToggleActive>()) row->Add(*toggle);
        Listen(toggle->Changed(), [this](bool isOn) { itemView->SetOpen(isOn); });
        Listen(itemView->Used, [this] { Use(); });
    }
    /// A coffer that was opened pays also when nobody waits for it.
    void OnDisabled() override { PayCoffer(); }

    void Show(const Stack& stack) {
        itemView->SetItemType(stack.productId, stack.version);
        itemView->SetStackSize(stack.boost ? stack.count - 1 : stack.count);
        itemView->SetRuntimeItemLink(stack.boost);
        toggle->SetInteractable(!itemView->ProductId().empty());
    }
    bool Holds(const std::string& productId, int version) const {
        return itemView->ProductId() == productId && itemView->ProductVersion() == version;
    }
    void SetOpen(bool isOpen) {
        toggle->SetOn(isOpen);
        itemView->SetOpen(isOpen);
    }

    engine::Ref<InventoryItemView> itemView{this};
    engine::Ref<engine::Toggle> toggle{this};

private:
    void Use() {
        if (!ContextsExt::AreTransactionsPossible(Contexts::sharedInstance())) return;
        const std::string productId = itemView->ProductId();
        switch (TxProductIdExt::GetIdType(productId)) {
            case ProductIdType::LootChest:
                return OpenChest(productId);
            case ProductIdType::Coffer:
                return OpenCoffer(productId);
            default:
                if (Activate(productId)) engine::Audio::Play("boost_activated");
        }
    }

    static bool Activate(const std::string& productId) {
        GameMetaStateEntity* const item = TransactionTools::FindConsumableItemForType(Meta(), productId);
        if (item) TransactionTools::ActivateItem(Contexts::sharedInstance(), Meta(), *item);
        return item;
    }

    /// The oldest one of the card's generation.
    void OpenChest(const std::string& productId) {
        GameMetaStateEntity* oldest = nullptr;
        for (GameMetaStateEntity* chest : Meta().GetEntitiesWithTxProductId(productId)) {
            if (!chest->hasItemId() || chest->hasItemLinkRuntime() || chest->isItemConsumed()) continue;
            if (GetChestVersionGroup(*chest) != itemView->ProductVersion()) continue;
            if (!oldest || chest->itemId().Value < oldest->itemId().Value) oldest = chest;
        }
        if (!oldest) return;
        const std::vector<GameMetaStateEntity*> items = TransactionTools::OpenChest(Meta(), oldest->itemId().Value);
        auto* const animation = engine::Scenes::FindFirst<OpenChestAnimationView>();
        if (!items.empty() && animation) animation->ShowChestAnimation(Object().Position(), *oldest, items);
    }

    void OpenCoffer(const std::string& productId) {
        PayCoffer();
        coffer_ = productId;
        itemView->Open().SetAction(T("Button/Open"), false);
        engine::Audio::Play("collect_reward");
        const auto* coffer = dynamic_cast<const ItemInfoCoffer*>(TransactionTools::FindItemInfo(productId));
        auto* const flying = FlyingUiResourceController::Find();
        if (coffer && flying) flying->FlyResources(coffer->Resource, itemView->Transform());
        CallLater(1, [this] { PayCoffer(); });
    }
    /// Once, whatever the card shows by now.
    void PayCoffer() {
        CancelCalls();
        const std::string productId = std::exchange(coffer_, {});
        if (productId.empty()) return;
        TransactionTools::WhenPossible([productId] { Activate(productId); });
    }

    std::string coffer_;  // was opened and has not yet paid
};
const engine::Registered<StashItemView> kStashItemView{"StashItemView"};

/// All stacks in their order, with empty places behind them. At most one card is open.
class StashItemAreaView final : public engine::View {
public:
    void OnEnabled() override {
        using Matcher = GameMetaStateMatcher;
        listening_ =
            Meta()
                .GetGroup(Matcher::AllOf(Matcher::ItemId).NoneOf(Matcher::ItemConsumed, Matcher::ItemLinkRuntime))
                ->Listen(GroupEvent::AddedOrRemoved, [this] { isDirty_ = true; });
        isDirty_ = true;
    }
    void OnDisabled() override { listening_ = {}; }
    void OnFrame() override {
        if (std::exchange(isDirty_, false)) RefreshList();
    }

private:
    struct Row : engine::View {
        engine::RefList<StashItemView> cells{this};
    };

    void RefreshList() {
        constexpr size_t kRowLength = 3, kLeastRows = 8;
        const auto [productId, version] = OpenItem();
        std::vector<Stack> places = Stacks();
        const int newest = places.empty() ? -1 : std::ranges::max(places, {}, &Stack::newest).newest;
        places.resize(std::max(kLeastRows, (places.size() + kRowLength - 1) / kRowLength) * kRowLength);

        size_t place = 0;
        rows_.Show(std::views::iota(size_t{0}, places.size() / kRowLength), [&](Row& row, size_t) {
            for (const auto& cell : row.cells) cell->Show(places[place++]);
        });
        ForEachCell([&](StashItemView& cell) { cell.SetOpen(!productId.empty() && cell.Holds(productId, version)); });

        GameMetaStateContext& meta = Meta();
        if (meta.hasShopState() && meta.shopState().LastItemSeen != newest)
            meta.ReplaceShopState(newest, meta.shopState().LastGovernorSeen);
    }

    template <class Call>
    void ForEachCell(const Call& call) {
        for (size_t i = 0; i < rows_.Count(); ++i)
            for (const auto& cell : rows_.At(i).cells) call(*cell);
    }
    /// Its product and generation; empty when all cards are closed.
    std::pair<std::string, int> OpenItem() {
        std::pair<std::string, int> open;
        ForEachCell([&](const StashItemView& cell) {
            if (cell.toggle->IsOn()) open = {cell.itemView->ProductId(), cell.itemView->ProductVersion()};
        });
        return open;
    }

    engine::Rows<Row> rows_{this, "row"};
    engine::Subscription listening_;
    bool isDirty_ = false;
};
const engine::Registered<StashItemAreaView> kStashItemAreaView{"StashItemAreaView"};

}  // namespace game
