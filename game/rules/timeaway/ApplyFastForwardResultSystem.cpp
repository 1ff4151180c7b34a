#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/timeaway/FastForwardResultEventExt.h"

namespace game {

void FastForwardResultEventExt::ActivateDoubler(Contexts& contexts) {
    GameEventsContext& events = *contexts.gameEvents;
    if (!events.hasFastforwardResultEvent()) return;
    FastforwardResultEvent& result = events.fastforwardResultEvent();
    result.IsDoubleActive = true;
    events.ReplaceFastforwardResultEvent(result);
}

/// Pays out what was made while the player was away, once it is collected.
class ApplyFastForwardResultSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit ApplyFastForwardResultSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::ApplyFastforwardResultEvent)),
          contexts_(contexts) {}

private:
    bool Filter(GameEventsEntity& event) override {
        return event.hasFastforwardResultEvent() && event.isApplyFastforwardResultEvent();
    }

    void React(std::span<GameEventsEntity* const> events) override {
        for (GameEventsEntity* event : events) {
            ApplyLeapResult(event->fastforwardResultEvent());
            Logger::CrashlyticsLog("AFF.Done");
            contexts_.gameEvents->DestroyEntity(event);
        }
    }

    void ApplyLeapResult(const FastforwardResultEvent& result) {
        GovernorTime::SafeAdvanceGovernorTimer(contexts_, result.TimespanSeconds, "ApplyLeap");
        if (result.IsDoubleActive) Analytics::LogEvent("Ad_OfflineDoublerApplied");
        for (const auto& [place, amounts] : result.ResourcesTransportedPerCell) {
            GameEntity* const cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            if (!cell) continue;
            const double factor = result.IsDoubleActive && IsDoubled(*cell) ? 2 : 1;
            // What hears of a stock's change may change the list.
            for (const auto& [type, amount] : amounts.Copy()) {
                if (amount > 0) Store(*cell, place, type, amount * factor);
                if (amount < 0) Take(*cell, type, amount);
            }
        }
    }

    static bool IsDoubled(const GameEntity& cell) {
        const BuildingType type = GridEntityExt::GetBuildingType(&cell);
        return type == BuildingType::VillageCenter || BalanceTools::IsCollectorBuilding(type);
    }

    void Store(GameEntity& cell, HexCoord place, ResourceType type, double amount) {
        EconomyUtils::TryStoreInCell(contexts_, cell, type, place, place, amount,
                                     {.splitShow = true, .forceShow = true});
    }

    static void Take(GameEntity& cell, ResourceType type, double amount) {
        if (!cell.hasResourceTable()) return;
        cell.resourceTable().Amount.AddResourceEnsureResultGreaterEqualZero(type, amount);
        cell.ReplaceResourceTable(cell.resourceTable());
    }

    Contexts& contexts_;
};
SYSTEM(ApplyFastForwardResultSystem)

}  // namespace game
