/*
 * Writes merges, tool uses, governors gained and clock shifts into the transaction log, and reads
 * the log back to count rerolls since the last top roll. That count starts from the latest
 * checkpoint and replays the entries after it. A merge runs its rule first and is logged only if
 * it succeeds, while the two tool functions only log, so applying the tool is up to the caller.
 * The counts per governor at the end live in his itemsApplied component, apart from the log.
 */
#include "game/rules/governors/GovernorTransactions.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/governors/GovernorOperations.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {
namespace {

using Merge = bool (*)(GameMetaStateEntity& target, GameMetaStateEntity& donor1, GameMetaStateEntity& donor2,
                       const std::string& traitId);

bool RecordMerge(GameMetaStateContext& meta, GameMetaStateEntity* target, GameMetaStateEntity* donor1,
                 GameMetaStateEntity* donor2, const std::string& traitId, Merge merge, Tx_TxType type) {
    // The null checks come first and the merge last, because it changes the target. A refused
    // merge leaves no entry and no used-up donors.
    if (!target || !donor1 || !donor2 || !merge(*target, *donor1, *donor2, traitId)) return false;
    TransactionTools::AddEntry(meta, type, {}, [&](GameMetaStateEntity& entry) {
        entry.AddTxItemsConsumed({donor1->itemId().Value, donor2->itemId().Value});
        entry.AddTxItemsCreated({target->itemId().Value});
        entry.AddAssetId(traitId);
    });
    // Flagged, not destroyed: the entry above names them by item id, and GetLivingGovernors and
    // GetGovernorAt skip them by this flag.
    donor1->isItemConsumed(true);
    donor2->isItemConsumed(true);
    return true;
}

// Rerolls and removals share one entry type, so a reader has to look at the consumed item to tell
// them apart. The governor is listed as created although he existed before, as in a merge.
void RecordTool(GameMetaStateContext& meta, const GameMetaStateEntity& target, const std::string& traitId,
                const GameMetaStateEntity& item, bool isMaxRoll) {
    TransactionTools::AddEntry(meta, Tx_TxType::ConsumeItem, {}, [&](GameMetaStateEntity& entry) {
        entry.AddTxItemsConsumed({item.itemId().Value});
        entry.AddTxItemsCreated({target.itemId().Value});
        entry.AddAssetId(traitId);
        entry.isIsTraitMaxRoll(isMaxRoll);
    });
}

}  // namespace

GameMetaStateEntity* TransactionTools::MakeGovernorPermanent(GameMetaStateContext& meta, GameMetaStateEntity& governor,
                                                             bool byDeveloper) {
    if (!governor.hasGovernorEphemeral()) return nullptr;
    // A copy, since the component is gone before the entry is filled from it.
    const GovernorEphemeral offer = governor.governorEphemeral();
    governor.AddItemId(GetNextItemId(meta));
    governor.RemoveGovernorEphemeral();

    GameMetaStateEntity* const item = &governor;
    const Tx_TxType type = byDeveloper ? Tx_TxType::Dm2Governor : Tx_TxType::Map2Governor;
    AddEntry(meta, type, {&item, 1}, [&](GameMetaStateEntity& entry) {
        entry.AddTxProductId(governor.txProductId().Data);
        entry.AddTxTimestamp(offer.CreationGovernorTime);
        entry.AddTxMapId(offer.MapId);
        entry.AddTxSeed(governor.txSeed().Seed);
        entry.AddLevel(governor.level().Data);
        // Left out when the offer was made under the current data version, so an entry without it
        // means that the two were the same when it was written.
        if (offer.BVer != BalanceTools::Data().DataVersion) entry.AddTxBVer(offer.BVer);
    });
    return &governor;
}

bool TransactionTools::GovernorTraitAddTransaction(GameMetaStateContext& meta, GameMetaStateEntity* target,
                                                   GameMetaStateEntity* donor1, GameMetaStateEntity* donor2,
                                                   const std::string& traitId) {
    return RecordMerge(meta, target, donor1, donor2, traitId, GovernorTools::AddTrait, Tx_TxType::GovernorTraitAdd);
}

bool TransactionTools::GovernorTraitUpgradeTransaction(GameMetaStateContext& meta, GameMetaStateEntity* target,
                                                       GameMetaStateEntity* donor1, GameMetaStateEntity* donor2,
                                                       const std::string& traitId) {
    return RecordMerge(meta, target, donor1, donor2, traitId, GovernorTools::UpgradeTrait,
                       Tx_TxType::GovernorTraitUpgrade);
}

void TransactionTools::CreateRerollTransaction(GameMetaStateContext& meta, const GameMetaStateEntity& target,
                                               const std::string& traitId, const GameMetaStateEntity& item,
                                               bool isMaxRoll) {
    RecordTool(meta, target, traitId, item, isMaxRoll);
}

void TransactionTools::CreateRemoveTransaction(GameMetaStateContext& meta, const GameMetaStateEntity& target,
                                               const std::string& traitId, const GameMetaStateEntity& item) {
    RecordTool(meta, target, traitId, item, false);
}

