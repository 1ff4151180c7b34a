#pragma once
#include "game/content/Production.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Random.h"
#include "game/lib/Spiral.h"
#include "game/rules/building/GameRules.h"
#include "tests/game/World.h"

namespace game {

/// Fills the land around the castle with random buildings that work by themselves and have something in stock. Every
/// fifth is a store or a university; water and mountains have bridges and tunnels.
inline void BuildRandomKingdom(World& world, int tiles, int seed) {
    using enum BuildingType;
    GameContext& game = *world.contexts.game;
    MersenneTwister random(seed);
    const auto pick = [&](const auto& list) { return list[static_cast<size_t>(random.Next()) % std::size(list)]; };
    std::vector<BuildingType> producers;
    for (const auto& [type, production] : BalanceTools::Data().BuildingProductionBaseTable) {
        if (!GameRules::IsPermanentMapBuilding(type) && type != VillageCenter) producers.push_back(type);
    }

    for (const HexCoord step : GridExt::Spiral(60)) {
        if (tiles == 0) break;
        const HexCoord place = GridEntityExt::GetCastlePos(game) + step;
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game, place);
        if (!cell || cell->hasBuilding() || GameRules::IsBlockerTerrain(*cell)) continue;
        const TerrainType terrain = cell->terrain().Type;
        const BuildingType type = terrain == TerrainType::Water      ? pick(BuildingTypeTools::BRIDGES)
                                  : terrain == TerrainType::Mountain ? pick(BuildingTypeTools::TUNNELS)
                                  : random.Next() % 5 == 0 ? pick(std::array{FoodStore, Stockpile, Library, University})
                                                           : pick(producers);
        world.contexts.gameEvents->CreateEntity()->AddBuildEvent(type, place, 1 + random.Next() % 60, true);
        --tiles;
    }
    world.PlayFrames(5);
    for (GameEntity* cell : game.GetGroup(GameMatcher::ResourceLimitTable)->GetEntities()) {
        for (const auto& [type, limit] : cell->resourceLimitTable().Max)
            cell->resourceTable().Amount.SetResource(type, limit * random.NextDouble());
    }
}

}  // namespace game
