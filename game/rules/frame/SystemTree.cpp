#include "game/rules/frame/SystemTree.h"

#include <span>

#include "game/entities/Contexts.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/entities/framework/EntityIndex.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

enum When {
    Always,
    Shown,             // not in a tree that only simulates
    LoadingAndSaving,  // not in one that starts a new world each time
    AlsoForTheSolver,  // on its thread too, over its own contexts
};

struct Row {
    std::unique_ptr<ISystem> (*make)(const SystemPlace& place);
    When when = Always;
};

}  // namespace

// A system that the program does not have is none, and its row is passed over: one that shows something, where there
// are only the rules.
template <class System>
[[gnu::weak]] std::unique_ptr<ISystem> MakeSystem(const SystemPlace& place);
#define ROW(Name, ...) \
    { &MakeSystem<class Name>, ##__VA_ARGS__ }

// All systems of the game in the order in which they run, in each of their steps. A change that one makes is seen in
// the same frame by those below it, and in the next frame by the others.

const Row kInput[] = {
    ROW(GridInputProcessor),
    ROW(DisableScrollingWhenGridInputWhiteListActiveSystem),
    ROW(CollectInputCommandProcessor),
    ROW(DestroyBuildingInputCommandProcessor),
    ROW(BuildInputCommandProcessor),
    ROW(CancelConstructionInputCommandProcessor),
    ROW(BuyProductionAutomationInputProcessor),
    ROW(BuyCollectionAutomationInputProcessor),
    ROW(AttackBanditInputCommandProcessor),
    ROW(RequestActivateBoostInputProcessor),
    ROW(ExecuteActivateBoostSystem),
    ROW(UpdateConstructionCommandExecutableSystem, Shown),
    ROW(UpdateDestroyCommandExecutableSystem, Shown),
    ROW(QuickBuildHistoryTrackerSystem, Shown),
};

const Row kViewmodels[] = {
    ROW(GameUiModeSetupSystem),
    ROW(UpdateTotalAvailableResourcesSystem),
    ROW(UpdateTotalAvailableStorageSystem),
    ROW(UpdateTotalProductionSystem),
    ROW(ApplySystemSettingsSystem, Shown),
    ROW(SystemSettingsLoadSaveSystem, Shown),
    ROW(UpdateNeutralVillageFreelyClaimableTilesSystem, Shown),
    ROW(UpdateSelectedGridCellBuildInfoSystem, Shown),
    ROW(UpdateSelectedGridCellClaimCostSystem, Shown),
    ROW(UpdateSelectedGridCellDestroyInfoSystem, Shown),
    ROW(UpdateActionableCellInfo, Shown),
    ROW(UpdateNextSettlementCost, Shown),
    ROW(UpdateSelectedGridCellResourceLinkInfoSystem, Shown),
    ROW(UpdateGlobalBuildInfoSystem, Shown),
    ROW(UpdateCollectorRangeSystem, Shown),
    ROW(UpdatePrestigeGainedOnResetLandBuySystem, Shown),
    ROW(UpdatePrestigeGainedOnResetTimeBasedSystem, Shown),
    ROW(UpdateResourceTransportUncommittedPercentSystem, Shown),
    ROW(ShowGameResettedViewSystem, Shown),
    ROW(ShowDailyRewardWindowSystem, Shown),
    ROW(UpdateGemTotalViewModelSystem, Shown),
};

// Simulates the time away by running the simulation below it several times in one frame.
const Row kFastForward[] = {ROW(ComputeFastForwardAmountSystem)};

const Row kSimulation[] = {
    ROW(ApplyPrestigeOnResetSystem),
    ROW(ExecuteGameResetSystem),
    ROW(GameSetupSystem),
    ROW(ApplyFastForwardResultSystem),
    ROW(PreventSaveWithPendingTimewarpSystem, LoadingAndSaving),
    ROW(GameLoadSystem, LoadingAndSaving),
    ROW(GameSaveSystem, LoadingAndSaving),
    ROW(UpdateNeutralVillageCollectionRangeCacheSystem),
    ROW(UpdateFreeLandCacheSystem),
    ROW(AdjustSettlementCostPowerToMapId),
    ROW(CreateOrUpdateContentUnlockState),
    ROW(InitCurrentTimeSystem),
    ROW(CreatePrestigeSystem),
    ROW(CreateShopStateSystem),
    ROW(UpdatePrestigeProductionBoostSystem),
    ROW(BuildEventProcessor),
    ROW(InitializeResourceTableSystem),
    ROW(AutoStartResourceProductionSystem),
    ROW(CreateBuildingBoostsSystem),
    ROW(CreateGlobalAdBoostsSystem),
    ROW(AttachBoostEffectForBoostIdSystem),
    ROW(ProcessBoostFsmSystem),
    ROW(UpdateMaximumBuildingBoostsSystem),
    ROW(CreateBoostsForPermaUpgradeSystem),
    ROW(RecomputeResourceCollectorAmountSystem),
    ROW(ProcessResourceCollectorFsmSystem),
    ROW(ProcessWaitingSystem),
    ROW(MoverUpdateMoveVectorSystem),
    ROW(MoveMoverSystem),
    ROW(ProcessGridMoverDestinationAdded),
    ROW(ProcessMoverDestinationRemoved),
    ROW(RevealTerrainSystem),
    ROW(RevealTerrainBehindTunnelSystem),
    ROW(ActivateGlobalBoostsSystem),
    ROW(CreateBoostsFromTechLevelSystem),
    ROW(CreateBoostsFromIapSystem),
    ROW(CreateBoostsFromMapProgressSystem),
    ROW(CreateBoostsFromAdjacencySystem),
    ROW(CreateGovernorBoostsSystem),
    ROW(AggregatedGlobalProductionBoostsSystem, AlsoForTheSolver),
    ROW(AggregatedGlobalCartCapacityBoostsSystem, AlsoForTheSolver),
    ROW(AggregatedGlobalPrestigeBoostsSystem, AlsoForTheSolver),
    ROW(AggregatedGlobalResourceCollectorSpeedSystem, AlsoForTheSolver),
    ROW(StopGovernorQuestOnTimeoutSystem),
    ROW(ConsumeResourcesInAcademySystem),
    ROW(TriggerGovernorBoostRecreationOnGovHomeLevelChangeSystem),
    ROW(TriggerGovernorBoostRecreationOnBuildingChangeSystem),
    ROW(ValidateGovernorDeploymentOnBuildingChange),
    ROW(CheckRemoteVillageLinksValidSystem),
    ROW(MakeNeighbouringCellsUnlockableSystem),
    ROW(RevealNeighbouringVillageCellsSystem),
    ROW(CollectCollectibleChestOnLandClaimSystem),
    ROW(RecomputeResourceProductionSystem),
    ROW(ResourceConsumerSystem),
    ROW(ConstructionResourcePullSystem),
    ROW(ConstructionFinishedCheckerSystem),
    ROW(RecomputeResourceConversionSystem),
    ROW(RecomputeResourceStorageSystem),
    ROW(ResourceConverterCheckEnoughResourcesAvailableSystem),
    ROW(ResourceProducerAddedSystem),
    ROW(ResourceProducerGenerateResourcesSystem),
    ROW(ResourceProducerStorageNoLongerFullSystem),
    ROW(ResourceProducerStorageFilledOrInboxEmptySystem),
    ROW(ResourceProducerRetriggerOnConstructionFinishedSystem),
    ROW(StoreGeneratedResourcesSystem),
    ROW(InvalidatePathCacheSystem),
    ROW(RestartPathfinderAndVillageCacheSystem),
    ROW(DeleteResourceCollectorScheduleOnMapChangeSystem),
    ROW(TriggerRouteRecomputeOnCollectorChange),
    ROW(TriggerRouteRecomputeOnCollectorBoostChange),
    ROW(TriggerRouteRecomputeOnProducerChange),
    ROW(TriggerRouteRecomputeOnLandOwnedChange),
    ROW(TriggerRouteRecomputeOnSelectionChange),
    ROW(TriggerRouteRecomputeFixedInterval),
    ROW(TriggerRouteRecomputeAfterFastForward),
    ROW(TriggerRouteRecomputeOnOvercommitedCellEmpty),
    ROW(TriggerRouteRecomputeOnResearchChange),
    ROW(RecomputeOptimalEconomyOrchestratorSystem),
    ROW(UpdateIncomingResourceCollectorsSystem),
    ROW(ConsumeScienceInUniversitySystem),
    ROW(SyncTechtreeUnlocksWithContentUnlocksSystem),
    ROW(ReactToResourceAmountChangeSystem),
    ROW(ReactToResourceLimitChangeSystem),
    ROW(CellBoostActivationDetectorSystem),
    ROW(TrackMaxLandSystem),
    ROW(TrackTotalAmountCollectedInRunSystem),
    ROW(UnlockBeginningTechsForFinishedTutorialSystem),
    ROW(PerformScheduledDestructionsSystem),
    ROW(ScheduleEntyForDestructionSystem),
    ROW(EnsureTxContextVersionSystem),
};

const Row kQuests[] = {
    ROW(AnyTileHasBuildingConditionSystem),
    ROW(BuildingStorageFullConditionSystem),
    ROW(BuildingStorageNotEmptyConditionSystem),
    ROW(BuildingTypeUnlockedConditionSystem),
    ROW(ExclusiveLockClearConditionSystem),
    ROW(HasAmountBuildingsFullConditionSystem),
    ROW(HasAmountBuildingsWithCollectionAutomationConditionSystem),
    ROW(HasAmountBuildingsWithLevelConditionSystem),
    ROW(HasGovernorConditionSystem),
    ROW(HasLandAmountConditionSystem),
    ROW(PlayerIsGainingPrestigeConditionSystem),
    ROW(QuestCompleteConditionSystem),
    ROW(QuestHasStateConditionSystem),
    ROW(ResourceAmountReachedConditionSystem),
    ROW(TerrainTypeIsPlayerOwnedConditionSystem),
    ROW(TileHasBuildingConditionSystem),
    ROW(TileHasCollectionAutomationConditionSystem),
    ROW(TileHasLevelConditionSystem),
    ROW(TileHasNoConstructionConditionSystem),
    ROW(TileHasNoTimerConditionSystem),
    ROW(TileIsPlayerOwnedConditionSystem),
    ROW(TileTagSelectedConditionSystem),
    ROW(UiScreenActiveConditionSystem),
    ROW(StepActivationSystem),
    ROW(CustomCodeActionSystem),
    ROW(ForbidBuildOnHexActionSystem),
    ROW(HideUiActionSystem, Shown),
    ROW(HighlightHexActionSystem, Shown),
    ROW(HighlightOffActionSystem, Shown),
    ROW(HighlightUiActionSystem, Shown),
    ROW(RestrictCellInputActionSystem),
    ROW(SetExclusiveLockActionSystem),
    ROW(SetStateActionSystem),
    ROW(SetUiModeActionSystem, Shown),
    ROW(ShowMessageActionSystem, Shown),
    ROW(SupressSaveActionSystem),
    ROW(ZoomToHexActionSystem, Shown),
    ROW(ConditionActivationSystem),
    ROW(UiButtonClickableSystem),
    ROW(ActivateNextGuideQuestSystem),
    ROW(CollectQuestRewardsSystem),
    ROW(QuestCompleteActionSystem),
    ROW(QuestRestartOnFailSystem),
    ROW(UpdateCompletedQuestsInSaveStateSystem),
    ROW(AndConditionSystem),
    ROW(OnceConditionSystem),
    ROW(CreateNewQuestsSystem),
    ROW(CleanupQuestsSystem),
};

const Row kRender[] = {
    ROW(RenderMapSystem, Shown),
    ROW(CullHexCellSystem, Shown),
    ROW(UpdateCellElevationCacheSystem, Shown),
    ROW(RenderCellElevationSystem, Shown),
    ROW(HideSignsBehindPanelsSystem, Shown),
    ROW(CreateCellStateViewSystem, Shown),
    ROW(CellStateViewVisibilitySystem, Shown),
    ROW(RenderResourceProductionInfoSystem, Shown),
    ROW(RenderCellStorageCapacitySystem, Shown),
    ROW(RenderCellProducedResourceStorageSystem, Shown),
    ROW(RenderResourceProducerTimerSystem, Shown),
    ROW(RenderResourceProducerNoProductionSystem, Shown),
    ROW(RenderHaltedProductionSystem, Shown),
    ROW(RenderIngressLoadVisibilitySystem, Shown),
    ROW(RenderIngressLoadSystemUpdates, Shown),
    ROW(ShowResourceStorageFullSystem, Shown),
    ROW(ShowStarvationSystem, Shown),
    ROW(RenderBuildingSystem, Shown),
    ROW(RenderConstructionProgressSystem, Shown),
    ROW(RenderHexFieldLockStateSystem, Shown),
    ROW(RenderGridSelectionSystem, Shown),
    ROW(RenderResourceCollectorSystem, Shown),
    ROW(RenderResourceCollectorPositionSystem, Shown),
    ROW(RenderResourceCollectorHeadingSystem, Shown),
    ROW(RenderResourceCollectorLoadSystem, Shown),
    ROW(RenderResourceCollectorHighlighterSystem, Shown),
    ROW(UpdateGlobalShaderUniforms, Shown),
    ROW(RenderClaimButtonSystem, Shown),
    ROW(RenderCellLevelSystem, Shown),
    ROW(RenderCellLevelPercentToNextUpgradeSystem, Shown),
    ROW(CellLevelViewVisibilitySystem, Shown),
    ROW(RenderCellResourceSystem, Shown),
    ROW(RenderWorldCanvasCellBoostStatusInCellLevelSystem, Shown),
    ROW(MakeRoomForSignsSystem, Shown),
    ROW(RenderResourceLinkButtonSystem, Shown),
    ROW(RenderTerritoryBorderSystem, Shown),
    ROW(RenderPossibleBuildLocationInfoSystem, Shown),
    ROW(ShowFastForwardResultViewSystem, Shown),
    ROW(ShowReallyReplaceExistingBuildingViewSystem, Shown),
    ROW(OpenClaimLandMenuOnGridSelectionSystem, Shown),
    ROW(OpenBuildMenuOnGridSelectionSystem, Shown),
    ROW(CloseBuildMenuOnGridDeselectionSystem, Shown),
    ROW(OpenBuildMenuIfSettlementAppearedOnSelectedCellSystem, Shown),
    ROW(OpenUpgradeMenuOnGridSelectionSystem, Shown),
    ROW(OpenUpgradeMenuIfConstructionFinishedOnSelectedCellSystem, Shown),
    ROW(CloseUpgradeAndEmptyLandMenuOnGridDeselectionSystem, Shown),
    ROW(ShowClaimLandEffectPopupViewSystem, Shown),
    ROW(RenderTileClaimedEffectSystem, Shown),
    ROW(RenderHiddenSystem, Shown),
    ROW(InitializeLastDisplayedTotalResourceAmountSystem, Shown),
    ROW(NeutralVillageQuestOpenViewOnGridSelectionSystem, Shown),
    ROW(TransportConnectionArrowRenderSystem, Shown),
    ROW(RenderCellBookmarkSystem, Shown),
};

const Row kEventRenderers[] = {
    ROW(ShowResourceStoredInGlobalResourceProviderSystem, Shown),
    ROW(RenderResourceTransferSystem, Shown),
};

const Row kServices[] = {
    ROW(AnalyticsSystem, Shown),
    ROW(IronSourceSystem, Shown),
    ROW(IronSourceResetWaitingForAdResultSystem, Shown),
    ROW(RemoteConfigSystem, Shown),
    ROW(CreateUserNameSystem, Shown),
    ROW(LocalNotificationsSystem, Shown),
    ROW(SaveToCloudSystem, Shown),
};

const Row kCleanup[] = {ROW(GameEventsCleanupSystem)};

namespace {

void AddRows(std::span<const Row> rows, const SystemTree::Options& options, const SystemPlace& place, Systems& group) {
    for (const Row& row : rows) {
        if (!row.make) continue;
        if (row.when == Shown && options.simulationOnly) continue;
        if (row.when == LoadingAndSaving && !options.loadSaveEnabled) continue;
        group.Add(row.make(place));
    }
}

/// No entity of the presentation has a position so far; whoever gives it one finds it by its cell.
void IndexPositions(RenderContext& render) {
    const auto cellOf = [](const void* component) {
        const engine::Vector3 position = static_cast<const Position*>(component)->Pos;
        return HexCoord{static_cast<int32_t>(position.x), static_cast<int32_t>(position.y)};
    };
    using Index = PrimaryEntityIndex<RenderEntity, HexCoord>;
    render.AddEntityIndex(std::make_unique<Index>("Position", render, RenderComponentsLookup::Position, cellOf));
}

}  // namespace

std::unique_ptr<Feature> SystemTree::Create(Contexts& contexts, const Options& options) {
    if (!options.simulationOnly) {
        IndexPositions(*contexts.render);
        ViewModelTools::CreateIndex(*contexts.viewModel);
    }

    const auto plain = [&](const char* name) { return std::make_unique<Feature>(name, options.useDebugSystems); };
    const auto freezable = [&](const char* name) {
        return std::make_unique<FreezableFeature>(name, contexts, options.useDebugSystems);
    };
    auto root = plain("GameSystems");
    auto simulation = freezable("Simulation");
    const SystemPlace place{contexts, *simulation, options.loadSaveEnabled};
    const auto fill = [&](auto group, std::span<const Row> rows) {
        AddRows(rows, options, place, *group);
        root->Add(std::move(group));
    };
    fill(freezable("Input"), kInput);
    fill(plain("Viewmodels"), kViewmodels);
    AddRows(kFastForward, options, place, *root);
    fill(std::move(simulation), kSimulation);
    fill(freezable("Quests"), kQuests);
    if (!options.simulationOnly) {
        fill(plain("Render"), kRender);
        fill(plain("EventRenderers"), kEventRenderers);
        AddRows(kServices, options, place, *root);
    }
    fill(freezable("Cleanup"), kCleanup);
    return root;
}

std::unique_ptr<FreezableFeature> SystemTree::CreateForSolver(Contexts& contexts) {
    auto group = std::make_unique<FreezableFeature>("CacheUpdaters", contexts);
    for (const Row& row : kSimulation) {
        if (row.make && row.when == AlsoForTheSolver) group->Add(row.make({contexts, *group, false}));
    }
    return group;
}

}  // namespace game
