#include "game/rules/villages/VillageDeliveries.h"

#include <algorithm>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/Spiral.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

using namespace NeutralVillageQuestTools;

namespace {

void ClearQuestState(Contexts& contexts, const GameEntity& center) {
    const GovernorQuestState::I* const quest = GetQuestState(contexts, center);
    if (!quest) return;
    auto& quests = contexts.gameMetaState->governorQuestState().StartedQuests;
    quests.erase(quests.begin() + (quest - quests.data()));
}

/// Notes when the deliveries go on, and at their beginning for whom and for how much they are.
bool RecordGovernorQuestStart(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds) {
    if (!GovernorTime::IsGovernorTimeInitialized(meta)) return false;
    if (GovernorTime::IsDuringGovernorUserOffsetShiftState(meta, inGameSeconds)) return false;
    GovernorQuestState::I* quest = GetQuestState(meta, mapId, slotId);
    const int seed = GovernorTools::GetGovernorSeed(meta, mapId, slotId, inGameSeconds);
    if (quest && quest->Seed != seed) return false;
    const GameMetaStateEntity* const governor = GovernorTools::GetEphemeralGovernor(meta, mapId, slotId, inGameSeconds);
    if (!governor) return false;

    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(meta, inGameSeconds);
    const int64_t end = now + GetSlotTimeLeft(meta, mapId, slotId, inGameSeconds);
    ResourceList cost{{GovernorTools::GetGovernorResourceType(*governor),
                       QuestResourceDemandForGovernor(meta, mapId, slotId, inGameSeconds)}};
    if (!meta.hasGovernorQuestState()) meta.SetGovernorQuestState({}, GovernorTime::GetGovernorGameTimeAnchor(meta));
    GovernorQuestState& state = meta.governorQuestState();
    if (!quest) quest = &state.StartedQuests.emplace_back();
    quest->MapId = mapId;
    quest->SlotId = slotId;
    quest->QuestStart = now;
    quest->QuestEnd = end;
    quest->Seed = seed;
    quest->BVer = governor->governorEphemeral().BVer;  // with it he is made again
    quest->Cost = std::move(cost);
    meta.ReplaceGovernorQuestState(state);
    return true;
}

void EmptyStock(GameEntity& center) { center.ReplaceResourceTable(ResourceList{}.Copy()); }

/// The centres of the current map with a record.
template <class Visit>
void ForEachQuest(Contexts& contexts, const Visit& visit) {
    const auto cells =
        contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::ResourceTable))->GetEntities();
    for (GameEntity* cell : cells) {
        if (GovernorQuestState::I* const quest = GetQuestState(contexts, *cell)) visit(*cell, *quest);
    }
}

/// The player's governor from now on.
void LootGovernor(Contexts& contexts, const GameEntity& center) {
    GameMetaStateEntity* const governor = GetEphemeralGovernor(contexts, center);
    if (!governor) return;
    governor->RemoveGridPosition();
    TransactionTools::MakeGovernorPermanent(*contexts.gameMetaState, *governor, false);
}

/// Owned at once: a save may come before the event is heard.
void ClaimBuilding(Contexts& contexts, GameEntity& cell) {
    if (cell.hasLockState()) cell.RemoveLockState();
    cell.isPlayerOwned(true);
    contexts.gameEvents->CreateEntity()->AddBuildEvent(cell.building().Data, GridEntityExt::GetCellPosition(cell),
                                                       cell.hasLevel() ? cell.level().Data : 1, false);
}

/// The centre and the buildings of its village.
void ExecuteClaimNeutralVillageForPlayer(Contexts& contexts, GameEntity& center) {
    constexpr int kRings = 3;
    const HexCoord middle = GridEntityExt::GetCellPosition(center);
    contexts.input->ReplaceSelectedGridCell(middle);
    ClaimBuilding(contexts, center);
    for (const HexCoord step : GridExt::Spiral(kRings).subspan(1)) {
        GameEntity* const cell = GridEntityExt::GetGridEntitySafe(*contexts.game, middle + step);
        if (cell && cell->hasBuilding() && cell->hasLevel() && VillageTools::IsVillageTile(*cell) &&
            VillageTools::FindNearestVillageCenter(contexts, *cell) == &center)
            ClaimBuilding(contexts, *cell);
    }
}

}  // namespace

bool NeutralVillageQuestTools::StartQuest(Contexts& contexts, GameEntity& center) {
    const int* const slot = FindSlot(contexts, center);
    if (!slot || center.hasResourceCollectorHome()) return false;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
    const float now = GameContextExt::GetGameTime(*contexts.game);
    const GovernorQuestState::I* const quest = GetQuestState(meta, mapId, *slot);
    if (quest && IsQuestTimeover(contexts, *quest, 0)) throw std::logic_error("Previous quest hasn't been cleared yet");

    // Who is on offer may want other goods than the one for whom the deliveries began.
    const bool isResumed = quest && quest->Cost[QuestResourceType(meta, mapId, *slot, now)] > 0;
    if (quest && !isResumed) ClearQuestState(contexts, center);
    if (!RecordGovernorQuestStart(meta, mapId, *slot, now)) return false;
    if (!isResumed) EmptyStock(center);

    ContextsExt::NotePlayersAct(contexts);
    center.AddResourceCollectorHome(0);
    center.ReplaceResourceConsumer(ResourceList{{QuestResourceType(meta, mapId, *slot, now), 1}});
    contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
    return true;
}

