#include "game/rules/governors/GovernorOperations.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Logger.h"
#include "game/lib/Random.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTransactions.h"

namespace game {
namespace {

/// A governor's next reroll of a kind always gives the same. The backend has the same formula; it stands here alone.
int MixRerollSeed(int itemId, int appliedRerolls, int traitIndex) {
    uint32_t mixed = 0;
    for (const int part : {itemId, appliedRerolls, traitIndex}) {
        mixed = (mixed ^ static_cast<uint32_t>(part)) * 0x9E3779B1;
        mixed ^= mixed >> 15;
    }
    return static_cast<int>(mixed);
}

void Notify(GameMetaStateEntity& governor) { governor.ReplaceGovernorTraits(governor.governorTraits()); }

GovernorClass ClassOf(const GameMetaStateEntity& governor) {
    return TxProductIdExt::GetGovernorClass(governor.txProductId().Data);
}

/// Whether a tool can be used on a governor at all.
bool IsFor(const GameMetaStateEntity* item, const GameMetaStateEntity& target) {
    return item && !item->isItemConsumed() && target.hasGovernorTraits() &&
           GovernorClassExt::IsClassMatch(ClassOf(target), TxProductIdExt::GetGovernorClass(item->txProductId().Data));
}

/// Rolls one after the other until one is the highest. Answers whether one was.
bool RerollAll(GameMetaStateEntity& target, const TxProductIdExt::RerollParms& tool, int rollsSinceMax,
               MersenneTwister& random) {
    std::vector<std::string> ids;
    for (const auto& [id, roll] : target.governorTraits().Roll) ids.push_back(id);
    if (BalanceTools::Data().DataVersion >= ContentVersionManager::FIRST_CONTENT_VERSION_WITH_SORTED_REROLLS)
        std::ranges::sort(ids);
    return std::ranges::any_of(ids, [&](const std::string& id) {
        return GovernorTools::PerformTraitReroll(target, id, tool.Luck, tool.IsUproll, rollsSinceMax++, random);
    });
}

bool CanDonate(const GameMetaStateEntity& donor, const std::string& traitId) {
    return donor.hasGovernorTraits() && donor.governorTraits().Roll.contains(traitId) && !donor.isItemConsumed() &&
           !donor.isLockMark();
}

/// Three governors, and two of them can be given away for that trait.
bool CanMerge(const GameMetaStateEntity& target, const GameMetaStateEntity& donor1, const GameMetaStateEntity& donor2,
              const std::string& traitId) {
    return &donor1 != &donor2 && &target != &donor1 && &target != &donor2 && CanDonate(donor1, traitId) &&
           CanDonate(donor2, traitId) && target.hasGovernorTraits();
}

}  // namespace

bool GovernorTools::ApplyRerollTraitItem(GameMetaStateContext& meta, GameMetaStateEntity& target,
                                         const std::string& traitId, GameMetaStateEntity* item) {
    if (!IsFor(item, target)) return false;
    const auto tool = TxProductIdExt::GetRerollParmsFromProductId(item->txProductId().Data);
    if (!tool.AllTraits && !target.governorTraits().Roll.contains(traitId)) return false;

    constexpr int kUnknown = 20;
    const int rollsSinceMax =
        tool.IsUproll ? 0 : TransactionTools::GetNumRollsSinceLastTraitMaxRoll(meta).value_or(kUnknown);
    MersenneTwister random(MixRerollSeed(target.itemId().Value,
                                         ItemsAppliedExt::GetAppliedRerolls(target, tool.IsUproll),
                                         tool.AllTraits ? -1 : BalanceTools::Data().GetStableTraitIdIndex(traitId)));
    const auto rollOne = [&] {
        return PerformTraitReroll(target, traitId, tool.Luck, tool.IsUproll, rollsSinceMax, random);
    };
    const GovernorTraits before = target.governorTraits();
    bool isMaxRoll = false;
    try {
        isMaxRoll = tool.AllTraits ? RerollAll(target, tool, rollsSinceMax, random) : rollOne();
    } catch (const std::exception& error) {
        // One of them is not in the content any more.
        if (!tool.AllTraits) throw;
        Logger::Error(std::string("Not all traits can be rolled: ") + error.what());
        target.governorTraits() = before;
        isMaxRoll = rollOne();
    }

    item->isItemConsumed(true);
    TransactionTools::CreateRerollTransaction(meta, target, traitId, *item, isMaxRoll);
    ItemsAppliedExt::IncAppliedRerolls(target, tool.IsUproll);
    Notify(target);
    return true;
}

bool GovernorTools::PerformTraitReroll(GameMetaStateEntity& target, const std::string& traitId, int luck, bool upRoll,
                                       int rollsSinceMax, MersenneTwister& random) {
    const BalanceData& data = BalanceTools::Data();
    const GovernorTrait& trait = data.GovernorTraits.at(traitId);
    float& roll = target.governorTraits().Roll.at(traitId);
    const float min = trait.GetMin(), max = trait.GetMax();

    // In single precision but for the mean: the backend computes the same.
    const float center = upRoll ? roll + (max - roll) * 0.2f : trait.GetMedian();
    const float deviation = upRoll ? (max - roll) * 0.25f : (max - min) * 0.2f;
    const int patience = std::min(data.TraitRerollMax, rollsSinceMax);
    const auto mean = static_cast<float>(data.TraitRerollDeltaStep * double{max - min} * patience + double{center});
    double best = 0;
    for (int i = 0; i < luck; ++i) best = std::max(best, RandomExt::Gauss(random, mean, deviation));

    float value = ToTraitRoll(best, min, max);
    if (upRoll && value <= roll) value = static_cast<float>(std::min(double{max}, double{roll} + 0.01));
    roll = value;
    return !upRoll && max - value <= 0.01f;
}

bool GovernorTools::ApplyRemoveTraitItem(GameMetaStateContext& meta, GameMetaStateEntity& target,
                                         const std::string& traitId, GameMetaStateEntity* item) {
    if (!IsFor(item, target) || !target.governorTraits().Roll.contains(traitId)) return false;
    const bool isGentle = TxProductIdExt::IsGentleHammer(item->txProductId().Data);
    if (target.governorTraits().GetTier() <= 0) return false;
    if (!isGentle && ItemsAppliedExt::GetAppliedUngentleRemoves(target) > 0) return false;

    target.governorTraits().Degree.erase(traitId);
    target.governorTraits().Roll.erase(traitId);
    item->isItemConsumed(true);
    TransactionTools::CreateRemoveTransaction(meta, target, traitId, *item);
    if (!isGentle) ItemsAppliedExt::GiveHeadache(target);
    Notify(target);
    return true;
}

bool GovernorTools::AddTrait(GameMetaStateEntity& target, GameMetaStateEntity& donor1, GameMetaStateEntity& donor2,
                             const std::string& traitId) {
    if (!CanMerge(target, donor1, donor2, traitId) || target.governorTraits().Roll.contains(traitId)) return false;
    const GovernorTraits &first = donor1.governorTraits(), &second = donor2.governorTraits();
    GovernorTraits& traits = target.governorTraits();
    traits.Degree[traitId] = std::max(first.Degree.at(traitId), second.Degree.at(traitId));
    traits.Roll[traitId] = std::max(first.Roll.at(traitId), second.Roll.at(traitId));
    target.ReplaceLevel(std::max({target.level().Data, donor1.level().Data, donor2.level().Data}));
    Notify(target);
    return true;
}

bool GovernorTools::UpgradeTrait(GameMetaStateEntity& target, GameMetaStateEntity& donor1, GameMetaStateEntity& donor2,
                                 const std::string& traitId) {
    if (!CanMerge(target, donor1, donor2, traitId) || ClassOf(donor1) != ClassOf(donor2)) return false;
    int* const degree = target.governorTraits().Degree.Find(traitId);
    if (!degree || *degree >= BalanceData::GOV_TRAIT_MAX_DEGREE) return false;
    for (const GameMetaStateEntity* donor : {&donor1, &donor2}) {
        if (donor->governorTraits().Degree.at(traitId) != *degree) return false;
    }
    ++*degree;
    Notify(target);
    return true;
}

void GovernorTools::ClearGovs(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    for (GameMetaStateEntity* governor : meta.GetGroup(GameMetaStateMatcher::GovernorTraits)->GetEntities()) {
        if (governor->hasTxOrigin()) {
            if (GameMetaStateEntity* const entry = meta.GetEntityWithTx(governor->txOrigin().TxId))
                meta.DestroyEntity(entry);
        }
        meta.DestroyEntity(governor);
    }
    if (meta.hasGovernorQuestState()) meta.RemoveGovernorQuestState();
    for (GameEntity* cell : contexts.game->GetGroup(GameMatcher::Building)->GetEntities()) {
        if (GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter && cell->hasResourceTable())
            cell->ReplaceResourceTable(ResourceList{}.Copy());
    }
}

}  // namespace game
