#pragma once
#include "engine/base/Event.h"
#include "game/entities/GameEventsContext.h"

namespace game {

class Contexts;
class FreezableFeature;
class RecomputeOptimalEconomyOrchestratorSystem;

/// Works out what each building gains and loses in a time away: constructions finish, and then the economy is solved
/// for one slice of time after another. The stocks stay as they are; the result waits as a FastforwardResultEvent. The
/// game clock ends a little later than it began.
class FastForward {
public:
    FastForward(Contexts& contexts, FreezableFeature& simulation, RecomputeOptimalEconomyOrchestratorSystem& economy);

    /// Answers the seconds at the end for which the economy could not be solved. They are not credited.
    double Perform(const TimeLeapEvent& leap);
    /// Told now and then in the frame that does the work: the share that is done.
    static inline engine::Event<double> Progressed;

private:
    struct Building {
        EntityRef<GameEntity> cell;
        ResourceList stock;  // as it would be now
    };
    class LentStocks;

    void FinishConstructions();
    void Settle(int steps);
    /// Answers whether there are flows for that time.
    bool Solve(double seconds);
    void FastForwardTheCells(double seconds);
    void FastForwardProductionCycleTimers(GameEntity& cell, double seconds) const;
    void AdvanceBoosts(double seconds) const;
    void StopFinishedQuests(double secondsAway) const;
    void Publish(float seconds, bool isLimited);

    Contexts& contexts_;
    FreezableFeature& simulation_;
    RecomputeOptimalEconomyOrchestratorSystem& economy_;
    const float start_;  // of the game clock
    OrderedMap<HexCoord, Building> buildings_;
    OrderedMap<HexCoord, ResourceList> resourcesTransportedPerCell_;
};

}  // namespace game
