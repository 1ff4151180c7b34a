#include <algorithm>
#include <charconv>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/frame/System.h"
#include "game/rules/stash/Chests.h"

namespace game {

/// A lost chest becomes the player's with its tile. Each is found once a map, however often the map is played.
class CollectCollectibleChestOnLandClaimSystem : public ReactiveSystem<GameEntity> {
public:
    explicit CollectCollectibleChestOnLandClaimSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::AllOf(
              GameMatcher::PlayerOwned, GameMatcher::Building, GameMatcher::Terrain, GameMatcher::QuestTag))),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override {
        return cell.hasPosition() && cell.hasTerrain() && cell.isPlayerOwned() && cell.hasQuestTag() &&
               GridEntityExt::GetBuildingType(&cell) == BuildingType::Collectible && contexts_.game->hasMapVersion();
    }

    void React(std::span<GameEntity* const> cells) override {
        const int mapId = contexts_.game->mapVersion().MapId;
        for (GameEntity* cell : cells) {
            const std::string& tag = cell->questTag().Value;  // "C2"
            int id = 0;
            const char* end = tag.data() + tag.size();
            if (tag.size() < 2) continue;
            const auto [rest, error] = std::from_chars(tag.data() + 1, end, id);
            if (rest != end || error != std::errc{}) continue;
            const auto found = TransactionTools::GetCurrentCollectiblesState(*contexts_.gameMetaState, false);
            if (std::ranges::find(found, std::pair(mapId, id)) == found.end()) {
                TransactionTools::CreateCollectibleChest(*contexts_.gameMetaState, mapId, id);
            }
            cell->ReplaceBuilding(BuildingType::Settlement);
            cell->RemoveQuestTag();
        }
    }

    Contexts& contexts_;
};
SYSTEM(CollectCollectibleChestOnLandClaimSystem)

}  // namespace game
