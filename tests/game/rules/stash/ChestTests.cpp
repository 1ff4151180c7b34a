#include <fstream>
#include <sstream>

#include "game/content/GameData.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Random.h"
#include "game/lib/StringExt.h"
#include "game/lib/StringSerializationApi.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/TransactionTools.h"
#include "tests/game/ContentFolder.h"
#include "tests/game/Rules.h"

namespace game {
namespace {

/// The rows below the headline.
std::vector<std::vector<std::string>> RowsOf(const std::string& table) {
    std::ifstream file("tests/game/rules/stash/openings/" + table);
    std::vector<std::vector<std::string>> rows;
    for (std::string line; std::getline(file, line);) {
        const auto cells = StringExt::Split(line, ",");
        rows.emplace_back(cells.begin(), cells.end());
    }
    if (!rows.empty()) rows.erase(rows.begin());
    return rows;
}

class Chests : public Rules {
protected:
    GameMetaStateContext& meta = *contexts.gameMetaState;

    void AddUpgrade(BalanceData& content, const std::string& id) {
        const auto upgrade = std::make_shared<ItemInfoPermaUpgrade>();
        upgrade->Id = id;
        upgrade->Type = ResourceUpgradeType::FP;
        content.ItemDefinitions[id] = upgrade;
    }
    void AddChest(BalanceData& content, const std::string& id, const std::string& table, int interval = 0,
                  const std::string& guarantee = "") {
        const auto chest = std::make_shared<ItemInfoLChest>();
        chest->Id = id;
        chest->DropTableId = table;
        chest->PermaGuaranteeInterval = interval;
        chest->PermaGuaranteeTable = guarantee;
        content.ItemDefinitions[id] = chest;
    }

    void Fill(BalanceData& content, int version) {
        for (const auto& row : RowsOf("loot.csv")) {
            if (std::stoi(row[0]) > version || std::stoi(row[1]) <= version) continue;
            auto& table = content.LootTableData[row[2]];
            if (row[3].empty()) continue;
            table.push_back({row[3], std::stof(row[4]), std::stoi(row[5])});
            if (row[3].starts_with("Pu.")) AddUpgrade(content, row[3]);
        }
        for (const auto& row : RowsOf("chests.csv")) AddChest(content, row[0], row[1], std::stoi(row[2]), row[3]);
    }
    void WriteOlder(int version) {
        BalanceData content = *data;
        content.DataVersion = version;
        content.ItemDefinitions = {};
        content.LootTableData = {};
        Fill(content, version);
        const std::string text = StringSerializationApi::Serialize(content, true);
        const std::string name = "BalanceData" + std::to_string(version);
        folder.Write(name + ".json", text);
        folder.Write(name + "_c.txt", GameData::ChecksumOf(text));
    }

    GameMetaStateEntity& Chest(const std::string& product, int seed) {
        return TransactionTools::CreateChest(meta, product, seed);
    }
    /// Ids, and the seeds of chests.
    static std::string TextOf(const std::vector<GameMetaStateEntity*>& items) {
        std::string text;
        for (const GameMetaStateEntity* item : items) {
            text += (text.empty() ? "" : " ") + item->txProductId().Data;
            if (item->hasTxSeed()) text += ":" + std::to_string(item->txSeed().Seed);
        }
        return text;
    }

