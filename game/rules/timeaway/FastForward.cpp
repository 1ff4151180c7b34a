#include "game/rules/timeaway/FastForward.h"

#include <cmath>

#include "engine/base/Guard.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/Logger.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/economy/solver/RecomputeOptimalEconomyOrchestratorSystem.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/timeaway/Slices.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageDeliveries.h"

namespace game {
namespace {

constexpr int kMostConstructionSteps = 1000, kStepsWithoutProgress = 10, kMostSlices = 100'000;

/// A flag of the application's state that is set as long as this lives.
class Flag {
public:
    using Set = void (AppStateContext::*)(bool);
    Flag(AppStateContext& appState, Set set) : appState_(appState), set_(set) { (appState_.*set_)(true); }
    ~Flag() { (appState_.*set_)(false); }
    Flag(const Flag&) = delete;
    Flag& operator=(const Flag&) = delete;

private:
    AppStateContext& appState_;
    const Set set_;
};

/// How much all constructions still lack, and how many there are.
std::pair<int, double> WorkLeft(GameContext& game) {
    std::pair<int, double> left{0, 0};
    for (const GameEntity* cell : game.GetGroup(GameMatcher::Construction)->GetEntities()) {
        ++left.first;
        left.second += cell->construction().ResourcesLeft.Sum();
    }
    return left;
}

int NewestBuildEvent(GameEventsContext& events) {
    int newest = -1;
    for (const GameEventsEntity* event : events.GetGroup(GameEventsMatcher::BuildEvent)->GetEntities())
        newest = std::max(newest, event->creationIndex());
    return newest;
}

}  // namespace

/// The solver reads the stocks from the game: there it finds the simulated ones as long as this lives.
class FastForward::LentStocks {
public:
    /// From the first line on the stocks are given back, even when a listener throws in between.
    explicit LentStocks(FastForward& owner) : LentStocks() {
        for (const auto& [place, building] : owner.buildings_) {
            GameEntity* const cell = building.cell.Get();
            if (!cell || !cell->hasResourceTable()) continue;
            own_.emplace_back(building.cell, cell->resourceTable().Amount.Copy());
            Put(*cell, building.stock);
        }
    }
    ~LentStocks() {
        for (const auto& [place, stock] : own_) {
            GameEntity* const cell = place.Get();
            if (cell && cell->hasResourceTable())
                engine::Guarded("giving a stock back", [&, &own = stock] { Put(*cell, own); });
        }
    }
    LentStocks(const LentStocks&) = delete;
    LentStocks& operator=(const LentStocks&) = delete;

private:
    LentStocks() = default;

    static void Put(GameEntity& cell, const ResourceList& stock) {
        cell.resourceTable().Amount.CopyFrom(stock);
        cell.ReplaceResourceTable(cell.resourceTable());
    }

