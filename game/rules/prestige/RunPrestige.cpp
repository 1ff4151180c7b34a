/*
 * Works out what a reset would bring from the land, the boosting buildings and the resources of
 * the run, and looks up the bonuses of maps. The computation only reads the state; showing it is a
 * separate step that puts the result into the view model. The map bonuses start from the saved
 * tile counts per map and fall back to neutral values where there is no count.
 */
#include "game/rules/prestige/RunPrestige.h"

#include <optional>

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"

namespace game {

namespace {

/// The most tiles that were ever owned on a map; none before the first reset.
std::optional<int> MostTilesOn(Contexts& contexts, int mapId) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasMapCampaignState()) return std::nullopt;
    const std::vector<int>& tiles = meta.mapCampaignState().Data;
    // A negative id becomes a huge index here, so the one comparison below turns it away together
    // with ids past the end.
    const auto index = static_cast<size_t>(mapId);
    return index < tiles.size() ? std::optional(tiles[index]) : std::nullopt;
}

}  // namespace

PrestigeGainedOnReset BalanceTools::ComputePrestigeGainedOnReset(Contexts& contexts) {
    GameContext& game = *contexts.game;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    PrestigeGainedOnReset gain;
    // Both are products, so they start at 1. Two towers with 1.5 and 2 make a TowerFactor of 3,
    // and no tower leaves it at 1.
    gain.ShrineFactor = gain.TowerFactor = 1;
    for (const GameEntity* place :
         game.GetGroup(GameMatcher::AllOf(GameMatcher::PrestigeBoost, GameMatcher::GlobalBoost,
                                          GameMatcher::PlayerOwned, GameMatcher::Building))
             ->GetEntities()) {
        const double multiplier = place->prestigeBoost().Multiplier;
        if (place->building().Data == BuildingType::PortalTower) {
            ++gain.TowerCount;
            gain.TowerFactor *= multiplier;
        } else if (place->building().Data == BuildingType::UnlockShrine) {
            ++gain.ShrineCount;
            gain.ShrineFactor *= multiplier;
        }
    }

    gain.LandCount = game.GetGroup(GameMatcher::PlayerOwned)->count();
    gain.FromLand = Data().PrestigePerLand * static_cast<float>(gain.LandCount);
    // Without a map version the land factor is neutral.
    const double landFactor =
        game.hasMapVersion() ? ComputeTotalPrestigeLandFactor(game.mapVersion().MapId, gain.LandCount) : 1;
    const ResourceList collected =
        meta.hasTotalResourcesCollectedInRun() ? meta.totalResourcesCollectedInRun().Amount : ResourceList{};
    gain.Total = landFactor * (ComputeTotalPrestigeResourceFactor(collected) * gain.FromLand);
    return gain;
}

void BalanceTools::ShowPrestigeGainedOnReset(Contexts& contexts) {
    PrestigeGainedOnReset& preview = contexts.viewModel->prestigeGainedOnReset();
    preview = ComputePrestigeGainedOnReset(contexts);
    contexts.viewModel->ReplacePrestigeGainedOnReset(preview);
}

// A factor of 1 changes nothing for a map without a count.
double BalanceTools::MapBonus(Contexts& contexts, int mapId) {
    const std::optional<int> tiles = MostTilesOn(contexts, mapId);
    return tiles ? MapBonus(mapId, *tiles) : 1;
}

int BalanceTools::MapBonusTileCountNext(Contexts& contexts, int mapId) {
    const std::optional<int> tiles = MostTilesOn(contexts, mapId);
    return tiles ? MapBonusTileCountNext(mapId, *tiles) : 0;
}

// The map data is looked up first, so a current map without an entry gives 0 and GetMapEndPrestige
// is not asked about it.
double BalanceTools::CurrentMapEndPrestige(Contexts& contexts) {
    return CurrentMapData(contexts) ? GetMapEndPrestige(GameContextExt::GetCurrentMapId(*contexts.game)) : 0;
}

const MapCampaign::Entry* BalanceTools::CurrentMapData(Contexts& contexts) {
    return Data().GetMap(GameContextExt::GetCurrentMapId(*contexts.game));
}

}  // namespace game
