#include "game/rules/villages/NeutralVillageQuestTools.h"

#include <algorithm>
#include <limits>

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {
namespace {

/// What is on record for a neutral village of the current map; none before its first delivery was asked for.
const GovernorQuestState::I* QuestOf(Contexts& contexts, const GameEntity& center) {
    const int* const slot = NeutralVillageQuestTools::FindSlot(contexts, center);
    if (!slot) return nullptr;
    return NeutralVillageQuestTools::GetQuestState(*contexts.gameMetaState,
                                                   GameContextExt::GetCurrentMapId(*contexts.game), *slot);
}

void RecordPeak(Contexts& contexts, std::span<const double> byResource, ResourceList GovernorQuestState::I::*peak) {
    if (!contexts.gameMetaState->hasGovernorQuestState()) return;
    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(contexts);
    for (GovernorQuestState::I& quest : contexts.gameMetaState->governorQuestState().StartedQuests) {
        if (now > quest.QuestEnd) continue;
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
    const GovernorQuestState::I* quest = QuestOf(contexts, center);
    if (!quest || !center.hasResourceTable()) return 0;
    ResourceList delivered = center.resourceTable().Amount.Copy();
    ResourceTools::SummarizeVirtualInPlace(delivered);
    for (const ResourceList::Rse& demand : quest->Cost)  // one category
        if (demand.V > 0) return static_cast<float>(std::min(1.0, delivered[demand.T] / demand.V));
    return 0;
}

bool NeutralVillageQuestTools::IsQuestComplete(Contexts& contexts, const GameEntity& center) {
    return QuestPercentDone(contexts, center) >= 1;
}

bool NeutralVillageQuestTools::IsQuestActive(const GameEntity& center) {
    return GameRules::IsNeutralVillageCenter(&center) && center.hasResourceCollectorHome();
}

bool NeutralVillageQuestTools::IsQuestTimeover(Contexts& contexts, const GameEntity& center, double secondsFromNow) {
    return GetQuestFailTimeLeftSeconds(contexts, center) < secondsFromNow;
}

void NeutralVillageQuestTools::StopQuest(Contexts& contexts, GameEntity& center) {
    if (!IsQuestActive(center)) return;
    center.RemoveResourceCollectorHome();
    if (center.hasResourceConsumer()) center.RemoveResourceConsumer();
    contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
}

double NeutralVillageQuestTools::GetQuestTimeNeededWithCurrentRateSeconds(Contexts& contexts,
                                                                          const GameEntity& center) {
    const ResourceList demand = GetQuestDemand(contexts, center);
    if (!IsQuestActive(center) || !center.hasResourceTable() || demand.IsEmpty())
        return std::numeric_limits<double>::infinity();
    const ResourceType category = demand.begin()->T;
    return EconomyUtils::GetResourcePayTimeleftSeconds(
        demand, center.resourceTable().Amount, EconomyUtils::GetResourceSurplusPerSecond(center, contexts, category),
        category);
}

double NeutralVillageQuestTools::GetQuestFailTimeLeftSeconds(Contexts& contexts, const GameEntity& center) {
    const GovernorQuestState::I* quest = QuestOf(contexts, center);
    if (!quest) return std::numeric_limits<double>::max();
    return static_cast<double>(quest->QuestEnd - GovernorTime::GetGovernorGameTimeSeconds(contexts));
}

ResourceList NeutralVillageQuestTools::GetQuestDemand(Contexts& contexts, const GameEntity& center) {
    const GovernorQuestState::I* quest = QuestOf(contexts, center);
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
