#include "game/rules/stash/Chests.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Random.h"
#include "game/lib/Text.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

int ActiveVersion() { return BalanceTools::Data().DataVersion; }

/// The order of a dictionary: letters before their case, and behind digits and dots.
bool ComesBefore(const std::string& a, const std::string& b) {
    const auto letter = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; };
    const auto compare = [&](char x, char y) { return letter(x) < letter(y); };
    if (std::ranges::lexicographical_compare(a, b, compare)) return true;
    return !std::ranges::lexicographical_compare(b, a, compare) && a > b;  // lower case first
}

int PlaceAmongProducts(std::string_view productId) {
    std::vector<std::string> ids;
    for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) ids.push_back(id);
    std::ranges::sort(ids, ComesBefore);
    return static_cast<int>(std::ranges::find(ids, productId) - ids.begin());
}

int32_t WrappingSum(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

}  // namespace

int TransactionTools::ConsumeNextSeed(GameMetaStateContext& meta, int transactionId, std::string_view productId) {
    using namespace ContentVersionManager;
    constexpr int32_t kProductSeeds = 1073741789;
    const GameMetaStateEntity* const checkpoint = GetLatestCheckpoint(meta);
    const int version = ActiveVersion();
    const int* const next = checkpoint && version >= FIRST_CONTENT_VERSION_WITH_TAGGED_CHESTS
                                ? checkpoint->txCp().NextProductSeed.Find(std::string(productId))
                                : nullptr;
    if (!next && version < FIRST_CONTENT_VERSION_WITH_SEEDS_FROM_SAVE_START) {
        return WrappingSum(transactionId, checkpoint ? checkpoint->txCp().Seed : 0);
    }
    if (HasUnconfirmedChest(meta, productId)) throw std::runtime_error("No seed");
    return next ? *next : WrappingSum(GetSaveStartSeed(meta), PlaceAmongProducts(productId)) % kProductSeeds;
}

int TransactionTools::GetChestDataVersion(const GameMetaStateEntity& chest) {
    if (ActiveVersion() < ContentVersionManager::FIRST_CONTENT_VERSION_WITH_TAGGED_CHESTS) return ActiveVersion();
    return GameMetaStateEntityExt::GetItemDataVersion(chest);
}

namespace {

/// What comes out of one chest. Its draws, their order and their precision are the same everywhere and for ever.
class Draw {
public:
    Draw(GameMetaStateContext& meta, MersenneTwister& random) : meta_(meta), random_(random) {}

    void Add(const std::string& id) {
        using enum ProductIdType;
        switch (TxProductIdExt::GetIdType(id)) {
            case DropTable:
                return AddFrom(BalanceTools::Data().LootTableData.at(id));
            case LootChest:
                items_.push_back(&TransactionTools::CreateChest(meta_, id, random_.Next()));
                return;
            case PermaUpgrade:
            case TimedBooster:
            case Coffer:
            case TraitReroll:
            case TraitUproll:
            case TraitRemove:
                items_.push_back(&TransactionTools::CreateItem(meta_, id));
                return;
            default:
                throw std::out_of_range("A chest cannot hold " + id);
        }
    }
    const std::vector<GameMetaStateEntity*>& Items() const { return items_; }
    void TakeBack() {
        for (GameMetaStateEntity* item : items_) meta_.DestroyEntity(item);
        items_.clear();
    }

private:
    void Add(const DropTableEntry& entry) {
        for (int i = 0; i < entry.Quantity; ++i) Add(entry.DropId);
    }

    void AddFrom(const std::vector<DropTableEntry>& table) {
        if (table.empty()) return;
        double total = 0;
        for (const DropTableEntry& entry : table) {
            if (entry.Weight < 0) Add(entry);
            if (entry.Weight > 0) total += double{entry.Weight};
        }
        const float threshold = static_cast<float>(total) * static_cast<float>(random_.NextDouble());
        float sum = 0;
        for (const DropTableEntry& entry : table) {
            if (entry.Weight <= 0) continue;
            sum += entry.Weight;
            if (sum >= threshold) return Add(entry);
        }
    }

