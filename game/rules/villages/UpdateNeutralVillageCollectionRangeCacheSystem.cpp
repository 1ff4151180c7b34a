#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/Transport.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/FloodfillState.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

/// Keeps the land around neutral villages, where the castle's governors have no say. It is found anew when a village
/// comes or goes.
class UpdateNeutralVillageCollectionRangeCacheSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit UpdateNeutralVillageCollectionRangeCacheSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building), GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {
        fill_.IgnorePlayerOwnership = true;
        fill_.AllowNeutralVillageTiles = true;
    }

    void Initialize() override { Rebuild(); }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled() && cell.hasPosition(); }

    void React(std::span<GameEntity* const> cells) override {
        const MapCampaign::Entry* const map = Map();
        const bool isAtVillage = map && std::ranges::any_of(cells, [map](const GameEntity* cell) {
                                     return map->VillageId.contains(GridEntityExt::GetCellPosition(*cell));
                                 });
        if (isAtVillage) Rebuild();
    }

    const MapCampaign::Entry* Map() const {
        return BalanceTools::Data().GetMap(GameContextExt::GetCurrentMapId(*contexts_.game));
    }

    void Rebuild() {
        if (!BalanceTools::Data().HasVillages()) return;
        OrderedSet<HexCoord>& range = VillageToolsCacheExt::GetCache(contexts_).NeutralVillageCollectionRadius;
        range.clear();
        const MapCampaign::Entry* const map = Map();
        if (!map) return;
        for (const auto& [center, id] : map->VillageId) {
            if (GameRules::IsNeutralVillageCenter(GridEntityExt::GetGridEntitySafe(*contexts_.game, center)))
                AddRange(center, range);
        }
    }

    void AddRange(HexCoord center, OrderedSet<HexCoord>& range) {
        const int reach = BalanceTools::BuildingCollectionDistance(BuildingType::VillageCenter);
        fill_.ResetState();
        TerrainTools::SeedFloodFill(*contexts_.game, center, fill_);
        for (int ring = 1; ring <= reach; ++ring) {
            if (ring > 1) {
                TerrainTools::ExpandFloodFillFromMarked(*contexts_.game, fill_);
                TerrainTools::SwapFloodFill(fill_);
            }
            for (size_t i = 0; i < fill_.FloodFillCurrent.size(); ++i) {
                range.insert(fill_.FloodFillCurrent[i]);
                TerrainTools::FloodFillMarkExpandFrom(i, fill_);
            }
        }
    }

    Contexts& contexts_;
    FloodfillState fill_;
};
SYSTEM(UpdateNeutralVillageCollectionRangeCacheSystem)

}  // namespace game