std::optional<int> TransactionTools::GetNumRollsSinceLastTraitMaxRoll(GameMetaStateContext& meta) {
    // Where the replay starts when a reroll is found but no count is known: the first ordinary one
    // then gives 21, the next 22.
    constexpr int kUnknown = 20;
    const GameMetaStateEntity* const checkpoint = GetLatestCheckpoint(meta);
    std::optional<int> rolls = checkpoint ? checkpoint->txCp().RollsSinceLastTraitMaxRoll : std::nullopt;

    std::vector<GameMetaStateEntity*> later = GetTransactionsAfterLastCheckpoint(meta);
    // Order matters, since a top roll sets the count to 0: ordinary, top, ordinary gives 1, but
    // ordinary, ordinary, top gives 0.
    std::ranges::sort(later, {}, [](const GameMetaStateEntity* entry) { return entry->tx().Id; });
    for (const GameMetaStateEntity* entry : later) {
        if (entry->tx().Type != Tx_TxType::ConsumeItem) continue;
        const auto rerolls =
            GameMetaStateEntityExt::GetConsumedEntitiesFiltered(*entry, meta, [](const GameMetaStateEntity& item) {
                return item.hasTxProductId() &&
                       TxProductIdExt::GetIdType(item.txProductId().Data) == ProductIdType::TraitReroll;
            });
        // From a checkpoint with 5, two ordinary rerolls give 7. An entry adds one however many
        // reroll items it consumed.
        if (!rerolls.empty()) rolls = entry->isIsTraitMaxRoll() ? 0 : rolls.value_or(kUnknown) + 1;
    }
    return rolls;
}

int TransactionTools::GetPriceForGovernorUserTimeShift(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const checkpoint = GetLatestCheckpoint(meta);
    // Free only when a checkpoint exists, it holds no shifted seconds, and no shift is reported
    // now. Without a checkpoint nothing shows that this is the first, and the full price applies.
    const bool isFirst = checkpoint && checkpoint->txCp().GovernorTotalUserTimeOffsetSec == 0 &&
                         GovernorTime::GetActiveGovernorUserOffsetShiftInfo(meta).start == 0;
    return isFirst ? 0 : BalanceTools::GetItemGemPrice("Misc.SetGovernorTime");
}

void TransactionTools::CreateGovernorUserTimeOffsetTx(GameMetaStateContext& meta, int64_t startUtcSeconds,
                                                      int shiftSeconds) {
    const int price = GetPriceForGovernorUserTimeShift(meta);
    // The caller is not told of a refusal. Exactly the price is enough, and a free shift passes
    // with 0 gems and is logged with a delta of 0.
    if (GetGemTotal(meta) < price) return;
    AddEntry(meta, Tx_TxType::GovAdjustUserTimeOffset, {}, [&](GameMetaStateEntity& entry) {
        entry.AddGemDelta(-price);
        entry.AddTxValue(shiftSeconds);
        entry.AddTxTimestamp(startUtcSeconds);
    });
}

// Tools applied

namespace {

// Both the prefixes of product ids and the keys of the counts, so a changed spelling would no
// longer find counts made under the old one.
constexpr std::string_view kReroll = "Reroll", kUproll = "Uproll";

int CountOf(const GameMetaStateEntity& governor, std::string_view key) {
    return governor.hasItemsApplied() ? governor.itemsApplied().Data.ValueOr(std::string(key), 0) : 0;
}

void Count(GameMetaStateEntity& governor, std::string_view key) {
    if (!governor.hasItemsApplied()) governor.AddItemsApplied({});
    ++governor.itemsApplied().Data[std::string(key)];
}

// Built for all classes whatever the governor's own, so that his ungentle removals add up under
// one key.
std::string UngentleRemoval() { return TxProductIdExt::GetProductIdForRemove(GovernorClass::All, false); }

}  // namespace

std::string_view ItemsAppliedExt::MapProductId(std::string_view productId) {
    for (const std::string_view key : {kReroll, kUproll}) {
        // The view returned points at the constant and not into productId, so it may outlive the
        // argument.
        if (productId.starts_with(key)) return key;
    }
    throw std::invalid_argument("Unknown");
}

int ItemsAppliedExt::GetAppliedRerolls(const GameMetaStateEntity& governor, bool upRoll) {
    return CountOf(governor, upRoll ? kUproll : kReroll);
}

void ItemsAppliedExt::IncAppliedRerolls(GameMetaStateEntity& governor, bool upRoll) {
    Count(governor, upRoll ? kUproll : kReroll);
}

int ItemsAppliedExt::GetAppliedUngentleRemoves(const GameMetaStateEntity& governor) {
    return CountOf(governor, UngentleRemoval());
}

void ItemsAppliedExt::GiveHeadache(GameMetaStateEntity& governor) { Count(governor, UngentleRemoval()); }

}  // namespace game