void NeutralVillageQuestTools::StopQuest(Contexts& contexts, GameEntity& center) {
    if (!IsQuestActive(center)) return;
    center.RemoveResourceCollectorHome();
    if (center.hasResourceConsumer()) center.RemoveResourceConsumer();
    contexts.resourceCollectors->isResourceCollectionScheduleDirty(true);
}

void NeutralVillageQuestTools::RestartQuest(Contexts& contexts, GameEntity& center) {
    if (!FindSlot(contexts, center)) return;
    EmptyStock(center);
    ClearQuestState(contexts, center);
    StopQuest(contexts, center);
    StartQuest(contexts, center);
}

bool NeutralVillageQuestTools::ClaimReward(Contexts& contexts, GameEntity& center) {
    if (!IsQuestComplete(contexts, center) || !ContextsExt::AreTransactionsPossible(contexts)) return false;
    if (!IsGovernorLooted(contexts, center)) LootGovernor(contexts, center);
    if (!IsGovernorLooted(contexts, center)) return false;
    StopQuest(contexts, center);
    EmptyStock(center);
    ClearQuestState(contexts, center);
    ExecuteClaimNeutralVillageForPlayer(contexts, center);
    ContextsExt::NotePlayersAct(contexts);
    return true;
}

bool NeutralVillageQuestTools::ValidateGovernorTimestampAndDestroyGovernorIfInvalid(Contexts& contexts,
                                                                                    GameEntity& center) {
    constexpr int64_t kTolerance = 300;
    if (!TimeTools::TimeSystemAvailable(contexts) || !FindSlot(contexts, center)) return false;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    GovernorTime::MaybeInitializeGovernorTimeAnchorToServerTime(contexts);
    if (!GovernorTime::IsGovernorTimeInitialized(meta)) return false;

    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(contexts);
    const int64_t limit = TimeTools::CurrentTimeClampedIncludingDebugSkip(contexts).ToUnixSeconds() + kTolerance;
    const auto isLater = [&](int64_t time) { return time > now || time > limit; };
    GameMetaStateEntity* const governor = GetEphemeralGovernor(contexts, center);
    if (!governor) return true;
    const int64_t came = governor->governorEphemeral().CreationGovernorTime;
    const bool isShifting =
        GovernorTime::IsDuringGovernorUserOffsetShiftState(meta, GameContextExt::GetGameTime(*contexts.game));
    if (isLater(came) || isShifting) {
        meta.DestroyEntity(governor);
        const GovernorQuestState::I* const quest = GetQuestState(contexts, center);
        if (quest && isLater(quest->QuestStart)) {
            StopQuest(contexts, center);
            ClearQuestState(contexts, center);
        }
    }
    return now <= limit && came <= now;
}

// Resets

void NeutralVillageQuestTools::StoreAllQuestProgressToQuestState(Contexts& contexts) {
    if (!BalanceTools::Data().HasVillages()) return;
    ForEachQuest(contexts, [](const GameEntity& center, GovernorQuestState::I& quest) {
        quest.LastPaid = center.resourceTable().Amount.Copy();
    });
}

void NeutralVillageQuestTools::StoreContentVersionInQuestStates(GameMetaStateContext& meta) {
    if (!meta.hasGovernorQuestState()) return;
    for (GovernorQuestState::I& quest : meta.governorQuestState().StartedQuests) {
        if (quest.BVer == 0) quest.BVer = BalanceTools::Data().DataVersion;
    }
}

void NeutralVillageQuestTools::RestoreAllQuestProgressFromQuestState(Contexts& contexts) {
    ForEachQuest(contexts, [&](GameEntity& center, const GovernorQuestState::I& quest) {
        // What was won waits for the player, however late he is.
        center.ReplaceResourceTable(quest.LastPaid.Copy());
        if (IsQuestTimeover(contexts, quest, 0) && !IsQuestComplete(contexts, center)) EmptyStock(center);
    });
}

/// Ends deliveries whose time is over. What is on record stays for the player to see.
class StopGovernorQuestOnTimeoutSystem : public IExecuteSystem {
public:
    explicit StopGovernorQuestOnTimeoutSystem(Contexts& contexts) : contexts_(contexts) {}

    void Execute() override {
        constexpr float kInterval = 10;
        const float now = GameContextExt::GetGameTime(*contexts_.game);
        last_ = std::min(last_, now);  // the clock may have begun anew
        if (!contexts_.appState->isForceImmediateSystemExecution() && now - last_ <= kInterval) return;
        last_ = now;
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        if (!meta.hasGovernorQuestState()) return;
        for (const GovernorQuestState::I& quest : meta.governorQuestState().StartedQuests) {
            if (!IsQuestTimeover(contexts_, quest, 0)) continue;
            if (GameEntity* const center = FindCenter(quest)) StopQuest(contexts_, *center);
        }
    }

private:
    /// None on another map.
    GameEntity* FindCenter(const GovernorQuestState::I& quest) {
        if (quest.MapId != GameContextExt::GetCurrentMapId(*contexts_.game)) return nullptr;
        return GridEntityExt::GetGridEntitySafe(*contexts_.game, GetPositionFromSlotId(quest.MapId, quest.SlotId));
    }

    Contexts& contexts_;
    float last_ = 0;
};
SYSTEM(StopGovernorQuestOnTimeoutSystem)

}  // namespace game
