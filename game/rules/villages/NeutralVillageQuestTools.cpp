#include "game/rules/villages/NeutralVillageQuestTools.h"

#include <algorithm>
#include <limits>

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {
namespace {

void RecordPeak(Contexts& contexts, std::span<const double> byResource, ResourceList GovernorQuestState::I::*peak) {
    if (!contexts.gameMetaState->hasGovernorQuestState()) return;
    for (GovernorQuestState::I& quest : contexts.gameMetaState->governorQuestState().StartedQuests) {
        if (NeutralVillageQuestTools::IsQuestTimeover(contexts, quest, 0)) continue;
        for (size_t i = 0; i < byResource.size(); ++i)
            (quest.*peak).SetResourceIfBigger(static_cast<ResourceType>(i), byResource[i]);
    }
}

}  // namespace

int64_t NeutralVillageQuestTools::GetSlotTimeInterval(GameMetaStateContext&, int, int) {
    return BalanceTools::Data().GovernorSpawnIntervalTimeSeconds;
}

int64_t NeutralVillageQuestTools::GetSlotTimeInterval(Contexts& contexts, const GameEntity& center) {
    return GameRules::IsNeutralVillageCenter(&center) ? GetSlotTimeInterval(*contexts.gameMetaState, 0, 0) : -1;
}

int64_t NeutralVillageQuestTools::GetSlotTimeLeft(GameMetaStateContext& meta, int mapId, int slotId,
                                                  float inGameSeconds) {
    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(meta, inGameSeconds);
    const int64_t interval = GetSlotTimeInterval(meta, mapId, slotId);
    const int64_t ofSlot = now + GovernorTime::GetSlotTimeOffset(meta, mapId, slotId, now);
    // Before the clock has begun, the slot's lies below 0.
    return std::min(interval, interval - ofSlot % std::max<int64_t>(1, interval));
}

int64_t NeutralVillageQuestTools::GetSlotTimeLeft(Contexts& contexts, const GameEntity& center) {
    const int* slot = FindSlot(contexts, center);
    if (!slot) return 0;
    return GetSlotTimeLeft(*contexts.gameMetaState, GameContextExt::GetCurrentMapId(*contexts.game), *slot,
                           GameContextExt::GetGameTime(*contexts.game));
}

float NeutralVillageQuestTools::QuestPercentDone(Contexts& contexts, const GameEntity& center) {
    const GovernorQuestState::I* quest = GetQuestState(contexts, center);
    if (!quest || quest->Cost.IsEmpty() || !center.hasResourceTable()) return 0;
    ResourceList delivered = center.resourceTable().Amount.Copy();
    ResourceTools::SummarizeVirtualInPlace(delivered);
    const float share = EconomyUtils::CanPayPercent(quest->Cost, delivered);
    if (share >= 1) return 1;  // whoever is on offer by now
    // Somebody else may have come since, who wants other goods.
    const GameMetaStateEntity* const governor = GetEphemeralGovernor(contexts, center);
    return governor && quest->Cost[GovernorTools::GetGovernorResourceType(*governor)] > 0 ? share : 0;
}

bool NeutralVillageQuestTools::IsQuestComplete(Contexts& contexts, const GameEntity& center) {
    return QuestPercentDone(contexts, center) >= 1;
}

bool NeutralVillageQuestTools::IsQuestActive(const GameEntity& center) {
    return GameRules::IsNeutralVillageCenter(&center) && center.hasResourceCollectorHome();
}

bool NeutralVillageQuestTools::IsQuestTimeover(Contexts& contexts, const GameEntity& center, double secondsFromNow) {
    const GovernorQuestState::I* quest = GetQuestState(contexts, center);
    return quest && IsQuestTimeover(contexts, *quest, secondsFromNow);
}

bool NeutralVillageQuestTools::IsQuestTimeover(Contexts& contexts, const GovernorQuestState::I& quest,
                                               double secondsFromNow) {
    return static_cast<double>(quest.QuestEnd - GovernorTime::GetGovernorGameTimeSeconds(contexts)) < secondsFromNow;
}

bool NeutralVillageQuestTools::IsGovernorLooted(Contexts& contexts, const GameEntity& center) {
    using M = GameMetaStateMatcher;
    const int* const slot = FindSlot(contexts, center);
    if (!slot) return false;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
    const GovernorQuestState::I* const quest = GetQuestState(meta, mapId, *slot);
    const int seed =
        quest ? quest->Seed
              : GovernorTools::GetGovernorSeed(meta, mapId, *slot, GameContextExt::GetGameTime(*contexts.game));
    const auto owned = meta.GetGroup(M::AllOf(M::ItemId, M::TxSeed, M::GovernorTraits))->GetEntities();
    return std::any_of(owned.begin(), owned.end(),
                       [seed](const GameMetaStateEntity* governor) { return governor->txSeed().Seed == seed; });
}

double NeutralVillageQuestTools::GetQuestTimeNeededWithCurrentRateSeconds(Contexts& contexts,
                                                                          const GameEntity& center) {
    const ResourceList demand = GetQuestDemand(contexts, center);
    if (!IsQuestActive(center) || !center.hasResourceTable() || demand.IsEmpty())
        return std::numeric_limits<double>::infinity();
    const ResourceType category = demand.begin()->T;
    const EconomyNetworkNode* node = EconomyNetworkNodeExtension::GetNode(center, contexts);
    if (!node) node = EconomyNetworkNodeExtension::GetNodeWithbacklog(center, contexts);  // amid a time away
    const double rate = node ? node->GetSurplusForResourceCategory(category) : 0;
    return EconomyUtils::GetResourcePayTimeleftSeconds(demand, center.resourceTable().Amount, rate, category);
}

double NeutralVillageQuestTools::GetQuestFailTimeLeftSeconds(Contexts& contexts, const GameEntity& center) {
    if (!FindSlot(contexts, center)) return std::numeric_limits<double>::max();
    return static_cast<double>(GetSlotTimeLeft(contexts, center));
}

ResourceList NeutralVillageQuestTools::GetQuestDemand(Contexts& contexts, const GameEntity& center) {
    const GovernorQuestState::I* quest = GetQuestState(contexts, center);
    return quest ? quest->Cost : ResourceList{};
}

void NeutralVillageQuestTools::RecordProdBoostInGovernorQuests(Contexts& contexts, std::span<const double> byResource) {
    RecordPeak(contexts, byResource, &GovernorQuestState::I::PeakProdBoost);
}

void NeutralVillageQuestTools::RecordTransBoostInGovernorQuests(Contexts& contexts,
                                                                std::span<const double> byResource) {
    RecordPeak(contexts, byResource, &GovernorQuestState::I::PeakTransBoost);
}

}  // namespace game
