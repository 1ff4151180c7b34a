#include "game/rules/stash/Items.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/Logger.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/stash/Boosters.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

const ItemInfo* FindIn(const BalanceData& content, const std::string& productId) {
    const auto* const info = content.ItemDefinitions.Find(productId);
    return info ? info->get() : nullptr;
}

/// In the latest content that has it.
const ItemInfo* FindDropped(const std::string& productId) {
    using namespace ContentVersionManager;
    for (int version = LATEST_CONTENT_VERSION; version >= FIRST_CONTENT_VERSION_WITH_CHECKSUM; --version) {
        if (!HasOwnFile(version)) continue;
        const auto content = GameData::Read(version);
        if (const ItemInfo* const info = content ? FindIn(*content, productId) : nullptr) return info;
    }
    Logger::Error("No content knows the product " + productId);
    return nullptr;
}

/// The place of an upgrade's level among the six.
size_t PlaceOf(ResourceUpgradeType type) {
    const int category = static_cast<int>(type) / 2 - 1;  // the types of all resources come first
    if (category < 0 || category > 2) throw std::out_of_range("No permanent upgrade is for all resources.");
    return static_cast<size_t>(category + static_cast<int>(type) % 2 * 3);
}

}  // namespace

const ItemInfo* TransactionTools::FindItemInfo(const std::string& productId) {
    if (const ItemInfo* const info = FindIn(BalanceTools::Data(), productId)) return info;
    // What was read once stays; but a backend meets names without end.
    constexpr size_t kMostKnown = 1000;
    thread_local std::map<std::string, const ItemInfo*> dropped;
    if (dropped.size() > kMostKnown) dropped.clear();
    const auto [known, isNew] = dropped.try_emplace(productId);
    if (isNew) known->second = FindDropped(productId);
    return known->second;
}

GameMetaStateEntity& TransactionTools::CreateItem(GameMetaStateContext& meta, std::string productId) {
    const int id = GetNextItemId(meta);
    GameMetaStateEntity& item = *meta.CreateEntity();
    item.AddTxProductId(std::move(productId));
    item.AddItemId(id);
    return item;
}

GameMetaStateEntity& TransactionTools::CreateChest(GameMetaStateContext& meta, std::string productId, int seed) {
    const int version = BalanceTools::Data().DataVersion, id = GetNextItemId(meta);
    GameMetaStateEntity& chest = *meta.CreateEntity();
    chest.AddTxSeed(seed);
    chest.AddTxProductId(std::move(productId));
    if (version >= ContentVersionManager::FIRST_CONTENT_VERSION_WITH_TAGGED_CHESTS) chest.AddTxBVer(version);
    chest.AddItemId(id);
    return chest;
}

GameMetaStateEntity* TransactionTools::FindConsumableItemForType(GameMetaStateContext& meta,
                                                                 const std::string& productId) {
    GameMetaStateEntity* oldest = nullptr;
    for (GameMetaStateEntity* item : meta.GetEntitiesWithTxProductId(productId)) {
        const bool isFree = item->hasItemId() && !item->hasItemLinkRuntime() && !item->isItemConsumed();
        if (isFree && (!oldest || item->itemId().Value < oldest->itemId().Value)) oldest = item;
    }
    return oldest;
}

ResourceList TransactionTools::DetermineCofferPayoutBase(Contexts& contexts) {
    ResourceCollectorsContext& carts = *contexts.resourceCollectors;
    if (!carts.hasTotalTransportByType()) return {};
    ResourceList base = carts.totalTransportByType().NetProduction.Copy();
    if (!carts.hasResourceTransportEconomyResult()) return base;
    // What these take in is at the player's disposal too.
    for (const EconomyNetworkNode& node : carts.resourceTransportEconomyResult().Data->WithoutBacklog.Buildings) {
        using enum BuildingType;
        const BuildingType type = node.BuildingType;
        if (type != University && type != Academy && type != VillageCenter) continue;
        for (const HandledResource& resource : node.Resources) base.AddResource(resource.Type, resource.Surplus);
    }
    return base;
}