    std::vector<std::pair<EntityRef<GameEntity>, ResourceList>> own_;
};

FastForward::FastForward(Contexts& contexts, FreezableFeature& simulation,
                         RecomputeOptimalEconomyOrchestratorSystem& economy)
    : contexts_(contexts),
      simulation_(simulation),
      economy_(economy),
      start_(GameContextExt::GetGameTime(*contexts.game)) {}

double FastForward::Perform(const TimeLeapEvent& leap) {
    Logger::CrashlyticsLog("PerformLeap");
    FinishConstructions();
    double left = leap.LeapTimeSeconds, passed = 0;
    double slice = Slices::First(contexts_, left, start_);
    // The game may have played beyond the trusted time: then there is nothing to solve.
    if (slice > 0) {
        Progressed.Raise(0);
        if (!Solve(slice)) {
            Logger::Error("ComputeFastforward: No Transport Commitment");
            return left;
        }
    }

    double unsolved = 0;
    const Flag fastForwarding(*contexts_.appState, &AppStateContext::isFastForwarding);
    for (int guard = kMostSlices; left > 1 && guard > 0; --guard) {
        FastForwardTheCells(slice);
        AdvanceBoosts(slice);
        contexts_.game->ReplaceCurrentTime(GameContextExt::GetGameTime(*contexts_.game) + 0.1f);
        Settle(3);
        left -= slice;
        passed += slice;
        if (left <= 1) break;

        Progressed.Raise(passed / leap.LeapTimeSeconds);
        const LentStocks lent(*this);
        const double next = Slices::Next(contexts_, left, passed, start_);
        if (next < 1) break;
        StopFinishedQuests(passed);
        if (!Solve(next)) {
            unsolved = left;
            break;
        }
        slice = next;
    }
    Publish(static_cast<float>(leap.LeapTimeSeconds - unsolved), leap.IsLimited);
    return unsolved;
}

/// What cannot be paid now goes on later.
void FastForward::FinishConstructions() {
    int processed = -1, idle = 0;
    auto work = WorkLeft(*contexts_.game);
    for (int i = 0; i < kMostConstructionSteps && idle < kStepsWithoutProgress; ++i) {
        const int newest = NewestBuildEvent(*contexts_.gameEvents);
        if (work.first == 0 && newest <= processed) break;
        Settle(1);
        const auto before = std::exchange(work, WorkLeft(*contexts_.game));
        idle = work == before && newest <= processed ? idle + 1 : 0;
        processed = newest;
    }
    Settle(2);
}

void FastForward::Settle(int steps) {
    const Flag immediate(*contexts_.appState, &AppStateContext::isForceImmediateSystemExecution);
    for (int i = 0; i < steps; ++i) simulation_.Execute();
}

bool FastForward::Solve(double seconds) {
    const Flag immediate(*contexts_.appState, &AppStateContext::isForceImmediateSystemExecution);
    return economy_.ExecuteForFastForward(static_cast<float>(seconds));
}

void FastForward::FastForwardTheCells(double seconds) {
    if (!contexts_.resourceCollectors->hasResourceTransportEconomyResult()) return;
    const auto result = contexts_.resourceCollectors->resourceTransportEconomyResult().Data;
    for (const EconomyNetworkNode& node : result->WithBacklog.Buildings) {
        GameEntity* const cell = node.Entity.Get();
        if (!cell || GridEntityExt::IsLandConnector(*cell)) continue;
        Building& building = buildings_[node.Position];
        if (!building.cell) {
            building.cell = cell;
            if (cell->hasResourceTable()) building.stock.CopyFrom(cell->resourceTable().Amount);
        }
        if (cell->hasResourceProducer()) FastForwardProductionCycleTimers(*cell, seconds);
        ResourceList& transported = resourcesTransportedPerCell_[node.Position];
        for (const HandledResource& handled : node.Resources) {
            const double amount = (handled.Surplus - handled.Backlog) * seconds;
            building.stock.AddResource(handled.Type, amount);
            transported.AddResource(handled.Type, amount);
        }
    }
}

/// Production goes on at the point of its cycle that it would have reached.
void FastForward::FastForwardProductionCycleTimers(GameEntity& cell, double seconds) const {
    const float cycle = cell.resourceProducer().CycleTime;
    if (!(cycle > 0)) return;
    const double before = cell.hasTimestamp() ? cell.timestamp().Offset + start_ - cell.timestamp().CreationTime : 0;
    const auto due = static_cast<float>(start_ + (cycle - std::fmod(before + seconds, cycle)));
    cell.isWaiting(true);
    cell.ReplaceTimestamp(due - cycle, 0, due);
}

void FastForward::AdvanceBoosts(double seconds) const {
    const auto timed =
        contexts_.game->GetGroup(GameMatcher::AllOf(GameMatcher::FsmData, GameMatcher::Timestamp))->GetEntities();
    for (GameEntity* boost : timed) {
        if (boost->fsmData().Type != FsmData_FsmType::Boost) continue;
        boost->timestamp().Offset += static_cast<float>(seconds);
        boost->ReplaceTimestamp(boost->timestamp());
    }
}

void FastForward::StopFinishedQuests(double secondsAway) const {
    const auto homes =
        contexts_.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::ResourceCollectorHome));
    for (GameEntity* center : homes->GetEntities()) {
        if (NeutralVillageQuestTools::IsQuestTimeover(contexts_, *center, secondsAway) ||
            NeutralVillageQuestTools::IsQuestComplete(contexts_, *center)) {
            NeutralVillageQuestTools::StopQuest(contexts_, *center);
        }
    }
}

/// Adds to a result that the player has not collected yet.
void FastForward::Publish(float seconds, bool isLimited) {
    GameEventsContext& events = *contexts_.gameEvents;
    if (!events.hasFastforwardResultEvent()) {
        Logger::CrashlyticsLog("CFF.Result");
        events.SetFastforwardResultEvent({}, std::move(resourcesTransportedPerCell_), seconds, false, isLimited);
        return;
    }
    Logger::CrashlyticsLog("CFF.Merge");
    FastforwardResultEvent& result = events.fastforwardResultEvent();
    for (const auto& [place, amounts] : resourcesTransportedPerCell_)
        result.ResourcesTransportedPerCell[place].AddResources(amounts);
    const bool areBothNegative = seconds < 0 && result.TimespanSeconds < 0;
    result.TimespanSeconds =
        areBothNegative ? std::min(seconds, result.TimespanSeconds) : seconds + result.TimespanSeconds;
    result.WasLimited = isLimited;
    events.ReplaceFastforwardResultEvent(result);
}

}  // namespace game
