#include "game/features/villages/NeutralVillageQuestTools.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/features/governors/GovernorTime.h"
#include "game/features/map/GameRules.h"
#include "game/lib/ResourceTools.h"

namespace game {
namespace {

/// What is on record for a village of the current map; none before its first delivery was asked for.
const GovernorQuestState::I* GetQuestState(Contexts& contexts, HexCoord center) {
    const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
    const MapCampaign::Entry* map = BalanceTools::Data().GetMap(mapId);
    const int* slot = map ? map->VillageId.Find(center) : nullptr;
    if (!slot || !contexts.gameMetaState->hasGovernorQuestState()) return nullptr;
    const auto& quests = contexts.gameMetaState->governorQuestState().StartedQuests;
    const auto quest =
        std::ranges::find_if(quests, [&](const auto& q) { return q.MapId == mapId && q.SlotId == *slot; });
    return quest == quests.end() ? nullptr : &*quest;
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

float NeutralVillageQuestTools::QuestPercentDone(Contexts& contexts, const GameEntity& center) {
    if (!GameRules::IsNeutralVillageCenter(&center) || !center.hasResourceTable()) return 0;
    const GovernorQuestState::I* quest = GetQuestState(contexts, GridEntityExt::GetCellPosition(center));
    if (!quest) return 0;
    ResourceList delivered = center.resourceTable().Amount.Copy();
    ResourceTools::SummarizeVirtualInPlace(delivered);
    for (const ResourceList::Rse& demand : quest->Cost)  // one category
        if (demand.V > 0) return static_cast<float>(std::min(1.0, delivered[demand.T] / demand.V));
    return 0;
}

bool NeutralVillageQuestTools::IsQuestComplete(Contexts& contexts, const GameEntity& center) {
    return QuestPercentDone(contexts, center) >= 1;
}

void NeutralVillageQuestTools::RecordProdBoostInGovernorQuests(Contexts& contexts, std::span<const double> byResource) {
    RecordPeak(contexts, byResource, &GovernorQuestState::I::PeakProdBoost);
}

void NeutralVillageQuestTools::RecordTransBoostInGovernorQuests(Contexts& contexts,
                                                                std::span<const double> byResource) {
    RecordPeak(contexts, byResource, &GovernorQuestState::I::PeakTransBoost);
}

}  // namespace game
