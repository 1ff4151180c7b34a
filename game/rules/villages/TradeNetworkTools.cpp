#include "game/rules/villages/TradeNetworkTools.h"

#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/frame/System.h"
#include "game/rules/land/PathCacheExt.h"
#include "game/rules/villages/VillageTools.h"

namespace game {
namespace {

constexpr int kReach = 8;  // steps over the player's land

bool IsInReach(Contexts& contexts, HexCoord root, HexCoord post) {
    static const PathBlacklistAndOptions options{{}, PfOptions::UnlimitedPathLength};
    if (GridExt::DistanceToPoint(root, post) > kReach) return false;
    const HexPath path = PathCacheExt::GetPath(contexts, root, post, options);
    return path && path->size() <= kReach + 1;
}

/// Calls `visit` once for each trading post that the root reaches: each post, then all behind it.
template <class Visit>
void VisitTradePosts(Contexts& contexts, HexCoord root, OrderedSet<HexCoord>& visited, const Visit& visit) {
    const auto buildings =
        contexts.game
            ->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned, GameMatcher::Terrain))
            ->GetEntities();
    for (const GameEntity* building : buildings) {
        if (!GridEntityExt::IsTradingPost(*building)) continue;
        const HexCoord post = GridEntityExt::GetCellPosition(*building);
        if (visited.contains(post) || !IsInReach(contexts, root, post)) continue;
        visited.insert(post);
        visit(post);
        VisitTradePosts(contexts, post, visited, visit);
    }
}

}  // namespace

int TradeNetworkTools::GetReachableTradepostsAmount(Contexts& contexts, HexCoord village) {
    OrderedSet<HexCoord> posts;
    VisitTradePosts(contexts, village, posts, [](HexCoord) {});
    return static_cast<int>(posts.size());
}

std::vector<HexCoord> TradeNetworkTools::FindEligibleTradeRouteCells(Contexts& contexts, HexCoord village) {
    std::vector<HexCoord> cells;
    OrderedSet<HexCoord> posts;
    VisitTradePosts(contexts, village, posts, [&](HexCoord post) {
        for (const HexCoord direction : GridExt::NEIGHBOURS) {
            const GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts.game, post + direction);
            if (cell && IsEligibleForRemoteTradeBoost(contexts, *cell)) cells.push_back(post + direction);
        }
    });
    return cells;
}

bool TradeNetworkTools::IsEligibleForRemoteTradeBoost(Contexts& contexts, const GameEntity& cell) {
    const BuildingType type = GridEntityExt::GetBuildingType(&cell);
    if (!cell.isPlayerOwned() || type == BuildingType::Count) return false;
    if (type == BuildingType::Settlement || type == BuildingType::Castle) return false;
    const bool movesGoods = BalanceTools::IsCollectorBuilding(type) || BuildingTypeTools::IsLandConnector(type) ||
                            BalanceTools::ProducedResource(type) != ResourceType::Count;
    if (!movesGoods || CellStateTools::HasAllCellStateFlags(cell, CellStates::AffectedByVillage)) return false;
    const auto& neutralLand = VillageToolsCacheExt::GetCache(contexts).NeutralVillageCollectionRadius;
    return !neutralLand.contains(GridEntityExt::GetCellPosition(cell));
}

TradeNetworkTools::Links TradeNetworkTools::GetUtilizedRemoteBoostAmount(Contexts& contexts, HexCoord village) {
    static const Matcher<GameEntity> linked = GameMatcher::AllOf(GameMatcher::GridPosition, GameMatcher::Building,
                                                                 GameMatcher::PlayerOwned, GameMatcher::Terrain);
    Links links;
    for (const GameEntity* cell : contexts.game->GetGroup(linked)->GetEntities()) {
        const bool isHere = GridEntityExt::GetRemoteVillageBoostSourcePosition(*cell) == village;
        ++(isHere ? links.toVillage : links.elsewhere);
    }
    return links;
}

/// Ends the links of buildings and villages that are the player's no longer.
class CheckRemoteVillageLinksValidSystem : public ReactiveSystem<GameEntity> {
public:
    explicit CheckRemoteVillageLinksValidSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Building), GroupEvent::AddedOrRemoved)),
          game_(*contexts.game) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const>) override {
        static const Matcher<GameEntity> linked = GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::GridPosition);
        for (GameEntity* cell : game_.GetGroup(linked)->GetEntities()) {
            if (!IsLinkable(*cell) || !IsVillage(cell->gridPosition().Data)) cell->RemoveGridPosition();
        }
    }

    static bool IsLinkable(const GameEntity& cell) {
        return cell.isPlayerOwned() && cell.hasBuilding() && cell.building().Data != BuildingType::Settlement;
    }
    bool IsVillage(HexCoord place) const {
        const GameEntity* cell = GridEntityExt::GetGridEntitySafe(game_, place);
        return cell && cell->isPlayerOwned() && GridEntityExt::GetBuildingType(cell) == BuildingType::VillageCenter;
    }

    GameContext& game_;
};
SYSTEM(CheckRemoteVillageLinksValidSystem)

}  // namespace game
