// The shop: what can be had for gems. Whatever is bought lies in the stash.

#include "engine/audio/Audio.h"
#include "engine/ui/Registered.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/saves/GameSaveSystem.h"
#include "game/screens/stash/InventoryItemView.h"
#include "game/uplink/Uplink.h"
#include "game/widgets/DisableOtherIfOneToggleActive.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

Contexts& Game() { return Contexts::sharedInstance(); }
GameMetaStateContext& Meta() { return *Game().gameMetaState; }
int Gems() { return Game().viewModel->hasGemTotal() ? Game().viewModel->gemTotal().Value : 0; }

bool IsChest(const std::string& product) { return TxProductIdExt::GetIdType(product) == ProductIdType::LootChest; }
/// Some countries forbid chests whose contents nobody knows before he pays.
bool AreLootBoxesRestricted() { return Uplink::Instance()->Country().IsLootBoxRestriced(); }

/// "<gem> 40"
std::string PriceText(int gems) { return Format("{0} {1}", Res::PremiumToRichText(), gems); }

/// Nothing happens while the last purchase of that chest is unconfirmed.
void Buy(const std::string& product) {
    if (!ContextsExt::AreTransactionsPossible(Game()) || TransactionTools::HasUnconfirmedChest(Meta(), product)) return;
    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(Game());
    if (TransactionTools::BuyItemWithGems(Meta(), product, now) > 0) engine::Audio::Play("collect_reward");
}

/// Something that follows the player's gems while it is shown.
class FollowsGems : public engine::View {
public:
    void OnEnabled() override {
        gems_ = Game().viewModel->GetGroup(ViewModelMatcher::GemTotal)->Listen(GroupEvent::Added, [this] {
            UpdateBuyButton();
        });
        UpdateBuyButton();
    }
    void OnDisabled() override { gems_.End(); }

protected:
    virtual void UpdateBuyButton() = 0;

private:
    engine::Subscription gems_;
};

}  // namespace

/// Something to buy: its card with the price, and in the open card the button.
class ShopItemView final : public FollowsGems {
public:
    std::string product;

    void OnCreated() override {
        if (auto* const row = Object().GetInParents<DisableOtherIfOneToggleActive>()) row->Add(*toggle_);
        Listen(toggle_->Changed(), [this](bool isOn) {
            itemView_->SetOpen(isOn);
            if (isOn) UpdateBuyButton();
        });
        Listen(itemView_->Used, [this] { Buy(product); });
    }
    void OnEnabled() override {
        itemView_->SetItemType(product, LATEST_SHOP_ITEM_VERSION);
        const ItemInfo* const info = Info();
        gemCostText_->SetText(info && info->GemPrice > 0 ? PriceText(info->GemPrice) : T("Label/FREE"));
        FollowsGems::OnEnabled();
    }
    void OnDisabled() override {
        FollowsGems::OnDisabled();
        CancelCalls();
    }

private:
    const ItemInfo* Info() const { return product.empty() ? nullptr : TransactionTools::FindItemInfo(product); }

    void UpdateBuyButton() override {
        const ItemInfo* const info = Info();
        if (!info || !toggle_->IsOn()) return;
        std::string text =
            info->GemPrice > 0 ? T("Button/Buy") + "  " + PriceText(info->GemPrice) : T("Label/GetForFree");
        const engine::TimeSpan rest = TransactionTools::GetCooldownTimerForItem(
            Meta(), product, GovernorTime::GetGovernorGameTimeSeconds(Game()));
        const bool isResting = rest.ticks > 0;
        if (isResting) {
            text += "<br><size=-3>" + TimeSpanExtension::ToNiceTimeStringHms(rest);
            CancelCalls();
            CallLater(1, [this] { UpdateBuyButton(); });
        }
        if (IsContentOld() && IsChest(product)) text += "<br><size=-3><color=orange>" + T("Shop/Warning/OldContent");
        itemView_->Open().SetAction(text, !isResting && Gems() >= info->GemPrice);
    }