    GameMetaStateContext& meta_;
    MersenneTwister& random_;
    std::vector<GameMetaStateEntity*> items_;
};

template <class Fill>
std::vector<GameMetaStateEntity*> DrawItems(GameMetaStateContext& meta, MersenneTwister& random, Fill fill) {
    Draw draw(meta, random);
    try {
        fill(draw);
    } catch (...) {
        draw.TakeBack();
        throw;
    }
    return draw.Items();
}

bool IsPermaUpgrade(const GameMetaStateEntity* item) {
    return TxProductIdExt::GetIdType(item->txProductId().Data) == ProductIdType::PermaUpgrade;
}

/// With the content that is active on this thread.
std::vector<GameMetaStateEntity*> Open(GameMetaStateContext& meta, GameMetaStateEntity& chest) {
    const std::string product = chest.txProductId().Data;
    const auto* const found = BalanceTools::Data().ItemDefinitions.Find(product);
    const auto* const info = found ? dynamic_cast<const ItemInfoLChest*>(found->get()) : nullptr;
    if (!info) {
        Logger::Error("OpenChest: unknown chest type: " + product);
        return {};
    }
    MersenneTwister random(chest.txSeed().Seed);
    const std::vector<GameMetaStateEntity*> items = DrawItems(meta, random, [&](Draw& draw) {
        draw.Add(info->DropTableId);
        const bool isGuaranteed = ActiveVersion() >= ContentVersionManager::LATEST_SHOP_ITEM_VERSION &&
                                  info->PermaGuaranteeInterval > 0 &&
                                  std::ranges::none_of(draw.Items(), IsPermaUpgrade) &&
                                  DropRollHistoryExt::GetTimeTillGuaranteedDrop(meta, *info) < 2;
        if (isGuaranteed) draw.Add(info->PermaGuaranteeTable);
    });

    chest.isItemConsumed(true);
    TransactionTools::AddEntry(meta, Tx_TxType::ConsumeItem, items, [&](GameMetaStateEntity& entry) {
        entry.AddTxItemsConsumed({chest.itemId().Value});
        if (items.empty()) entry.AddTxItemsCreated({});  // it was opened all the same
    });
    return items;
}

}  // namespace

std::vector<GameMetaStateEntity*> TransactionTools::CreateItems(GameMetaStateContext& meta, std::string_view id,
                                                                MersenneTwister& random) {
    return DrawItems(meta, random, [id](Draw& draw) { draw.Add(std::string(id)); });
}

std::vector<GameMetaStateEntity*> TransactionTools::OpenChest(GameMetaStateContext& meta, int chestItemId) {
    const auto refuse = [](const std::string& reason) {
        Logger::Error("OpenChest: " + reason);
        return std::vector<GameMetaStateEntity*>();
    };
    GameMetaStateEntity* const chest = meta.GetEntityWithItemId(chestItemId);
    if (!chest) return refuse("invalid id");
    if (!chest->hasTxSeed() || !chest->hasTxProductId()) return refuse("item is no chest: " + chest->ToString());
    if (chest->isItemConsumed()) return refuse("item is already consumed: " + chest->ToString());

    const int version = GetChestDataVersion(*chest);
    std::shared_ptr<const BalanceData> content = GameData::Read(version);
    if (!content) return refuse(Format("no content of version {0}", version));
    const BalanceTools::Using older(std::move(content));
    return Open(meta, *chest);
}

int TransactionTools::CreateCollectibleChest(GameMetaStateContext& meta, int mapId, int collectibleId) {
    constexpr const char* kProduct = "Lc.Green.1";
    constexpr int64_t kMapFactor = 1009;
    const auto start = static_cast<uint32_t>(GetSaveStartSeed(meta));
    const auto seed = static_cast<int>((collectibleId + mapId * kMapFactor + start) % kSeeds);

    GameMetaStateEntity* const chest = &CreateChest(meta, kProduct, seed);
    AddEntry(meta, Tx_TxType::Map2Collectible, {&chest, 1}, [&](GameMetaStateEntity& entry) {
        entry.AddTxProductId(kProduct);
        entry.AddTxCollectibleId({mapId, collectibleId});
    });
    return chest->itemId().Value;
}

std::vector<std::pair<int, int>> TransactionTools::GetCurrentCollectiblesState(GameMetaStateContext& meta,
                                                                               bool ignoreCheckpoints) {
    std::vector<std::pair<int, int>> found;
    int confirmed = -1;
    if (const GameMetaStateEntity* checkpoint = ignoreCheckpoints ? nullptr : GetLatestCheckpoint(meta)) {
        found = checkpoint->txCp().Collectibles;
        confirmed = checkpoint->txCp().TxEndId;
    }
    for (const GameMetaStateEntity* entity : meta.GetGroup(GameMetaStateMatcher::TxCollectibleId)->GetEntities()) {
        const bool counts = entity->hasTx() && entity->tx().Type == Tx_TxType::Map2Collectible;
        if (counts && entity->tx().Id > confirmed) found.push_back(entity->txCollectibleId().Data);
    }
    return found;
}

}  // namespace game