    ContentFolder folder;
};

// The table was made by tools/stash/open_chests.py, which shares nothing with the game.
TEST_F(Chests, OpenAsEver) {
    WriteOlder(17);
    WriteOlder(18);
    Fill(*data, 25);
    Activate();

    std::string log;
    int openings = 0;
    for (const auto& row : RowsOf("openings.csv")) {
        const std::string &counted = row[1], &product = row[2];
        const int version = std::stoi(row[3]), seed = std::stoi(row[4]);
        if (row[0] != log) {
            log = row[0];
            for (GameMetaStateEntity* entity : meta.GetEntities()) meta.DestroyEntity(entity);
            TransactionTools::EnsureInitialCheckpoint(meta);
            for (const std::string_view entry : StringExt::Split(counted, " ")) {
                const size_t slash = entry.find('/'), equals = entry.find('=');
                if (slash == std::string_view::npos) continue;
                TransactionTools::GetLatestCheckpoint(meta)
                    ->txCp()
                    .DropRollHistories[std::string(entry.substr(0, slash))]
                    .RollsSinceDrop[std::string(entry.substr(slash + 1, equals - slash - 1))] =
                    std::stoi(std::string(entry.substr(equals + 1)));
            }
        }
        // Chests out of chests are there already.
        GameMetaStateEntity* chest = nullptr;
        for (GameMetaStateEntity* item : meta.GetEntitiesWithTxProductId(product)) {
            if (item->hasTxSeed() && item->txSeed().Seed == seed && !item->isItemConsumed()) chest = item;
        }
        if (!chest) {
            chest = &Chest(product, seed);
            chest->ReplaceTxBVer(version);
        }
        EXPECT_EQ(chest->txBVer().Data, version);
        EXPECT_EQ(TextOf(TransactionTools::OpenChest(meta, chest->itemId().Value)), row[5])
            << "log " << log << ", " << product << " " << seed;
        EXPECT_EQ(BalanceTools::Data().DataVersion, 25);
        ++openings;
    }
    EXPECT_GE(openings, 20);
}

TEST_F(Chests, AreUsedUpOnceAndOnlyWhenTheyOpen) {
    data->LootTableData["D.Good"] = {{"Cof.Food.1", -1, 2}};
    data->LootTableData["D.Bad"] = {{"Cof.Food.1", -1, 2}, {"Gov.F.Rnd.1", -1, 1}};
    AddChest(*data, "Lc.Good.1", "D.Good");
    AddChest(*data, "Lc.Bad.1", "D.Bad");
    Activate();
    TransactionTools::EnsureInitialCheckpoint(meta);
    GameMetaStateEntity &good = Chest("Lc.Good.1", 1), &bad = Chest("Lc.Bad.1", 1), &lost = Chest("Lc.Good.1", 1);
    lost.ReplaceTxBVer(24);  // whose file is gone
    GameMetaStateEntity &unknown = Chest("Lc.Unknown.1", 1), &coffer = TransactionTools::CreateItem(meta, "Cof.Food.1");

    const int before = meta.count();
    for (const GameMetaStateEntity* item : {&lost, &unknown, &coffer}) {
        EXPECT_TRUE(TransactionTools::OpenChest(meta, item->itemId().Value).empty());
        EXPECT_FALSE(item->isItemConsumed());
    }
    EXPECT_TRUE(TransactionTools::OpenChest(meta, 999).empty());
    EXPECT_THROW(TransactionTools::OpenChest(meta, bad.itemId().Value), std::out_of_range);
    EXPECT_EQ(meta.count(), before) << "what a failed opening had made is gone";

    const auto items = TransactionTools::OpenChest(meta, good.itemId().Value);
    ASSERT_EQ(items.size(), 2u);
    EXPECT_TRUE(good.isItemConsumed());
    const GameMetaStateEntity* const entry = meta.GetEntityWithTx(items[0]->txOrigin().TxId);
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->txItemsConsumed().Ids, std::vector{good.itemId().Value});
    EXPECT_EQ(entry->txItemsCreated().Ids, (std::vector{items[0]->itemId().Value, items[1]->itemId().Value}));
    EXPECT_TRUE(TransactionTools::OpenChest(meta, good.itemId().Value).empty());
}

TEST_F(Chests, TakeTheSeedThatTheBackendNamed) {
    for (const char* id : {"Lc.Green.1", "Lc.Blue.2"}) AddChest(*data, id, "D.None");
    Activate();
    using TransactionTools::ConsumeNextSeed;
    meta.SetSaveGameInfo({int64_t{5} << 32 | 1000}, 1, "", false, false, "", {}, {}, {}, 0, false, {});
    TransactionTools::EnsureInitialCheckpoint(meta);
    EXPECT_EQ(ConsumeNextSeed(meta, 1, "Lc.Green.1"), 1001) << "the second of the products";
    EXPECT_EQ(ConsumeNextSeed(meta, 1, "Lc.Blue.2"), 1000);
    TransactionTools::GetLatestCheckpoint(meta)->txCp().NextProductSeed["Lc.Green.1"] = 77;
    EXPECT_EQ(ConsumeNextSeed(meta, 1, "Lc.Green.1"), 77);

    GameMetaStateEntity& purchase = *meta.CreateEntity();
    purchase.AddTxProductId("Lc.Green.1");
    purchase.AddTx(1, Tx_TxType::Gem2Item);
    EXPECT_THROW(ConsumeNextSeed(meta, 2, "Lc.Green.1"), std::runtime_error);
    EXPECT_EQ(ConsumeNextSeed(meta, 2, "Lc.Blue.2"), 1000) << "each product waits for itself";
}

}  // namespace
}  // namespace game