    engine::Ref<InventoryItemView> itemView_{this};
    engine::Ref<engine::Toggle> toggle_{this};
    engine::Ref<engine::Label> gemCostText_{this, "price"};
};
const engine::Registered<ShopItemView> kShopItemView{"ShopItemView", {{"product", &ShopItemView::product}}};

/// Whoever owns it gets two free tool chests for one. It never lies in the stash.
class SecondGovToolChestBuyButton final : public FollowsGems {
public:
    void OnCreated() override {
        Listen(buyButton_->Clicked(), [this] { Buy(product_); });
    }

private:
    void UpdateBuyButton() override {
        const ItemInfo* const info = TransactionTools::FindItemInfo(product_);
        Object().SetActive(info != nullptr);
        if (!info) return;
        const bool isBought = TransactionTools::FindConsumableItemForType(Meta(), product_);
        alreadyBoughtMarker_->SetActive(isBought);
        buyButton_->Object().SetActive(!isBought);
        buyButton_->SetInteractable(Gems() >= info->GemPrice);
        const std::string price = Format("({0} {1})", info->GemPrice, Res::PremiumToRichText());
        price_->SetText(price);
        question_->SetText("<size=-6>" + T("Label/AreYouSure") + "</size>\n" + price);
    }

    const std::string product_{TransactionTools::SECOND_GOVCHEST_UNLOCK_PROD_ID};
    engine::Ref<engine::Button> buyButton_{this, "buy"};
    engine::Ref<engine::Label> price_{this, "buy/label"}, question_{this, "buy/confirm/question"};
    engine::Ref<engine::SceneObject> alreadyBoughtMarker_{this, "bought"};
};
const engine::Registered<SecondGovToolChestBuyButton> kSecondChest{"SecondGovToolChestBuyButton"};

/// The page of the shop. Tools for governors wait for the first governor.
class ShopView final : public engine::View {
public:
    void OnEnabled() override {
        const bool isRestricted = AreLootBoxesRestricted();
        chestAreaView_->SetActive(!isRestricted);
        governorItemsView_->SetActive(!IsContentOld());
        gemTools_->SetActive(!isRestricted);
        using Matcher = GameMetaStateMatcher;
        const auto own =
            Matcher::AllOf(Matcher::GovernorTraits).NoneOf(Matcher::GovernorEphemeral, Matcher::ItemConsumed);
        hasNoGovernorsBlocker_->SetActive(Meta().GetGroup(own)->count() == 0);
        boosterHeadline_->SetText(T("Shop/Label/Booster") + " T1");
        if (isRestricted) Game().gameEvents->CreateEntity()->AddAnalyticsEvent("Store", "BE_Chest_Suppressed", {});

        // The answer to a save that is sent confirms the chest.
        if (!isRestricted && TransactionTools::HasUnconfirmedChest(Meta()) && AwsUplink::DeviceIsOnline())
            GameSaveSystem::RequestManualSave(Game());
    }

private:
    engine::Ref<engine::SceneObject> chestAreaView_{this, "chests"}, governorItemsView_{this, "tools"},
        gemTools_{this, "gemTools"};
    engine::Ref<engine::SceneObject> hasNoGovernorsBlocker_{this, "noGovernors"};
    engine::Ref<engine::Label> boosterHeadline_{this, "boosters"};
};
const engine::Registered<ShopView> kShopView{"ShopView"};

/// Nothing is sold before the end of the tutorial: its object appears then.
class ShopButtonController final : public engine::View {
public:
    void OnCreated() override {
        Listen(Meta().GetGroup(GameMetaStateMatcher::QuestCompletedState)->OnEntityAdded,
               [this](auto&&...) { Update(); });
        Update();
    }

private:
    void Update() { Object().SetActive(CreateNewQuestsSystem::IsTutorialComplete(Game())); }
};
const engine::Registered<ShopButtonController> kShopButtonController{"ShopButtonController"};

}  // namespace game
