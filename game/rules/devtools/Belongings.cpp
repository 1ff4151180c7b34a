#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/stash/Items.h"
#include "game/rules/stash/Purchases.h"

namespace game {

void Kingdom::GiveBelongings(Contexts& contexts) {
    constexpr int kGems = 1000;
    struct Gift {
        const char* product;
        int count;
    };
    constexpr Gift kGifts[] = {
        {"Lc.Green.1", 3},           {"Lc.Blue.2", 2},       {"Lc.Purple.3", 1},     {"Lc.Govtools.Free.1", 1},
        {"Tb.Prd.All.1", 3},         {"Tb.Trn.All.1", 1},    {"Tb.Prd.Food.2", 2},   {"Tb.Trn.Mat.3", 1},
        {"Cof.Food.1", 4},           {"Cof.Mat.2", 2},       {"Cof.Sci.3", 1},       {"Pu.Prd.Food.1", 2},
        {"Pu.Trn.Sci.2", 1},         {"Pu.Prd.Mat.3", 1},    {"Reroll.v1.1.F.1", 3}, {"Reroll.v1.4.M.2", 2},
        {"Uproll.v1.1.S.AllT.3", 1}, {"Remove.v1.1.F.2", 1}, {"Remove.v1.1.A.3", 1},
    };
    GameMetaStateContext& meta = *contexts.gameMetaState;
    TransactionTools::GiveGemsTest(meta, kGems);
    int seed = 1;
    for (const auto& [product, count] : kGifts) {
        const bool isChest = TxProductIdExt::GetIdType(product) == ProductIdType::LootChest;
        for (int i = 0; i < count; ++i) {
            if (isChest) {
                TransactionTools::CreateChest(meta, product, seed++);
            } else {
                TransactionTools::CreateItem(meta, product);
            }
        }
    }
    TransactionTools::ActivateItem(contexts, meta, *TransactionTools::FindConsumableItemForType(meta, "Tb.Prd.All.1"));
}

}  // namespace game
