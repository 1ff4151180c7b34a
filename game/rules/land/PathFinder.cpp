#include "game/rules/land/PathFinder.h"

#include <algorithm>
#include <stdexcept>

#include "game/entities/CacheComponents.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/GridExt.h"
#include "game/rules/land/TerrainTools.h"

namespace game {
namespace {

constexpr size_t kMostOpen = 10000;
constexpr int16_t kUsualEnergy = 5, kUnlimitedEnergy = 32767, kEnergyToFirstPost = 1, kEnergyFromPost = 8;
constexpr float kStepCost = 1, kIntoWildernessCost = 2000;

int16_t StartEnergy(PfOptions options) {
    if (HasAll(options, PfOptions::UnlimitedPathLength)) return kUnlimitedEnergy;
    return HasAll(options, PfOptions::TradePostBoostedRemoteSourceToVillageMode) ? kEnergyToFirstPost : kUsualEnergy;
}

AStarNode NodeAt(HexCoord place, int energy) {
    return {static_cast<int8_t>(place.x), static_cast<int8_t>(place.y), static_cast<int16_t>(energy)};
}

}  // namespace

HexPath PathFinder::Find(HexCoord start, HexCoord goal, const PathBlacklistAndOptions& options) {
    const TerrainTools::EntityGrid& cells = game_.terrainEntityGrid().Grid;
    if (!cells.Contains(start) || !cells.Contains(goal)) return nullptr;

    const bool postsRefill = HasAll(options.Options, PfOptions::TradePostBoostedRemoteSourceToVillageMode);
    Begin(start, goal, StartEnergy(options.Options));
    while (!open_.empty()) {
        if (open_.size() > kMostOpen) throw std::runtime_error("Too much");
        const int32_t current = TakeBest();
        const Step from = steps_[current];
        const HexCoord place = from.node.ToHexCoord();
        if (place == goal) return PathTo(current);

        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            const HexCoord next = place + direction;
            if (!cells.Contains(next) || !CanGo(place, direction)) continue;
            if (next != goal && !MayCross(next, options)) continue;

            const GameEntity* cell = cells[next].Get();
            const bool refills = postsRefill && cell && GridEntityExt::IsTradingPost(*cell) &&
                                 game_.terrainData().Data[next] == TerrainType::Grassland;
            const int energy = refills ? kEnergyFromPost : from.node.energy - 1;
            if (energy <= 0 && next != goal) continue;  // the last energy leads only into the goal
            if (energy_[next] >= energy) continue;

            const float cost = from.cost + (IsWilderness(next) ? kIntoWildernessCost : kStepCost);
            Add({NodeAt(next, energy), current, cost});
            if (next == goal) return PathTo(static_cast<int32_t>(steps_.size()) - 1);
        }
    }
    return nullptr;
}

void PathFinder::Begin(HexCoord start, HexCoord goal, int energy) {
    const TerrainTools::EntityGrid& cells = game_.terrainEntityGrid().Grid;
    if (energy_.Shape() != cells.Shape()) {
        energy_ = cells.CloneStructure<int16_t>();
        for (const HexCoord place : energy_.Points()) energy_[place] = kNeverEntered;
        steps_.clear();
    }
    for (const Step& step : steps_) energy_[step.node.ToHexCoord()] = kNeverEntered;
    steps_.clear();
    open_.clear();
    start_ = start;
    goal_ = goal;
    Add({NodeAt(start, energy), kNone, 0});
}

void PathFinder::Add(const Step& step) {
    if (open_.empty()) {
        freeSlots_.clear();
        nextSlot_ = 0;
    }
    int32_t slot = nextSlot_;
    if (freeSlots_.empty()) {
        ++nextSlot_;
    } else {
        slot = freeSlots_.back();
        freeSlots_.pop_back();
    }
    const HexCoord place = step.node.ToHexCoord();
    energy_[place] = step.node.energy;
    open_.push_back({step.cost + GridExt::DistanceToPoint(place, goal_), slot, static_cast<int32_t>(steps_.size())});
    std::push_heap(open_.begin(), open_.end());
    steps_.push_back(step);
}

int32_t PathFinder::TakeBest() {
    std::pop_heap(open_.begin(), open_.end());
    const Open best = open_.back();
    open_.pop_back();
    freeSlots_.push_back(best.slot);
    return best.step;
}

HexPath PathFinder::PathTo(int32_t step) const {
    std::vector<HexCoord> path;
    for (; step != kNone; step = steps_[step].from) path.push_back(steps_[step].node.ToHexCoord());
    std::ranges::reverse(path);
    return std::make_shared<const std::vector<HexCoord>>(std::move(path));
}

bool PathFinder::MayCross(HexCoord place, const PathBlacklistAndOptions& options) const {
    const GameEntity* cell = game_.terrainEntityGrid().Grid[place].Get();
    if (!cell) return false;
    const bool isOpen = cell->isPlayerOwned() || HasAll(options.Options, PfOptions::AllowUnowned) ||
                        (HasAll(options.Options, PfOptions::AllowVillageTiles) &&
                         CellStateTools::HasAllCellStateFlags(*cell, CellStates::AffectedByVillage));
    return isOpen && std::ranges::find(options.Blacklist, place) == options.Blacklist.end() &&
           !(HasAll(options.Options, PfOptions::ForbidConnectors) && GridEntityExt::IsLandConnector(*cell));
}

bool PathFinder::CanGo(HexCoord from, HexCoord direction) const {
    const TerrainTools::EntityGrid& cells = game_.terrainEntityGrid().Grid;
    const auto isOnAxis = [&](HexCoord place) {
        const GameEntity* cell = cells[place].Get();
        return !cell || TerrainTools::CheckDestConnectorDirectionValid(*cell, direction);
    };
    if (IsWilderness(from)) return from == start_ && isOnAxis(from + direction);
    const bool isConnector = cells[from] && GridEntityExt::IsLandConnector(*cells[from]);
    return isConnector ? isOnAxis(from) : isOnAxis(from + direction);
}

bool PathFinder::IsWilderness(HexCoord place) const {
    const TerrainType terrain = game_.terrainData().Data[place];
    if (terrain != TerrainType::Mountain && terrain != TerrainType::Water) return false;
    const GameEntity* cell = game_.terrainEntityGrid().Grid[place].Get();
    return !cell || !GridEntityExt::IsLandConnector(*cell);
}

}  // namespace game