ResourceList TransactionTools::GetCofferPayout(Contexts& contexts, const std::string& productId) {
    const auto* const coffer = dynamic_cast<const ItemInfoCoffer*>(FindItemInfo(productId));
    ResourceList payout;
    if (!coffer) return payout;
    const ResourceList base = DetermineCofferPayoutBase(contexts);
    for (const auto& [type, perSecond] : base) {
        const bool isPaid =
            perSecond > 0 && std::isfinite(perSecond) && ResourceTools::GetCategory(type) == coffer->Resource;
        if (isPaid) payout.SetResource(type, perSecond * 60 * coffer->Factor);
    }
    return payout;
}

namespace {

/// Answers false when the coffer would be empty.
bool PayCoffer(Contexts& contexts, const std::string& productId) {
    const ResourceList payout = TransactionTools::GetCofferPayout(contexts, productId);
    const HexCoord castle = GridEntityExt::GetCastlePos(*contexts.game);
    bool isPaid = false;
    for (const auto& [type, amount] : payout) {
        EconomyUtils::TryStoreInCastle(contexts, amount, type, castle);
        isPaid = true;
    }
    return isPaid;
}

void RecordUse(GameMetaStateContext& meta, GameMetaStateEntity& item) {
    item.isItemConsumed(true);
    TransactionTools::AddEntry(meta, Tx_TxType::ConsumeItem, {}, [&item](GameMetaStateEntity& entry) {
        entry.AddTxItemsConsumed({item.itemId().Value});
    });
}

}  // namespace

void TransactionTools::ActivateItem(Contexts& contexts, GameMetaStateContext& meta, GameMetaStateEntity& item) {
    if (!item.hasItemId() || !item.hasTxProductId() || item.isItemConsumed()) return;
    const std::string product = item.txProductId().Data;
    switch (TxProductIdExt::GetIdType(product)) {
        case ProductIdType::PermaUpgrade:
            break;
        case ProductIdType::TimedBooster:
            if (!RunBooster(contexts, item)) return;
            break;
        case ProductIdType::Coffer:
            if (!PayCoffer(contexts, product)) return;
            break;
        case ProductIdType::LootChest:
            OpenChest(meta, item.itemId().Value);
            return;
        case ProductIdType::TraitReroll:
        case ProductIdType::TraitUproll:
        case ProductIdType::TraitRemove:
            return Logger::Debug("Tried activating reroll/remove through activate item.");
        default:
            throw std::out_of_range("This item cannot be activated: " + product);
    }
    RecordUse(meta, item);
}

std::array<int, 6> TransactionTools::GetCurrentPermaUpgradeLevels(GameMetaStateContext& meta, bool ignoreCheckpoints) {
    std::array<int, 6> levels{};
    int confirmed = -1;
    const GameMetaStateEntity* const checkpoint = ignoreCheckpoints ? nullptr : GetLatestCheckpoint(meta);
    if (checkpoint && checkpoint->txCp().PuL.size() == levels.size()) {
        std::ranges::copy(checkpoint->txCp().PuL, levels.begin());
        confirmed = checkpoint->txCp().TxEndId;
    }
    for (const GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::TxItemsConsumed)->GetEntities()) {
        if (!entry->hasTx() || entry->tx().Id <= confirmed) continue;
        for (const int id : entry->txItemsConsumed().Ids) {
            const GameMetaStateEntity* const item = meta.GetEntityWithItemId(id);
            const bool isUpgrade = item && item->isItemConsumed() && item->hasTxProductId() &&
                                   TxProductIdExt::GetIdType(item->txProductId().Data) == ProductIdType::PermaUpgrade;
            if (!isUpgrade) continue;
            const ItemInfo* const info = FindItemInfo(item->txProductId().Data);
            if (const auto* const upgrade = dynamic_cast<const ItemInfoPermaUpgrade*>(info))
                levels[PlaceOf(upgrade->Type)] += upgrade->Amount;
        }
    }
    return levels;
}

}  // namespace game
