#include "game/rules/analytics/TransactionEvents.h"

#include <algorithm>
#include <bit>

#include "game/content/TxProductIdExt.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/AnalyticsServices.h"
#include "game/rules/analytics/AnalyticsParameters.h"

namespace game {
namespace {

using Analytics::LogEvent;
using Analytics::Parameters;
using AnalyticsParameters::CreateStateParams;

bool IsBundle(std::string productId) {
    std::ranges::transform(productId, productId.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    return productId.find("bundle") != std::string::npos;
}

ProductIdType TypeOf(const GameMetaStateEntity& item) {
    return item.hasTxProductId() ? TxProductIdExt::GetIdType(item.txProductId().Data) : ProductIdType::Unknown;
}

void LogPurchase(Contexts& contexts, GameMetaStateEntity& entry) {
    if (entry.tx().Type != Tx_TxType::Gem2Item || entry.gemDelta().Value > 0) return;
    Parameters parameters = CreateStateParams(contexts);
    parameters["virtual_currency_name"] = "Gems";
    parameters["value"] = -entry.gemDelta().Value;
    parameters["item_id"] = entry.txProductId().Data;
    parameters["item_name"] = entry.txProductId().Data;
    LogEvent("spend_virtual_currency", parameters);
}

void LogDailyReward(Contexts& contexts, GameMetaStateEntity& entry) {
    if (entry.tx().Type != Tx_TxType::DailyReward) return;
    Parameters parameters = CreateStateParams(contexts);
    if (entry.hasGemDelta()) {
        parameters["virtual_currency_name"] = "Gems";
        parameters["value"] = entry.gemDelta().Value;
        LogEvent("earn_virtual_currency", parameters);
    }
    // The highest day of the cycle; -1 when there is none.
    parameters["Day"] = std::to_string(static_cast<int>(std::bit_width(entry.txDailyReward().Bitmap)) - 1);
    LogEvent("DailyReward", parameters);
    for (const GameMetaStateEntity* item : GameMetaStateEntityExt::GetCreatedEntities(entry, *contexts.gameMetaState))
        if (TypeOf(*item) == ProductIdType::LootChest) LogEvent("DailyReward_Chest");
}

void LogOpenedChest(Contexts& contexts, GameMetaStateEntity& entry) {
    if (entry.tx().Type != Tx_TxType::ConsumeItem) return;
    const auto consumed = GameMetaStateEntityExt::GetConsumedEntities(entry, *contexts.gameMetaState);
    const GameMetaStateEntity* const chest = consumed.empty() ? nullptr : consumed.front();
    if (!chest || TypeOf(*chest) != ProductIdType::LootChest || IsBundle(chest->txProductId().Data)) return;
    Parameters parameters = CreateStateParams(contexts);
    parameters["Product"] = chest->txProductId().Data;
    LogEvent("Chest_Open", parameters);
    for (const GameMetaStateEntity* item : GameMetaStateEntityExt::GetCreatedEntities(entry, *contexts.gameMetaState)) {
        const ProductIdType type = TypeOf(*item);
        if (type != ProductIdType::PermaUpgrade && type != ProductIdType::LootChest) continue;
        parameters["Product"] = item->txProductId().Data;
        LogEvent("Chest_Drop_Rare", parameters);
    }
}

void LogConsumedItem(Contexts& contexts, GameMetaStateEntity& item) {
    const ProductIdType type = TypeOf(item);
    if (type != ProductIdType::TimedBooster && type != ProductIdType::Coffer) return;
    Parameters parameters = CreateStateParams(contexts);
    parameters["Product"] = item.txProductId().Data;
    parameters["ItemId"] = item.itemId().Value;
    LogEvent("ConsumeItem", parameters);
}

}  // namespace

void TransactionEvents::Listen(Contexts& contexts, std::vector<engine::Subscription>& listening) {
    using M = GameMetaStateMatcher;
    struct Row {
        Matcher<GameMetaStateEntity> matcher;
        void (*log)(Contexts& contexts, GameMetaStateEntity& entity);
    };
    static const Row kRows[] = {
        {M::AllOf(M::Tx, M::GemDelta, M::TxProductId), LogPurchase},
        {M::AllOf(M::Tx, M::TxDailyReward).NoneOf(M::TxCp), LogDailyReward},
        {M::AllOf(M::Tx, M::TxItemsCreated, M::TxItemsConsumed), LogOpenedChest},
        {M::AllOf(M::ItemConsumed, M::TxProductId, M::ItemId), LogConsumedItem},
    };
    for (const Row& row : kRows) {
        listening.push_back(contexts.gameMetaState->GetGroup(row.matcher)
                                ->Listen(GroupEvent::Added, [&contexts, &row](GameMetaStateEntity& entity, int, void*) {
                                    if (Analytics::IsHeard() && !contexts.appState->isGameIsSettingUp())
                                        row.log(contexts, entity);
                                }));
    }
}

}  // namespace game
