/*
 * Measures the entity store: replacing a component under a collector's eyes, creating, destroying,
 * walking a group and finding by index. The functions that end in _Bare do the same with plain
 * structs, vectors and a hash map, and the difference is the price of the store. All handle 5,000
 * cells in a pass and report their rate per cell, so their numbers can be set side by side.
 */
#include <benchmark/benchmark.h>
#include <unordered_map>

#include "game/entities/GameContext.h"

// Each measures one operation on a map larger than any in the game, beside the barest code that does the same.

namespace game {
namespace {

constexpr int kCells = 5'000;

struct Map {
    GameContext game;
    std::vector<GameEntity*> cells;
    explicit Map(int count = kCells) {
        for (int i = 0; i < count; ++i) {
            GameEntity* cell = cells.emplace_back(game.CreateEntity());
            // Rows of 70: cell 75 stands at 5, 1.
            cell->AddPosition({static_cast<float>(i % 70), static_cast<float>(i / 70), 0});
            cell->AddTerrain(TerrainType{});
            cell->AddLevel(i);
        }
    }
};

// Called after the loop, when the number of passes is final.
void PerCell(benchmark::State& state) { state.SetItemsProcessed(state.iterations() * kCells); }

void ReplaceThatACollectorSees(benchmark::State& state) {
    Map map;
    // Made after the map is filled, so it has only the replacements below to collect.
    const auto collector = map.game.CreateCollector(GameMatcher::Level);
    for (auto _ : state) {
        // The value is 7 each time, so from the second pass on it equals the old one. The
        // replacement is made all the same.
        for (GameEntity* cell : map.cells) cell->ReplaceLevel(7);
        // Without this, later passes would meet cells that are already collected, which is a
        // different case.
        collector->ClearCollectedEntities();
    }
    PerCell(state);
}
BENCHMARK(ReplaceThatACollectorSees);

void ReplaceThatACollectorSees_Bare(benchmark::State& state) {
    struct Cell {
        int level = 0;
        bool changed = false;
    };
    std::vector<Cell> cells(kCells);
    std::vector<Cell*> changes;
    for (auto _ : state) {
        for (Cell& cell : cells) {
            cell.level = 7;
            // The flag does the collector's part of noting a cell only once, however often it
            // changes.
            if (!cell.changed) changes.push_back(&cell);
            cell.changed = true;
        }
        benchmark::DoNotOptimize(changes.data());
        // The flags must be cleared before the list is, because the list is what leads to them.
        for (Cell* cell : changes) cell->changed = false;
        changes.clear();
    }
    PerCell(state);
}
BENCHMARK(ReplaceThatACollectorSees_Bare);

// Only the creation is measured. The entities are destroyed with the clock stopped, so each pass
// starts with an empty context.
void CreateWithThreeComponents(benchmark::State& state) {
    GameContext game;
    for (auto _ : state) {
        for (int i = 0; i < kCells; ++i) {
            GameEntity* cell = game.CreateEntity();
            cell->AddPosition({1, 2, 0});
            cell->AddTerrain(TerrainType{});
            cell->AddLevel(i);
        }
        state.PauseTiming();
        game.DestroyAllEntities();
        state.ResumeTiming();
    }
    PerCell(state);
}
BENCHMARK(CreateWithThreeComponents);

// The counterpart of the one above: here the clock stops for the creation. The context is the same
// in all passes.
void DestroyWithThreeComponents(benchmark::State& state) {
    GameContext game;
    for (auto _ : state) {
        state.PauseTiming();
        for (int i = 0; i < kCells; ++i) {
            GameEntity* cell = game.CreateEntity();
            cell->AddPosition({1, 2, 0});
            cell->AddTerrain(TerrainType{});
            cell->AddLevel(i);
        }
        state.ResumeTiming();
        game.DestroyAllEntities();
    }
    PerCell(state);
}
BENCHMARK(DestroyWithThreeComponents);

// Holds its components by pointer, as separate objects, so that reading one takes the same extra
// step as in an entity.
struct BareCell {
    Position* position;
    Terrain* terrain;
    Level* level;
};

// Covers both halves in one measurement, so it compares with the sum of the two benchmarks above.
// Each cell costs four allocations: itself and three components.
void CreateAndDestroy_Bare(benchmark::State& state) {
    std::vector<BareCell*> cells;
    for (auto _ : state) {
        for (int i = 0; i < kCells; ++i) {
            cells.push_back(new BareCell{new Position{{1, 2, 0}}, new Terrain{}, new Level{i}});
        }
        for (BareCell* cell : cells) {
            delete cell->position;
            delete cell->terrain;
            delete cell->level;
            delete cell;
        }
        cells.clear();
    }
    PerCell(state);
}
BENCHMARK(CreateAndDestroy_Bare);

void WalkAGroup(benchmark::State& state) {
    Map map;
    // Every cell of the map has both components, so the group holds all 5,000.
    Group<GameEntity>* group = map.game.GetGroup(GameMatcher::AllOf(GameMatcher::Level, GameMatcher::Position));
    for (auto _ : state) {
        float sum = 0;
        for (GameEntity* cell : group->GetEntities()) {
            sum += cell->position().Pos.x + static_cast<float>(cell->level().Data);
        }
        benchmark::DoNotOptimize(sum);
    }
    PerCell(state);
}
BENCHMARK(WalkAGroup);

void WalkAGroup_Bare(benchmark::State& state) {
    Map map;
    std::vector<BareCell> cells;
    // Points at the components of the map itself, so both walks read the same memory and differ
    // only in the way to it. The map has to live as long as these cells.
    for (GameEntity* cell : map.cells) cells.push_back({&cell->position(), &cell->terrain(), &cell->level()});
    std::vector<BareCell*> group;
    // Only once the vector is full: a later push_back could move the cells and leave these
    // pointers dangling.
    for (BareCell& cell : cells) group.push_back(&cell);
    for (auto _ : state) {
        float sum = 0;
        for (BareCell* cell : group) sum += cell->position->Pos.x + static_cast<float>(cell->level->Data);
        benchmark::DoNotOptimize(sum);
    }
    PerCell(state);
}
BENCHMARK(WalkAGroup_Bare);

void FindByIndex(benchmark::State& state) {
    Map map;
    // No two cells share a position, so each search finds exactly one and the sum is 5,000.
    for (int i = 0; i < kCells; ++i) map.cells[i]->AddGridPosition({i % 70, i / 70});
    for (auto _ : state) {
        size_t found = 0;
        for (int i = 0; i < kCells; ++i) found += map.game.GetEntitiesWithGridPosition({i % 70, i / 70}).size();
        benchmark::DoNotOptimize(found);
    }
    PerCell(state);
}
BENCHMARK(FindByIndex);

void FindByIndex_Bare(benchmark::State& state) {
    std::unordered_map<HexCoord, std::vector<int>> cells;
    for (int i = 0; i < kCells; ++i) cells[{i % 70, i / 70}] = {i};
    for (auto _ : state) {
        size_t found = 0;
        // Uses the result of find without a check. That holds because the loop asks only for
        // positions that were put in above.
        for (int i = 0; i < kCells; ++i) found += cells.find({i % 70, i / 70})->second.size();
        benchmark::DoNotOptimize(found);
    }
    PerCell(state);
}
BENCHMARK(FindByIndex_Bare);

}  // namespace
}  // namespace game
